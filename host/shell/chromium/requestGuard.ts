import type { PlatformRoute } from "../platformRoute";
import { PAGE_ORIGIN, SHELL_PATH, schemePath } from "./pageAddress";
import type { DevtoolsSession, Protocol } from "./protocol";

type PausedRequest = Protocol.Fetch.requestPausedPayload;

export interface RequestRules {
  readonly schemes: readonly string[];
  readonly route: PlatformRoute;
  /** The frame whose navigations are guarded. */
  readonly mainFrame: string;
  readonly mayNavigate: (url: string) => boolean;
}

/** Decides on the page's requests that must not go out as they are; all others never come by here. */
export class RequestGuard {
  constructor(
    private readonly page: DevtoolsSession,
    private readonly rules: RequestRules,
  ) {}

  async enable(): Promise<void> {
    const { schemes, route } = this.rules;
    this.page.on("Fetch.requestPaused", (paused) => {
      this.decide(paused).catch(() => {}); // the request ended by itself
    });
    await this.page.send("Fetch.enable", {
      patterns: [
        { resourceType: "Document" },
        ...[...schemes.map((scheme) => `${scheme}:*`), ...route.patterns].map((urlPattern) => ({
          urlPattern,
        })),
      ],
    });
  }

  private async decide({ requestId, request, resourceType, frameId }: PausedRequest): Promise<void> {
    const { schemes, route, mainFrame, mayNavigate } = this.rules;
    if (resourceType === "Document" && frameId === mainFrame && !mayNavigate(request.url)) {
      await this.page.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      return;
    }
    const path = schemePath(request.url, schemes, SHELL_PATH);
    if (path !== null) {
      // Led to the page server, where the bytes take the short way.
      const responseHeaders = [{ name: "Location", value: PAGE_ORIGIN + path }];
      await this.page.send("Fetch.fulfillRequest", { requestId, responseCode: 307, responseHeaders });
      return;
    }
    const { url, headers } = route.forRequest(request.url);
    if (url === request.url) {
      await this.page.send("Fetch.continueRequest", { requestId });
      return;
    }
    const all = Object.entries({ ...request.headers, ...headers }).map(([name, value]) => ({ name, value }));
    await this.page.send("Fetch.continueRequest", { requestId, url, headers: all });
  }
}
