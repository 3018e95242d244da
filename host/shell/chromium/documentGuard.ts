import { randomBytes } from "node:crypto";
import type { KeyCommand } from "../hostShell";
import type { PlatformRoute } from "../platformRoute";
import type { DevtoolsPipe } from "./devtoolsPipe";
import { ImageBudget } from "./imageBudget";
import { type InputMessage, inputScript } from "./inputScript";
import { PAGE_ORIGIN, SHELL_PATH, schemePath } from "./pageUrls";
import type { DevtoolsSession, Protocol } from "./protocol";

/** The rules for every document in the window. */
export interface DocumentRules {
  readonly schemes: readonly string[];
  readonly route: PlatformRoute;
  readonly keys: readonly KeyCommand[];
  /** The id of the app page's frame; only its navigations go through `mayNavigate`. */
  readonly mainFrame: string;
  readonly mayNavigate: (url: string) => boolean;
  /** Called in place of opening a window, at most once for each user gesture. */
  readonly onNewWindow: (url: string) => void;
  readonly onGesture: () => void;
}

const INPUT_WORLD = "shell input";

/** Applies the host's rules to the page and to its cross-site frames, which run in processes of their own. */
export class DocumentGuard {
  private readonly binding = `input${randomBytes(16).toString("hex")}`;
  private readonly images = new ImageBudget();

  constructor(
    private readonly pipe: DevtoolsPipe,
    private readonly rules: DocumentRules,
  ) {}

  async enable(document: DevtoolsSession): Promise<void> {
    const { schemes, route, keys } = this.rules;
    this.watchInput(document);
    document.on("Fetch.requestPaused", (paused) => {
      const hasResponse = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined;
      const decision = hasResponse ? this.images.admit(document, paused) : this.decide(document, paused);
      decision.catch(() => {}); // the request was cancelled
    });
    document.on("Target.attachedToTarget", async ({ sessionId, targetInfo }) => {
      const target = this.pipe.session(sessionId);
      if (targetInfo.type === "iframe") await this.enable(target).catch(() => {}); // it may be gone already
      target.send("Runtime.runIfWaitingForDebugger").catch(() => {});
    });
    // The browser retains every logged object for this session, scenes of hundreds of megabytes included.
    document.on("Runtime.consoleAPICalled", ({ args }) => {
      if (!args.some(({ objectId }) => objectId)) return;
      document.send("Runtime.releaseObjectGroup", { objectGroup: "console" }).catch(() => {});
    });
    const guarded = [...schemes.map((scheme) => `${scheme}:*`), ...route.patterns];
    await Promise.all([
      document.send("Runtime.enable"),
      document.send("Runtime.addBinding", { name: this.binding, executionContextName: INPUT_WORLD }),
      document.send("Page.enable"),
      document.send("Page.addScriptToEvaluateOnNewDocument", {
        source: inputScript(this.binding, keys),
        worldName: INPUT_WORLD,
        runImmediately: true, // a sandboxed `srcdoc` frame doesn't wait for the debugger
      }),
      document.send("Fetch.enable", {
        patterns: [
          { resourceType: "Document" },
          ...guarded.map((urlPattern) => ({ urlPattern })),
          { urlPattern: "https://*", resourceType: "Image", requestStage: "Response" },
        ],
      }),
      // No filter: the browser pauses new workers even when a filter excludes them, and nobody could resume those.
      document.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ]);
  }

  private watchInput(document: DevtoolsSession): void {
    const { keys, onNewWindow, onGesture } = this.rules;
    // The browser's own flag stays set for seconds, because a blocked window doesn't consume the gesture.
    let hasUnusedGesture = false;
    const requestWindow = (url: string): void => {
      if (hasUnusedGesture) onNewWindow(url);
      hasUnusedGesture = false;
    };
    document.on("Page.windowOpen", ({ url, userGesture }) => {
      if (userGesture) requestWindow(url);
    });
    document.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name !== this.binding) return;
      const message: InputMessage = JSON.parse(payload);
      if (message.kind === "gesture") {
        hasUnusedGesture = true;
        this.images.renew();
        onGesture();
      } else if (message.kind === "scroll") this.images.renew();
      else if (message.kind === "key") keys[message.index].run();
      else requestWindow(message.url);
    });
  }

  /** Handles the intercepted requests: navigations, custom schemes and platform URLs. */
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
      // Redirected to the page server, so that the bytes don't pass through the debugging pipe.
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
