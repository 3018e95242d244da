import { existsSync } from "node:fs";
import { pathToFileURL } from "node:url";
import type { BootLog } from "./bootLog";
import type { ExternalUrls } from "./externalUrls";
import type { KeepAwake } from "./keepAwake";
import { type BridgeEvents, exposeDesktopApi } from "./pageBridge";
import type { HostShell, KeyCommand, ShellWindow, WindowOptions } from "./shell/hostShell";
import { ViewerFullScreen } from "./viewerFullScreen";

/** Where the app page comes from: a development server, or the built file. */
export type PageSource = { readonly devServerUrl: string } | { readonly file: string };

export interface MainWindowOptions {
  readonly shell: HostShell;
  readonly page: PageSource;
  readonly keepAwake: KeepAwake;
  readonly bootLog: BootLog;
  readonly externalUrls: Pick<ExternalUrls, "openExternalUrl" | "renew">;
}

/** A heavy project may block a slow machine for some seconds while it loads. */
const UNRESPONSIVE_AFTER_MS = 30_000;

/** The one window, which shows the app page. */
export class MainWindow {
  private window: ShellWindow | null = null;
  private readonly appShellUrl: string;
  /** False after the page has ended until the user does something, so that a page that can't start isn't loaded for ever. */
  private mayRecover = true;
  private readonly fullScreen = new ViewerFullScreen((fullscreen) =>
    this.send("fullscreenChanged", fullscreen),
  );

  constructor(private readonly options: MainWindowOptions) {
    const { page } = options;
    this.appShellUrl = "file" in page ? pathToFileURL(page.file).href : page.devServerUrl;
  }

  /** Null before the window is created and after it is closed. */
  get current(): ShellWindow | null {
    return this.window?.isDestroyed() ? null : this.window;
  }

  send<Event extends keyof BridgeEvents>(event: Event, value?: BridgeEvents[Event]): void {
    this.current?.send(event, value);
  }

  async requestFullScreen(enabled: boolean): Promise<void> {
    if (this.current) await this.fullScreen.request(this.current, enabled);
  }

  /** Opens the window; resolves when the page has loaded. */
  async create(onCall: WindowOptions["onCall"]): Promise<void> {
    const { shell } = this.options;
    const window = shell.createWindow({
      width: 1280,
      height: 800,
      minWidth: 800,
      minHeight: 600,
      backgroundColor: "#0f1117",
      titleBar: process.platform === "darwin" ? "hiddenInset" : "hidden",
      preload: exposeDesktopApi,
      onCall,
      unresponsiveAfterMs: UNRESPONSIVE_AFTER_MS,
      keyCommands: this.keyCommands(),
      mayNavigate: (url) => this.isAppShellUrl(url) || this.openOutside(url),
    });
    this.window = window;
    this.watch(window);
    await this.load(window);
  }

  /** Whether a URL is the app page itself, on whatever route. */
  isAppShellUrl(url: string): boolean {
    if (!URL.canParse(url) || !URL.canParse(this.appShellUrl)) return false;
    const [target, shell] = [new URL(url), new URL(this.appShellUrl)];
    if (shell.protocol === "file:") return target.protocol === "file:" && target.pathname === shell.pathname;
    return target.origin === shell.origin;
  }

  private watch(window: ShellWindow): void {
    const { keepAwake, bootLog, externalUrls } = this.options;
    this.fullScreen.watch(window);
    window.on("maximize", () => this.send("maximizedChanged", window.isMaximized()));
    window.on("unmaximize", () => this.send("maximizedChanged", window.isMaximized()));
    window.on("startLoading", () => keepAwake.set(false));
    window.on("closed", () => keepAwake.set(false));
    window.on("gesture", () => {
      externalUrls.renew();
      this.mayRecover = true;
    });
    window.on("newWindow", (url) => this.openOutside(url));
    window.on("fileSaved", (folder) => this.send("fileSaved", folder));
    window.on("loadFailed", (code, description, url) =>
      bootLog(`did-fail-load code=${code} desc=${description} url=${url}`),
    );
    window.on("unresponsive", () => {
      bootLog("the page doesn't respond: ending its process");
      window.endPageProcess();
    });
    window.on("pageProcessGone", (reason, exitCode) => {
      bootLog(`render-process-gone reason=${reason} exitCode=${exitCode}`);
      this.recover(window);
    });
  }

  /** Leaves the screen that the page ended on, mostly a project that is too much for it. */
  private recover(window: ShellWindow): void {
    if (window.isDestroyed() || !this.mayRecover) return;
    this.mayRecover = false;
    window.setFullScreen(false);
    window
      .goBack()
      .then(() => window.focus()) // the new page would wait for a click before it loads its lists
      .catch((error) => this.options.bootLog(`recovery failed: ${error}`));
  }

  private async load(window: ShellWindow): Promise<void> {
    const { page, bootLog } = this.options;
    if ("devServerUrl" in page) {
      await window.loadUrl(page.devServerUrl);
      window.toggleDevTools();
      return;
    }
    bootLog(`loadFile ${page.file} exists=${existsSync(page.file)}`);
    try {
      await window.loadFile(page.file);
    } catch (error) {
      bootLog(`loadFile failed: ${error}`);
      throw error;
    }
  }

  private keyCommands(): KeyCommand[] {
    const toggleDevTools = (): void => this.current?.toggleDevTools();
    return [
      {
        key: "Escape",
        whileFullScreen: true,
        run: () => {
          this.current?.setFullScreen(false);
          this.send("fullscreenChanged", false);
        },
      },
      { key: "F12", run: toggleDevTools },
      { key: "I", modifiers: ["meta", "alt"], run: toggleDevTools },
    ];
  }

  /** Opens the URL in the system browser and returns false, to cancel the navigation. */
  private openOutside(url: string): false {
    const { externalUrls, bootLog } = this.options;
    externalUrls.openExternalUrl(url).catch((error) => bootLog(`openExternal failed: ${error}`));
    return false;
  }
}
