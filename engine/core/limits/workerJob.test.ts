/*
 * Runs a job against a fake worker and a fake clock, to check when the time limit ends it.
 */
import { afterEach, expect, it, vi } from "vitest";
import { runInWorker } from "./workerJob";

afterEach(() => vi.useRealTimers());

it.each([
  ["takes the answer of a worker that was slow to start", 50_000, "decoded"],
  ["ends a worker that never answers", undefined, "The image is damaged or not supported."],
])("%s", async (_, answersAt, outcome) => {
  vi.useFakeTimers();
  const worker = { postMessage() {}, terminate: vi.fn() } as unknown as Worker;
  const send = (data: string) => worker.onmessage?.(new MessageEvent("message", { data }));
  const result = runInWorker({
    subject: "The image",
    fileSize: 0,
    request: null,
    // The same object is returned to the job, which sets the `onmessage` that `send` calls.
    startWorker: () => worker,
    runHere: () => "here",
  }).catch(({ message }) => message);
  // Being ready at 25 s starts the 30 s limit anew, so an answer at 50 s still counts.
  setTimeout(() => send("ready"), 25_000);
  if (answersAt !== undefined) setTimeout(() => send("decoded"), answersAt);
  // Passes 55 s, when the renewed limit ends, and the zero delay timer that follows it.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await result).toBe(outcome);
  expect(worker.terminate).toHaveBeenCalled();
});
