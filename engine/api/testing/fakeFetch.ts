import { onTestFinished, vi } from "vitest";

export interface SentRequest {
  readonly url: string;
  readonly init: RequestInit;
}

/** Replaces `fetch` for one test, on a page of the given host. Anything but a `Response` is sent as JSON. */
export function fakeFetch(
  respond: (request: SentRequest, index: number) => unknown,
  hostname = "",
): SentRequest[] {
  const requests: SentRequest[] = [];
  vi.stubGlobal("location", { hostname });
  vi.stubGlobal("fetch", async (url: string, init: RequestInit = {}) => {
    const response = await respond({ url, init }, requests.push({ url, init }) - 1);
    return response instanceof Response ? response : Response.json(response);
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  return requests;
}
