/*
 * Checks how uploads and storage checks behave when the server goes silent. Both tests replace
 * AbortSignal.timeout, so time limits run out on command instead of by the clock. The first drives
 * a stubbed XMLHttpRequest through progress and then a stall, and the second lets a faked fetch
 * hang forever.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { NamedBlob } from "../../core/files/files";
import { fakeFetch } from "../testing/fakeFetch";
import { putBinaryWithRetry } from "./storageRequests";
import { uploadBinariesIfNeeded } from "./uploadBinaries";

const tooLate = new DOMException("too late", "TimeoutError");

it("gives up an upload only when it stalls, however long it takes", async () => {
  // Collects a controller for each time limit the code asks for, in order, so that the test can
  // expire them one by one.
  const limits: AbortController[] = [];
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => {
    const limit = new AbortController();
    limits.push(limit);
    return limit.signal;
  });
  const upload = { onprogress() {} };
  const abort = vi.fn();
  class Request {
    readonly upload = upload;
    readonly abort = abort;
    open() {}
    setRequestHeader() {}
    send() {}
  }
  vi.stubGlobal("XMLHttpRequest", Request);
  onTestFinished(() => void vi.unstubAllGlobals());

  const binary = new Blob([new Uint8Array(5e6)]);
  const failure = expect(putBinaryWithRetry("https://storage.test/a", binary, "", "a")).rejects;
  expect(AbortSignal.timeout).toHaveBeenLastCalledWith(65_000); // the server has to store what it received
  // Progress arrives before the first limit expires, so that expiry must lead to a second limit
  // and leave the request running. The second expires with no progress in between, which aborts
  // the request.
  upload.onprogress();
  limits[0].abort(tooLate);
  await expect.poll(() => limits.length).toBe(2);
  expect(abort).not.toHaveBeenCalled();
  limits[1].abort(tooLate);
  await failure.toThrow("too late");
  expect(abort).toHaveBeenCalledOnce();
});

it("asks a silent storage for no more than the first binaries", async () => {
  vi.spyOn(AbortSignal, "timeout").mockReturnValue(AbortSignal.abort(tooLate));
  const requests = fakeFetch(() => new Promise(() => {}));
  const binaries = Array.from({ length: 30 }, (_, i) => new NamedBlob(new Blob([String(i)]), String(i)));
  await expect(uploadBinariesIfNeeded(binaries)).rejects.toThrow(
    "Failed to check S3 existence for 20 binaries",
  );
  // The 30 binaries are checked in chunks of 20. The first chunk fails by silence, so the
  // remaining 10 are never requested.
  expect(requests).toHaveLength(20);
});
