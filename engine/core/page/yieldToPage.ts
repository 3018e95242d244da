/**
 * Lets the page handle input and draw before a long job continues.
 * A timer would do as well, but hidden pages slow timers down to one a second.
 */
export function yieldToPage(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
