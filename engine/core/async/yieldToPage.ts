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

/** How long jobs may run before they yield to the page. */
const BUSY_MS = 25;
let lastTurn = 0;

/** For every step of a job whose steps differ widely in cost: yields at most once in `BUSY_MS`. */
export function yieldWhenBusy(): Promise<void> | undefined {
  if (performance.now() - lastTurn < BUSY_MS) return undefined;
  return yieldToPage().then(() => {
    lastTurn = performance.now();
  });
}
