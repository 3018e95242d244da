import { yieldToPage } from "../core/async/yieldToPage";

export const YIELD_INTERVAL = 200;

/** Gives the page a turn after every `interval` items of a loop that counts from 0. */
export function yieldEvery(index: number, interval = YIELD_INTERVAL): Promise<void> | undefined {
  return interval > 0 && (index + 1) % interval === 0 ? yieldToPage() : undefined;
}
