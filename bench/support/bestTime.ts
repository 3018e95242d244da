/** Milliseconds, the best of some runs. `prepare` makes fresh input and returns the task. */
export function bestTime(runs: number, prepare: () => () => unknown): number {
  let best = Number.POSITIVE_INFINITY;
  for (let run = 0; run < runs; run++) {
    const task = prepare();
    globalThis.gc?.();
    const start = performance.now();
    task();
    best = Math.min(best, performance.now() - start);
  }
  return best;
}
