import { apiError, isPage, readAnswer } from "../../shared/apiError";
import { isLoginRedirect } from "../../shared/auth/urls";
import { CONNECTIVITY_PROBE } from "../../shared/connectivityProbe";
import { errorMessage } from "../../shared/errorMessage";
import { redirectTarget } from "../../shared/url/redirectTarget";
import { getGraphQLEndpoint } from "../lib/environmentUrls";
import type { HttpClient, HttpRequest, HttpResponse } from "../shell/hostShell";

/** How long a screen may wait for an answer that is only a yes or a no. */
export const MAX_CHECK_MS = 15_000;

interface PostOptions {
  readonly throwOnHttpError?: boolean;
  readonly signal?: AbortSignal;
}

type Variables = Readonly<Record<string, unknown>>;

/** Without the stack, since every request fails while offline. A network error has its reason in the cause. */
function describeError(error: unknown): string {
  const cause = error instanceof Error && error.cause;
  return cause ? `${errorMessage(error)}: ${errorMessage(cause)}` : errorMessage(error);
}

/** A client for the platform's GraphQL service that sends the session's cookies. */
export class PlatformApi {
  constructor(private readonly http: HttpClient) {}

  async postGraphQL(
    query: string,
    variables?: Variables,
    { throwOnHttpError, ...options }: PostOptions = {},
  ): Promise<HttpResponse> {
    const endpoint = getGraphQLEndpoint();
    const request: HttpRequest = {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ query, variables }),
      credentials: "include",
      ...options,
    };
    let response = await this.http.fetch(endpoint, { ...request, redirect: "manual" });
    const target = redirectTarget(endpoint, response);
    if (target !== null && !isLoginRedirect(endpoint, target)) {
      await response.body?.cancel();
      response = await this.http.fetch(target, request);
    }
    if (throwOnHttpError && !response.ok) {
      throw apiError(response.status, isPage(response), await response.json().catch(() => null));
    }
    return response;
  }

  /** The parsed response, GraphQL errors included. */
  async graphqlRequest(query: string, variables?: Variables): Promise<unknown> {
    const start = performance.now();
    try {
      const response = await this.postGraphQL(query, variables, { throwOnHttpError: true });
      return await readAnswer(response);
    } catch (error) {
      const elapsedMs = Math.round(performance.now() - start);
      // Names only: the values may be personal.
      const details = { elapsedMs, variables: Object.keys(variables ?? {}), error: describeError(error) };
      console.error("[graphql:desktop] error", JSON.stringify(details));
      throw error;
    }
  }

  /** Whether the platform responds at all, whatever the status. */
  async probeReachable(): Promise<boolean> {
    try {
      const response = await this.postGraphQL(CONNECTIVITY_PROBE, undefined, {
        signal: AbortSignal.timeout(MAX_CHECK_MS),
      });
      await response.json().catch(() => null);
      return true;
    } catch {
      return false;
    }
  }
}
