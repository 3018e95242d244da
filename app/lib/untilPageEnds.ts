/**
 * The cleanup of an effect whose trace outlives the page: it also runs when the user closes or reloads the page, so that
 * only a page that crashes or hangs leaves the trace behind.
 */
export function untilPageEnds(cleanUp: () => void): () => void {
  window.addEventListener("pagehide", cleanUp);
  return () => {
    window.removeEventListener("pagehide", cleanUp);
    cleanUp();
  };
}
