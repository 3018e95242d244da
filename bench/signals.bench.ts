/*
 * Makes 500,000 signals without listeners and reports the heap each takes and the time one
 * emission takes.
 */
import { Signal } from "../engine/core/signal";

const OBJECTS = 10_000;
const SIGNALS = 50;

function heapAfterCollection(): number {
  globalThis.gc?.();
  return process.memoryUsage().heapUsed;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const before = heapAfterCollection();
  const objects = Array.from({ length: OBJECTS }, () => Array.from({ length: SIGNALS }, () => new Signal()));
  // The loop below still needs `objects`, so the signals survive this collection. The figure
  // includes each signal's share of the arrays.
  const bytes = (heapAfterCollection() - before) / (OBJECTS * SIGNALS);
  report("signals: memory of one without listeners", `${bytes.toFixed(0)} bytes`);

  const started = performance.now();
  for (const signals of objects) for (const signal of signals) signal.emit();
  const time = (performance.now() - started) / (OBJECTS * SIGNALS);
  // Milliseconds times 1e6 are nanoseconds.
  report("signals: emission without listeners", `${(time * 1e6).toFixed(1)} ns`);
}
