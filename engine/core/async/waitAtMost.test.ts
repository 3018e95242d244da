/*
 * Checks with real timers which side of the race in `waitAtMost` wins.
 */
import { expect, it } from "vitest";
import { sleep } from "../../../shared/sleep";
import { waitAtMost } from "./waitAtMost";

it("sees what was done while the page was too busy to look", async () => {
  let isDone = false;
  const work = sleep(10).then(() => {
    isDone = true;
  });
  const waiting = waitAtMost(work, 1);
  // Blocks the thread for 50 ms, leaving both the 1 ms and 10 ms timers overdue.
  for (const end = performance.now() + 50; performance.now() < end; );
  await waiting;
  expect(isDone).toBe(true);
});

it("gives up on work that never ends", async () => {
  await waitAtMost(new Promise(() => {}), 1);
});
