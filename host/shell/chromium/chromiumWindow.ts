/*
 * Runs the app's page in a browser process and steers it over the debugging pipe. The first load
 * launches the browser with the URL and sets up cookies, permissions, page script and navigation
 * guard; later loads await that same setup and then navigate. A load is over when the page script
 * reports its start, and a failure noted by the page server meanwhile turns into an error. Page
 * messages and browser events come out as window events, and the process exit ends the window for
 * good.
 */
import { basename, dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { Events } from "../events";
import type { ShellWindow, ShellWindowEvents, WindowOptions } from "../hostShell";
import type { PlatformRoute } from "../platformRoute";
import type { ChromiumSession } from "./chromiumSession";
import type { DevtoolsPipe } from "./devtoolsPipe";
import { DocumentGuard } from "./documentGuard";
import { type Browser, type BrowserExit, type LaunchOptions, launchBrowser } from "./launch";
import { PageConnection } from "./pageConnection";
import { type FromPage, pageScript } from "./pageScript";
import type { LoadFailure, PageServer } from "./pageServer";
import { PAGE_ORIGIN } from "./pageUrls";
import { watchForHangs } from "./pageWatchdog";
import { grantedPermissions } from "./permissions";
import type { DevtoolsSession } from "./protocol";
import { shellUserAgent } from "./userAgent";
import { type FrameState, WindowFrame } from "./windowFrame";

export interface WindowParts {
  readonly session: ChromiumSession;
  readonly server: PageServer;
  readonly route: PlatformRoute;
  readonly launch: Pick<LaunchOptions, "program" | "profile" | "headless" | "testPort" | "switches">;
}

/**
 * How long a graceful close may take before shutDown kills the process.
 */
const CLOSE_TIMEOUT_MS = 5000;

/** The objects that exist once the browser is running. */
interface OpenWindow {
  readonly browser: DevtoolsSession;
  readonly page: DevtoolsSession;
  /**
   * Also serves as the id of the main frame: the guard and the navigation listener compare frame
   * ids with it.
   */
  readonly targetId: string;
  readonly frame: WindowFrame;
  readonly connection: PageConnection;
}

/**
 * The app's window: a browser process without browser controls. The browser can't hide the system's title bar. It
 * starts with the first page load; until then, window operations do nothing.
 */
export class ChromiumWindow implements ShellWindow {
  private readonly events = new Events<ShellWindowEvents>();
  private browser: Browser | null = null;
  /**
   * Set by the first load and never reset, so the browser is launched once per window. If that
   * launch fails, later loads reject with the same error.
   */
  private opening: Promise<OpenWindow> | null = null;
  /**
   * Assigned as the last step of connect(). Until then the optional chaining in the window
   * operations turns them into no-ops.
   */
  private open: OpenWindow | null = null;
  private devTools: string | null = null;
  /**
   * The address in the page server's form, not the caller's. The guard lets it pass, and goBack
   * falls back to it.
   */
  private loadingUrl = "";
  private loadFailure: LoadFailure | null = null;
  private awake = false;
  private closing = false;
  private destroyed = false;
  /**
   * Does nothing until connect() replaces it, so end() can call it even if the browser exits
   * during the setup.
   */
  private stopWatch = (): void => {};

  readonly on = this.events.on.bind(this.events);

  constructor(
    private readonly options: WindowOptions,
    private readonly parts: WindowParts,
  ) {
    // The server holds one callback, so the window created last receives the failures. Each is
    // stored for the pending loadUrl and also emitted.
    parts.server.onLoadFailed = (failure) => {
      this.loadFailure = failure;
      this.events.emit("loadFailed", failure.code, failure.description, failure.url);
    };
  }

  async loadFile(path: string): Promise<void> {
    await this.loadUrl(pathToFileURL(path).href);
  }

  async loadUrl(url: string): Promise<void> {
    // Listening begins before the navigation is sent, because the page may start before the
    // command is answered. The old failure is cleared before the server is told of the new URL, so
    // that only this load's failure counts.
    const started = this.nextStart();
    this.loadFailure = null;
    this.loadingUrl = this.parts.server.show(url);
    if (this.opening === null) {
      this.opening = this.start(this.loadingUrl);
      await this.opening;
    } else {
      const { page } = await this.opening;
      await page.send("Page.navigate", { url: this.loadingUrl });
    }
    await started;
    // Without a failure both fields are undefined and the load succeeds. The check comes after the
    // start event, so a failed load rejects only once a document has started.
    const { code, description }: Partial<LoadFailure> = this.loadFailure ?? {};
    if (description) throw new Error(`${description} (${code}) loading '${url}'`);
  }

  /**
   * Subscribes at once, when called, and resolves on the first start event only; the listener then
   * removes itself. Call it before sending the command whose start is awaited.
   */
  private nextStart(): Promise<void> {
    return new Promise((resolve) => {
      const stopListening = this.events.on("startLoading", () => {
        stopListening();
        resolve();
      });
    });
  }

  /**
   * The crash comes back as a Target.targetCrashed event, which watch() reports as
   * pageProcessGone.
   */
  endPageProcess(): void {
    this.open?.page.send("Page.crash").catch(() => {}); // it never responds
  }

  async goBack(): Promise<void> {
    if (this.open === null) return;
    const { page } = this.open;
    const started = this.nextStart();
    const { currentIndex, entries } = await page.send("Page.getNavigationHistory");
    // With currentIndex 2 this is entry 1. At index 0 it is entries[-1], which is undefined, so
    // the page last requested through loadUrl is loaded again.
    const entry = entries[currentIndex - 1];
    if (entry) await page.send("Page.navigateToHistoryEntry", { entryId: entry.id });
    else await page.send("Page.navigate", { url: this.loadingUrl });
    await started;
  }

  send(event: string, value?: unknown): void {
    this.open?.connection.send({ kind: "event", name: event, value });
  }

  focus(): void {
    this.open?.page.send("Page.bringToFront").catch(() => {});
  }

  restore(): void {
    // The check keeps a maximized or full-screen window from dropping to its normal size;
    // unmaximize and leaving full screen guard their own states likewise.
    if (this.isMinimized()) this.setFrame("normal");
  }

  minimize(): void {
    this.setFrame("minimized");
  }

  maximize(): void {
    this.setFrame("maximized");
  }

  unmaximize(): void {
    if (this.isMaximized()) this.setFrame("normal");
  }

  setFullScreen(enabled: boolean): void {
    if (enabled) this.setFrame("fullscreen");
    else if (this.isFullScreen()) this.setFrame("normal");
  }

  isMinimized(): boolean {
    return this.frameState === "minimized";
  }

  isMaximized(): boolean {
    return this.frameState === "maximized";
  }

  isFullScreen(): boolean {
    return this.frameState === "fullscreen";
  }

  /** The browser takes a moment to end after its window has gone. */
  isClosing(): boolean {
    return this.closing && !this.destroyed;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  close(): void {
    this.shutDown();
  }

  /** Closes the browser gracefully, so that it flushes the page's storage. */
  async shutDown(): Promise<void> {
    // Without a browser there is nothing to wait for. Otherwise the promise settles only when the
    // process has exited, and repeated calls wait for the same exit.
    if (this.browser === null) return;
    this.closing = true;
    const { pipe, exited, kill } = this.browser;
    // Started before the request, so the limit also covers a browser that never answers.
    const timeout = setTimeout(kill, CLOSE_TIMEOUT_MS);
    await pipe
      .session()
      .send("Browser.close")
      .catch(() => {}); // it may be closing already
    await exited;
    clearTimeout(timeout);
  }

  async toggleDevTools(): Promise<void> {
    if (this.open === null) return;
    const { browser, targetId } = this.open;
    // The stored id isn't cleared here: the targetDestroyed listener does it, which also covers a
    // user closing the tools by hand.
    if (this.devTools) await browser.send("Target.closeTarget", { targetId: this.devTools });
    else this.devTools = (await browser.send("Target.openDevTools", { targetId })).targetId;
  }

  keepAwake(enabled: boolean): void {
    // Remembered as well as sent, because a newly loaded document has to be told again; receive()
    // does that on every start.
    this.awake = enabled;
    this.open?.connection.send({ kind: "awake", enabled });
  }

  private get frameState(): FrameState {
    return this.open?.frame.state ?? "normal";
  }

  private setFrame(state: FrameState): void {
    this.open?.frame.set(state).catch(() => {}); // the window is closing
  }

  private start(url: string): Promise<OpenWindow> {
    const { server, launch } = this.parts;
    const { width, height, backgroundColor } = this.options;
    const pageServerPort = server.port;
    // Stored right away, so that shutDown can end a browser that is still being set up.
    this.browser = launchBrowser({ ...launch, url, width, height, backgroundColor, pageServerPort });
    const { pipe, exited } = this.browser;
    // Deferred until a pending page load has rejected: the app may quit with its last window.
    exited.then((exit) => setImmediate(() => this.end(exit)));
    // This promise can only reject. In the race it fails the opening if the browser exits during
    // the setup; after the setup has won, a later exit changes nothing there.
    const failed = exited.then(({ reason }): never => {
      throw new Error(`The browser has ended: ${reason}`);
    });
    const opening = Promise.race([failed, this.connect(pipe)]);
    // The browser gets the URL at launch, before the page script and the guard are in place, so
    // the server is given the promise of that setup.
    server.holdPage(opening);
    return opening;
  }

  private end({ reason, code }: BrowserExit): void {
    // Set before the events go out, so that their listeners already see the window as destroyed. A
    // nonzero exit code is reported before the closing itself.
    this.destroyed = true;
    this.stopWatch();
    if (code !== 0) this.events.emit("pageProcessGone", reason, code);
    this.events.emit("closed");
  }

  private async connect(pipe: DevtoolsPipe): Promise<OpenWindow> {
    const { session, server, route, launch } = this.parts;
    const { minWidth, minHeight, backgroundColor, keyCommands, preload } = this.options;
    // The browser's app mode turns its own full-screen key off.
    const toggleFullScreen = (): void => this.setFullScreen(!this.isFullScreen());
    const keys = [...keyCommands, { key: "F11", passesThrough: true, run: toggleFullScreen }];
    const { onCall, mayNavigate, unresponsiveAfterMs } = this.options;
    const browser = pipe.session();
    // The server's token travels as a cookie for the page's origin. Scripts can't read it because
    // of httpOnly, and Strict keeps it off requests that other sites initiate.
    const cookie = { ...server.token, url: PAGE_ORIGIN, httpOnly: true, sameSite: "Strict" } as const;
    const permissions = grantedPermissions(session.grants);
    const firstTarget = firstPage(browser);
    // The requests go out together and none waits for another, except the background color, which
    // needs the page's session id. One rejection fails the whole opening.
    const [{ targetId, sessionId }, version] = await Promise.all([
      firstTarget,
      browser.send("Browser.getVersion"),
      browser.send("Browser.grantPermissions", { origin: PAGE_ORIGIN, permissions }),
      browser.send("Storage.setCookies", { cookies: [cookie] }),
      browser.send("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true }),
      // At once: until then, the empty page is white.
      firstTarget.then((target) =>
        pipe
          .session(target.sessionId)
          .send("Emulation.setDefaultBackgroundColorOverride", { color: rgba(backgroundColor) }),
      ),
    ]);

    const page = pipe.session(sessionId);
    const connection = new PageConnection(page, server, onCall, (message) => this.receive(message));
    const guard = new DocumentGuard(pipe, {
      schemes: session.schemes,
      route,
      keys,
      mainFrame: targetId,
      // The URL that the shell itself is loading passes without asking the app. For others, the
      // app decides on the address translated back to its own form.
      mayNavigate: (url) => url === this.loadingUrl || mayNavigate(server.urls.toHost(url)),
      onNewWindow: (url) => this.emitNewWindow(url),
      onGesture: () => this.events.emit("gesture"),
    });
    this.watch(browser, page, targetId);

    // All of this must be answered before the opening resolves, since the script, the user agent
    // and the guard have to apply to the first document too.
    const [{ windowId }] = await Promise.all([
      browser.send("Browser.getWindowForTarget", { targetId }),
      connection.enable(targetId),
      guard.enable(page),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: pageScript({ binding: connection.binding, schemes: session.schemes, preload }),
      }),
      page.send("Emulation.setUserAgentOverride", shellUserAgent(version)),
      // A headless window never gets the focus, and the page pauses without it.
      page.send("Emulation.setFocusEmulationEnabled", { enabled: launch.headless }),
    ]);
    const minimum = { width: minWidth, height: minHeight };
    this.stopWatch = watchForHangs(page, unresponsiveAfterMs, () => this.events.emit("unresponsive"));
    const frame = new WindowFrame(browser, windowId, minimum, (event) => this.events.emit(event));
    this.open = { browser, page, targetId, frame, connection };
    return this.open;
  }

  private watch(browser: DevtoolsSession, page: DevtoolsSession, mainTarget: string): void {
    browser.on("Target.targetDestroyed", ({ targetId }) => {
      if (targetId === this.devTools) this.devTools = null;
      if (targetId === mainTarget) this.close(); // the developer tools would keep the browser open
    });
    // Crashes of other page targets, such as the developer tools, are ignored.
    browser.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId === mainTarget) this.events.emit("pageProcessGone", status, errorCode);
    });
    browser.on("Browser.downloadProgress", ({ state, filePath = "Downloads/file" }) => {
      // Listeners get the folder's name, not the file's: "/data/Downloads/a.pdf" gives
      // "Downloads". For a file in the root, basename is empty and the folder "/" itself is used.
      // A canceled download emits null, and progress in between emits nothing.
      const folder = dirname(filePath);
      if (state === "completed") this.events.emit("fileSaved", basename(folder) || folder);
      else if (state === "canceled") this.events.emit("fileSaved", null);
    });
    page.on("Page.frameRequestedNavigation", ({ frameId, url, disposition }) => {
      // The sandbox blocks external protocols, so the host is only notified. Http(s) URLs go through the guard.
      const isOutside = !/^https?:/.test(url) && disposition === "currentTab";
      if (frameId === mainTarget && isOutside) this.options.mayNavigate(url);
    });
  }

  private emitNewWindow(url: string): void {
    this.events.emit("newWindow", this.parts.server.urls.toHost(url));
  }

  private receive(message: Exclude<FromPage, { kind: "call" }>): void {
    if (message.kind === "newWindow") {
      this.emitNewWindow(message.url);
    } else if (message.kind === "start") {
      // Resolves the promise from nextStart, and with it a pending loadUrl or goBack.
      this.events.emit("startLoading");
      this.keepAwake(this.awake);
    } else {
      // The frame state is fetched again before the event, so that a resize listener calling
      // isMaximized or isFullScreen gets the new state.
      this.open?.frame.refresh().then(
        () => this.events.emit("resize"),
        () => {}, // the window is closing
      );
    }
  }
}

/** The page that the browser starts with. */
function firstPage(browser: DevtoolsSession): Promise<{ targetId: string; sessionId: string }> {
  return new Promise((resolve, reject) => {
    // The listener is in place before the commands that trigger it. Pages attached later call
    // resolve again, which has no effect on a settled promise.
    browser.on("Target.attachedToTarget", ({ targetInfo, sessionId }) => {
      resolve({ targetId: targetInfo.targetId, sessionId });
    });
    const filter = [{ type: "page" }];
    const attach = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter };
    browser.send("Target.setAutoAttach", attach).catch(reject);
    // Discovery makes the browser send the targetDestroyed and targetCrashed events that watch()
    // relies on.
    browser.send("Target.setDiscoverTargets", { discover: true, filter }).catch(reject);
  });
}

/**
 * Expects a hash sign and six digits: "#1e90ff" becomes r 30, g 144, b 255. The alpha is always 1,
 * so the background is opaque.
 */
function rgba(hexColor: string): { r: number; g: number; b: number; a: number } {
  const number = Number.parseInt(hexColor.slice(1), 16);
  return { r: number >> 16, g: (number >> 8) & 255, b: number & 255, a: 1 };
}
