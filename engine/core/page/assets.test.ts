/*
 * Checks how `fetchAssetBlob` retries, with a stubbed `fetch` that plays back prepared outcomes.
 * The first test runs on fake timers, so the pauses between attempts are measured to the
 * millisecond. The second swaps the time limit for a signal that the test aborts itself.
 */
import { afterEach, expect, it, vi } from "vitest";
import { fetchAssetBlob } from "./assets";

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it("fetches assets in three attempts, the later ones past the cache", async () => {
  vi.useFakeTimers();
  const responses = [new Response("", { status: 404 }), new TypeError("offline"), new Response("found")];
  const fetched = vi.fn(async (_url: string, _options: RequestInit) => {
    const response = responses.shift();
    if (response instanceof Response) return response;
    throw response ?? new Error("gone");
  });
  vi.stubGlobal("fetch", fetched);
  const blob = fetchAssetBlob("/a.png");
  // The pauses last 250 ms and then 500 ms, so at 749 ms the third request is still one
  // millisecond away.
  await vi.advanceTimersByTimeAsync(250 + 499);
  expect(fetched).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(await (await blob).text()).toBe("found");
  expect(fetched.mock.calls.map(([, { cache }]) => cache)).toEqual(["default", "reload", "reload"]);

  // Only two outcomes are queued; the third attempt finds the queue empty and throws "gone".
  responses.push(new Response("", { status: 404 }), new TypeError("offline"));
  // The expectation is attached before the timers run, so the rejection already has a handler when
  // it comes.
  const failure = expect(fetchAssetBlob("/a.png")).rejects.toThrow(
    "Failed to fetch asset blob /a.png (#1: HTTP 404 for /a.png; #2: offline; #3: gone)",
  );
  await vi.runAllTimersAsync();
  await failure;
});

it("asks again when the server falls silent", async () => {
  const limit = new AbortController();
  vi.spyOn(AbortSignal, "timeout").mockReturnValueOnce(limit.signal);
  const silence = ({ signal }: RequestInit) =>
    new Promise<Response>((_, reject) => signal?.addEventListener("abort", () => reject(signal.reason)));
  const fetched = vi.fn(async (_url: string, _options: RequestInit) => new Response("found"));
  fetched.mockImplementationOnce((_url, options) => silence(options));
  vi.stubGlobal("fetch", fetched);
  const blob = fetchAssetBlob("/a.png");
  limit.abort(new DOMException("too late", "TimeoutError"));
  expect(await (await blob).text()).toBe("found");
});
