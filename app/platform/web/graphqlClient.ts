/*
 * Sends GraphQL documents by POST and turns the answers into data, a session user or a
 * reachability flag. The methods share one `post`, which asks for the endpoint at each request, so
 * the caller can change the origin between calls. They differ in how they fail: a query logs and
 * rethrows, a session check passes on null, and the probe returns false.
 */
import { apiError, isPage, readAnswer } from "../../../shared/apiError";
import { fetchSessionUser, type SessionUser } from "../../../shared/auth/session";
import { isLoginRedirect } from "../../../shared/auth/urls";
import { CONNECTIVITY_PROBE } from "../../../shared/connectivityProbe";
import type { PlatformBridge } from "../platformBridge";

type GraphqlClient = PlatformBridge["api"] & { checkSession(): Promise<SessionUser | null> };

/** Sends GraphQL requests to the current endpoint, with the browser's cookies. */
export function createGraphqlClient(send: typeof fetch, endpoint: () => string): GraphqlClient {
  const post = (query: string, variables?: Readonly<Record<string, unknown>>): Promise<Response> =>
    send(endpoint(), {
      method: "POST",
      credentials: "include",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ query, variables }),
    });

  return {
    async graphql(query, variables) {
      const start = performance.now();
      try {
        const response = await post(query, variables);
        const { status, ok, redirected, url } = response;
        // fetch follows redirects by itself, so an ended session can arrive as a sign-in page with
        // status 200, which the check of `ok` would let through. The endpoint may be relative, so
        // it is resolved against the page's address first.
        if (redirected && isLoginRedirect(new URL(endpoint(), location.href).href, url))
          throw apiError(302, true);
        // An error body that isn't JSON becomes null, so the status is still reported.
        if (!ok) throw apiError(status, isPage(response), await response.json().catch(() => null));
        return await readAnswer(response);
      } catch (error) {
        console.error("[graphql:web] error", {
          durationMs: Math.round(performance.now() - start),
          endpoint: endpoint(),
          variableKeys: Object.keys(variables ?? {}),
          error,
        });
        throw error;
      }
    },
    checkSession: () =>
      fetchSessionUser(async (query) => {
        try {
          const response = await post(query);
          return response.ok ? await response.json() : null;
        } catch {
          return null;
        }
      }),
    async probeReachable() {
      try {
        const response = await post(CONNECTIVITY_PROBE);
        await response.json().catch(() => {}); // any response counts
        return true;
      } catch {
        return false;
      }
    },
  };
}
