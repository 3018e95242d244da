import { CONNECTIVITY_PROBE } from "../../shared/connectivityProbe";
import { getGraphQLEndpoint } from "../lib/platformUrl";
import type { HttpClient, HttpResponse } from "../shell/hostShell";

type Variables = Readonly<Record<string, unknown>>;

/** A client for the platform's GraphQL service that sends the session's cookies. */
export class PlatformApi {
  constructor(private readonly http: HttpClient) {}

  async postGraphQL(
    query: string,
    variables?: Variables,
    options?: { readonly throwOnHttpError: boolean },
  ): Promise<HttpResponse> {
    const response = await this.http.fetch(getGraphQLEndpoint(), {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ query, variables }),
      credentials: "include",
    });
    if (options?.throwOnHttpError && !response.ok) throw new Error(`API error: ${response.status}`);
    return response;
  }

  /** The parsed response, GraphQL errors included. */
  async graphqlRequest(query: string, variables?: Variables): Promise<unknown> {
    const start = performance.now();
    try {
      const response = await this.postGraphQL(query, variables, { throwOnHttpError: true });
      return await response.json();
    } catch (error) {
      const elapsedMs = Math.round(performance.now() - start);
      // Names only: the values may be personal.
      console.error("[graphql:desktop] error", { elapsedMs, variables: Object.keys(variables ?? {}), error });
      throw error;
    }
  }

  /** Whether the platform responds at all, whatever the status. */
  async probeReachable(): Promise<boolean> {
    try {
      const response = await this.postGraphQL(CONNECTIVITY_PROBE);
      await response.json().catch(() => null);
      return true;
    } catch {
      return false;
    }
  }
}
