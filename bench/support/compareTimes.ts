/** The fastest of some rounds of each task, in milliseconds. The tasks take turns. */
export async function compareTimes(tasks: readonly (() => unknown)[], rounds = 3): Promise<number[]> {
  const best = tasks.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < rounds; round++) {
    for (const [i, task] of tasks.entries()) {
      (globalThis as { gc?(): void }).gc?.();
      const start = performance.now();
      await task();
      best[i] = Math.min(best[i], performance.now() - start);
    }
  }
  return best;
}
