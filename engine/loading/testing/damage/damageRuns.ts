import { Worker } from "node:worker_threads";
import { test } from "vitest";
import type { DamageSource } from "./damageSources";
import type { Outcome } from "./useSteps";

/** `VITE_DAMAGE_RUNS=1000` makes the long run, and `VITE_DAMAGE_SEED` names its first seed. */
const { VITE_DAMAGE_RUNS, VITE_DAMAGE_SEED = 0 } = import.meta.env;
/** Many times what the slowest file takes on a busy machine. */
const TIME_LIMIT_MS = 60_000;

/** Nothing else can interrupt a file that keeps the thread busy, and end the process with the seed. */
const WATCHDOG = `
const { parentPort, workerData } = require("node:worker_threads");
let timer;
parentPort.on("message", (damage) => {
  clearTimeout(timer);
  if (damage) timer = setTimeout(() => {
    require("node:fs").writeSync(2, "\\nThe test process hangs and is ended. " + damage + "\\n");
    process.kill(process.pid, "SIGKILL");
  }, workerData);
});`;

/** One test for each seed, which damages the sources in turn. A failure lists the damage. */
export function testRandomDamage(
  quickRuns: number,
  sources: readonly DamageSource[],
  use: (file: File) => Promise<Outcome>,
): void {
  const length = Number(VITE_DAMAGE_RUNS ?? quickRuns);
  let watchdog: Worker | undefined;
  test.for(Array.from({ length }, (_, i) => Number(VITE_DAMAGE_SEED) + i))("seed %i", async (seed) => {
    watchdog ??= new Worker(WATCHDOG, { eval: true, workerData: TIME_LIMIT_MS });
    watchdog.unref();
    const { file, damage } = await sources[seed % sources.length](seed);
    watchdog.postMessage(`Seed ${seed}: ${damage}`);
    try {
      await use(file);
    } catch (cause) {
      throw new Error(damage, { cause });
    } finally {
      watchdog.postMessage(null);
    }
  });
}
