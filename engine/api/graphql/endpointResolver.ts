import { GRAPHQL_PATH } from "../../../shared/auth/urls";
import {
  type Cloud,
  createCloudUrl,
  Env,
  getPageHostname,
  isLocalOrPlatformHost,
  LOCALHOST_ENV,
} from "../../core/platform/cloud";
import { deployment } from "../../core/platform/deployment";
import { fetchAnswer } from "../qeltFetch";

const PROBE_BODY = JSON.stringify({ query: "{\n  user {\n    id\n  }\n}" });

/** The servers of the desktop window and of pages that embed a viewer forward nothing, also on this machine. */
function isLocalPageOfOtherServer(cloud: string): boolean {
  const isLocalPage = [LOCALHOST_ENV, "127.0.0.1"].includes(getPageHostname() ?? "");
  return isLocalPage && URL.canParse(cloud) && new URL(cloud).origin !== location.origin;
}

/** Finds the resources endpoint. On a foreign host it probes whether the page's own server forwards to it. */
export class EndpointResolver {
  private isRelativeUrlWorking: boolean | undefined;
  private relativeUrlFailureAt = 0;

  /** By default a failed probe is never repeated. */
  constructor(private readonly reprobeAfterMs = Number.POSITIVE_INFINITY) {}

  async getResourcesApiUrl(cloud: Cloud): Promise<string> {
    // All local service ports are served by one gateway.
    return (await this.resolve(cloud)).replace(/:7\d{3}/g, ":7200");
  }

  private async resolve(cloud: Cloud): Promise<string> {
    const namesOtherServer = cloud !== undefined && isLocalPageOfOtherServer(cloud);
    if (isLocalOrPlatformHost() && !namesOtherServer) return GRAPHQL_PATH;
    if (cloud !== undefined) {
      const base = namesOtherServer ? cloud : createCloudUrl(cloud);
      return base + (base.includes(deployment.internalServiceDomain) ? "/graphql" : GRAPHQL_PATH);
    }
    if (this.isProbeDue()) await this.probe();
    return this.isRelativeUrlWorking ? GRAPHQL_PATH : createCloudUrl(Env.Prod) + GRAPHQL_PATH;
  }

  private isProbeDue(): boolean {
    if (this.isRelativeUrlWorking !== false) return this.isRelativeUrlWorking === undefined;
    return (
      Boolean(globalThis.navigator?.onLine) && Date.now() - this.relativeUrlFailureAt > this.reprobeAfterMs
    );
  }

  private async probe(): Promise<void> {
    const request = { method: "POST", headers: { "content-type": "application/json" }, body: PROBE_BODY };
    this.isRelativeUrlWorking = await fetchAnswer(GRAPHQL_PATH, request).then(
      (response) => response.status !== 404,
      () => false,
    );
    if (!this.isRelativeUrlWorking) this.relativeUrlFailureAt = Date.now();
  }
}
