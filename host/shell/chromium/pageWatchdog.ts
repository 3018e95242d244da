import type { DevtoolsSession } from "./protocol";

const PROBES = 6;

/**
 * Calls back each time that the page's main thread hasn't run for `limitMs`. Probes are counted rather than time, so
 * that a computer's sleep doesn't pass for a hang. Returns the function that ends the watch.
 */
export function watchForHangs(page: DevtoolsSession, limitMs: number, onHang: () => void): () => void {
  let missed = 0;
  let isWaiting = false;
  const answered = (): void => {
    isWaiting = false;
  };
  const probe = (): void => {
    missed = isWaiting ? missed + 1 : 0;
    if (missed === PROBES) onHang();
    if (isWaiting) return;
    isWaiting = true;
    page.send("Runtime.evaluate", { expression: "0" }).then(answered, answered); // it fails between two documents
  };
  const timer = setInterval(probe, limitMs / PROBES);
  timer.unref();
  return () => clearInterval(timer);
}
