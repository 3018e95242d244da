import type { PlatformRoute } from "../platformRoute";
import type { DevtoolsPipe } from "./devtoolsPipe";
import { PAGE_ORIGIN, SHELL_PATH, schemePath } from "./pageAddress";
import type { PageLine } from "./pageLine";
import type { DevtoolsSession, Protocol } from "./protocol";

/** What holds for every document in the window. */
export interface DocumentRules {
  readonly schemes: readonly string[];
  readonly route: PlatformRoute;
  readonly line: PageLine;
  /** Runs in each document before its own scripts. */
  readonly script: string;
  /** The page's own frame, whose navigations are the host's business. */
  readonly mainFrame: string;
  readonly mayNavigate: (url: string) => boolean;
  /** Windows are never opened, only told. */
  readonly onNewWindow: (url: string) => void;
}

/** Puts the page under the host's rules, and with it the frames of other sites, which have their own processes. */
export class DocumentGuard {
  constructor(
    private readonly pipe: DevtoolsPipe,
    private readonly rules: DocumentRules,
  ) {}

  async enable(document: DevtoolsSession): Promise<void> {
    const { schemes, route, line, script, onNewWindow } = this.rules;
    document.on("Page.windowOpen", ({ url }) => onNewWindow(url));
    document.on("Fetch.requestPaused", (paused) => {
      this.decide(document, paused).catch(() => {}); // the request ended by itself
    });
    document.on("Target.attachedToTarget", async ({ sessionId }) => {
      const frame = this.pipe.session(sessionId);
      await this.enable(frame).catch(() => {}); // it may be gone already
      frame.send("Runtime.runIfWaitingForDebugger").catch(() => {});
    });
    const guarded = [...schemes.map((scheme) => `${scheme}:*`), ...route.patterns];
    await Promise.all([
      line.enable(document),
      document.send("Page.enable"),
      document.send("Page.addScriptToEvaluateOnNewDocument", { source: script }),
      document.send("Fetch.enable", {
        patterns: [{ resourceType: "Document" }, ...guarded.map((urlPattern) => ({ urlPattern }))],
      }),
      document.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "iframe" }],
      }),
    ]);
  }

  /** Only requests that may have to change come by here. */
  private async decide(
    document: DevtoolsSession,
    { requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent,
  ): Promise<void> {
    const { schemes, route, mainFrame, mayNavigate } = this.rules;
    if (resourceType === "Document" && frameId === mainFrame && !mayNavigate(request.url)) {
      await document.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      return;
    }
    const path = schemePath(request.url, schemes, SHELL_PATH);
    if (path !== null) {
      // Led to the page server, where the bytes take the short way.
      const responseHeaders = [{ name: "Location", value: PAGE_ORIGIN + path }];
      await document.send("Fetch.fulfillRequest", { requestId, responseCode: 307, responseHeaders });
      return;
    }
    const { url, headers } = route.forRequest(request.url);
    if (url === request.url) {
      await document.send("Fetch.continueRequest", { requestId });
      return;
    }
    const all = Object.entries({ ...request.headers, ...headers }).map(([name, value]) => ({ name, value }));
    await document.send("Fetch.continueRequest", { requestId, url, headers: all });
  }
}
