/*
 * `fetch` follows redirects itself and passes every hop to `send`, which adds cookies and routes
 * the request. Both keep the public URL: the routed address serves only for the connection, so
 * cookies match the public host even when a local platform answers.
 */
import { MAX_REDIRECTS, redirectTarget } from "../../../shared/url/redirectTarget";
import type { HttpClient, HttpRequest, HttpResponse } from "../hostShell";
import type { PlatformRoute } from "../platformRoute";
import type { SessionCookies } from "./cookies";

/** For requests without a signal: some networks accept them and never answer. */
const MAX_REQUEST_MS = 60_000;

/** Sends the host's requests. Cookies are selected and stored for each redirect. */
export class SessionHttpClient implements HttpClient {
  constructor(
    private readonly cookies: SessionCookies,
    private readonly route: PlatformRoute,
  ) {}

  async fetch(url: string, request: HttpRequest): Promise<HttpResponse> {
    // One signal covers all hops, so the time limit applies to the whole chain. A caller's signal
    // replaces it.
    request = { signal: AbortSignal.timeout(MAX_REQUEST_MS), ...request };
    for (let hop = 0; ; hop++) {
      const response = await this.send(url, request);
      const target = request.redirect === "manual" ? null : redirectTarget(url, response);
      if (target === null) return response;
      await response.body?.cancel();
      // Hops count from 0, so MAX_REDIRECTS + 1 requests are sent before this throws.
      if (hop === MAX_REDIRECTS) throw new Error("Too many redirects");
      url = target;
      if (turnsIntoGet(response.status, request.method)) {
        request = { ...request, method: "GET", headers: undefined, body: undefined };
      }
    }
  }

  private async send(url: string, request: HttpRequest): Promise<Response> {
    const { method, body, credentials, keepsCookies = credentials === "include", signal } = request;
    const target = this.route.forRequest(url);
    const headers = new Headers({ ...request.headers, ...target.headers });
    const cookie = credentials === "include" ? await this.cookies.header(url) : "";
    if (cookie) headers.set("Cookie", cookie);
    // Read before sending, to notice a removal that happens while the response is awaited.
    const { removals } = this.cookies;
    const response = await fetch(target.url, { method, headers, body, signal, redirect: "manual" });
    // A request from before a sign-out may renew the session that it was sent with.
    const isCurrent = removals === this.cookies.removals;
    if (keepsCookies && isCurrent) await this.cookies.receive(url, response.headers.getSetCookie());
    return response;
  }
}

/**
 * A 303 turns all but HEAD into GET, and 301 or 302 only POST; 307 and 308 resend the method and
 * body.
 */
function turnsIntoGet(status: number, method = "GET"): boolean {
  return status === 303 ? method !== "HEAD" : status < 303 && method === "POST";
}
