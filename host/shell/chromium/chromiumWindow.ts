import { pathToFileURL } from "node:url";
import { Events } from "../events";
import type { ShellWindow, ShellWindowEvents, WindowOptions } from "../hostShell";
import type { PlatformRoute } from "../platformRoute";
import type { ChromiumSession } from "./chromiumSession";
import { type Browser, type BrowserExit, type LaunchOptions, launchBrowser } from "./launch";
import { PAGE_ORIGIN } from "./pageAddress";
import { PageLine } from "./pageLine";
import { type FromPage, pageScript } from "./pageScript";
import type { LoadFailure, PageServer } from "./pageServer";
import { grantedPermissions } from "./permissions";
import type { DevtoolsSession } from "./protocol";
import { RequestGuard } from "./requestGuard";
import { shellUserAgent } from "./userAgent";
import { type FrameState, WindowFrame } from "./windowFrame";

export interface WindowParts {
  readonly session: ChromiumSession;
  readonly server: PageServer;
  readonly route: PlatformRoute;
  readonly launch: Omit<LaunchOptions, "width" | "height" | "pageServerPort">;
}

const CLOSE_TIMEOUT_MS = 5000;

/** What there is once the browser runs. */
interface OpenWindow {
  readonly browser: DevtoolsSession;
  readonly page: DevtoolsSession;
  readonly targetId: string;
  readonly frame: WindowFrame;
  readonly line: PageLine;
}

/**
 * The app's window: a browser process of its own, without browser controls. The system draws its title bar, since
 * the browser can't hide it. Calls before the browser is up wait for it.
 */
export class ChromiumWindow implements ShellWindow {
  private readonly events = new Events<ShellWindowEvents>();
  private readonly browser: Browser;
  private readonly opening: Promise<OpenWindow>;
  private open: OpenWindow | null = null;
  private devTools: string | null = null;
  private loadingUrl = "";
  private loadFailure: LoadFailure | null = null;
  private awake = false;
  private destroyed = false;

  readonly on = this.events.on.bind(this.events);

  constructor(
    private readonly options: WindowOptions,
    private readonly parts: WindowParts,
  ) {
    const { server, launch } = parts;
    server.cover = options;
    server.onLoadFailed = (failure) => {
      this.loadFailure = failure;
      this.events.emit("loadFailed", failure.code, failure.description, failure.url);
    };
    const { width, height } = options;
    this.browser = launchBrowser({ ...launch, width, height, pageServerPort: server.port });
    // Later than the failure of a page that is being loaded: the app may end with its last window.
    this.browser.exited.then((exit) => setImmediate(() => this.end(exit)));
    const failed = this.browser.exited.then(({ reason }): never => {
      throw new Error(`The browser has ended: ${reason}`);
    });
    this.opening = Promise.race([failed, this.connect()]);
    this.opening.catch(() => {}); // whoever loads the page gets to know
  }

  async loadFile(path: string): Promise<void> {
    await this.loadUrl(pathToFileURL(path).href);
  }

  async loadUrl(url: string): Promise<void> {
    const { page } = await this.opening;
    this.loadFailure = null;
    this.loadingUrl = this.parts.server.show(url);
    const { errorText } = await page.send("Page.navigate", { url: this.loadingUrl });
    const { code, description }: Partial<LoadFailure> = this.loadFailure ?? {};
    if (description) throw new Error(`${description} (${code}) loading '${url}'`);
    if (errorText) throw new Error(`${errorText} loading '${url}'`);
  }

  send(event: string, value?: unknown): void {
    this.open?.line.send({ kind: "event", name: event, value });
  }

  focus(): void {
    this.open?.page.send("Page.bringToFront").catch(() => {});
  }

  restore(): void {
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

  isDestroyed(): boolean {
    return this.destroyed;
  }

  close(): void {
    this.shutDown();
  }

  /** Gives the browser the time to store what the page keeps. */
  async shutDown(): Promise<void> {
    const timeout = setTimeout(() => this.browser.kill(), CLOSE_TIMEOUT_MS);
    await this.browser.pipe
      .session()
      .send("Browser.close")
      .catch(() => {}); // it may be closing already
    await this.browser.exited;
    clearTimeout(timeout);
  }

  async toggleDevTools(): Promise<void> {
    const { browser, targetId } = await this.opening;
    if (this.devTools) await browser.send("Target.closeTarget", { targetId: this.devTools });
    else this.devTools = (await browser.send("Target.openDevTools", { targetId })).targetId;
  }

  keepAwake(enabled: boolean): void {
    this.awake = enabled;
    this.open?.line.send({ kind: "awake", enabled });
  }

  private get frameState(): FrameState {
    return this.open?.frame.state ?? "normal";
  }

  private setFrame(state: FrameState): void {
    this.open?.frame.set(state).catch(() => {}); // the window is closing
  }

  private end({ reason, code }: BrowserExit): void {
    this.destroyed = true;
    if (code !== 0) this.events.emit("pageProcessGone", reason, code);
    this.events.emit("closed");
  }

  private async connect(): Promise<OpenWindow> {
    const { session, server, route, launch } = this.parts;
    const { minWidth, minHeight, backgroundColor, keyCommands: keys, preload, onCall } = this.options;
    const browser = this.browser.pipe.session();
    const targetId = await firstPage(browser);
    const cookie = { ...server.token, url: PAGE_ORIGIN, httpOnly: true, sameSite: "Strict" } as const;
    const permissions = grantedPermissions(session.grants);
    const [{ sessionId }, { windowId }, version] = await Promise.all([
      browser.send("Target.attachToTarget", { targetId, flatten: true }),
      browser.send("Browser.getWindowForTarget", { targetId }),
      browser.send("Browser.getVersion"),
      browser.send("Browser.grantPermissions", { origin: PAGE_ORIGIN, permissions }),
      browser.send("Storage.setCookies", { cookies: [cookie] }),
    ]);

    const page = this.browser.pipe.session(sessionId);
    const frame = new WindowFrame(
      browser,
      windowId,
      { width: minWidth, height: minHeight },
      (state, before) => this.announceState(state, before),
    );
    const line = new PageLine(page, server, onCall, (message) => this.receive(message));
    const mayNavigate = (url: string): boolean => url === this.loadingUrl || this.mayNavigate(url);
    const guard = new RequestGuard(page, {
      schemes: session.schemes,
      route,
      mainFrame: targetId,
      mayNavigate,
    });
    this.watch(browser, page, targetId);

    const source = pageScript({ binding: line.binding, schemes: session.schemes, keys, preload });
    await Promise.all([
      line.enable(),
      guard.enable(),
      page.send("Page.enable"),
      page.send("Page.addScriptToEvaluateOnNewDocument", { source }),
      page.send("Emulation.setUserAgentOverride", shellUserAgent(version)),
      page.send("Emulation.setDefaultBackgroundColorOverride", { color: rgba(backgroundColor) }),
      // Nobody can give the focus to a window without a display, and the page pauses without it.
      page.send("Emulation.setFocusEmulationEnabled", { enabled: launch.headless }),
    ]);
    this.open = { browser, page, targetId, frame, line };
    return this.open;
  }

  private watch(browser: DevtoolsSession, page: DevtoolsSession, mainTarget: string): void {
    browser.on("Target.targetDestroyed", ({ targetId }) => {
      if (targetId === this.devTools) this.devTools = null;
      if (targetId === mainTarget) this.close(); // the developer tools would keep the browser open
    });
    browser.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId === mainTarget) this.events.emit("pageProcessGone", status, errorCode);
    });
    page.on("Page.windowOpen", ({ url }) => {
      this.events.emit("newWindow", this.parts.server.address.toHost(url));
    });
    page.on("Page.frameRequestedNavigation", ({ frameId, url }) => {
      // The browser opens no outside program, so all that is left is to tell the host. Web addresses pass the guard.
      if (frameId === mainTarget && !/^https?:/.test(url)) this.mayNavigate(url);
    });
  }

  private mayNavigate(url: string): boolean {
    return this.options.mayNavigate(this.parts.server.address.toHost(url));
  }

  private receive(message: Exclude<FromPage, { kind: "call" }>): void {
    if (message.kind === "key") {
      this.options.keyCommands[message.index]?.run();
    } else if (message.kind === "start") {
      this.events.emit("startLoading");
      this.keepAwake(this.awake);
    } else {
      this.open?.frame.refresh().then(
        () => this.events.emit("resize"),
        () => {}, // the window is closing
      );
    }
  }

  private announceState(state: FrameState, before: FrameState): void {
    if (state === "fullscreen") this.events.emit("enterFullScreen");
    if (before === "fullscreen") this.events.emit("leaveFullScreen");
    if (state === "maximized") this.events.emit("maximize");
    if (before === "maximized") this.events.emit("unmaximize");
  }
}

/** The page that the browser starts with. */
function firstPage(browser: DevtoolsSession): Promise<string> {
  return new Promise((resolve, reject) => {
    browser.on("Target.targetCreated", ({ targetInfo }) => {
      if (targetInfo.type === "page") resolve(targetInfo.targetId);
    });
    browser.send("Target.setDiscoverTargets", { discover: true }).catch(reject);
  });
}

function rgba(hexColor: string): { r: number; g: number; b: number; a: number } {
  const number = Number.parseInt(hexColor.slice(1), 16);
  return { r: number >> 16, g: (number >> 8) & 255, b: number & 255, a: 1 };
}
