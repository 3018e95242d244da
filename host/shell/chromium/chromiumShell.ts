/*
 * Joins the page server, the session, the route and a browser window behind one host interface,
 * and passes app events on. The constructor only builds the objects: the server starts with
 * whenReady, and the browser with the window's first load. One window is tracked at a time, and
 * wake locks and closing act on that one. Closing runs in a fixed order: window, instance claim,
 * server.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { isSea } from "node:sea";
import { Events } from "../events";
import type { HostShell, ShellApp, ShellAppEvents, WindowOptions } from "../hostShell";
import { registerLinkScheme } from "../linkScheme";
import { PlatformRoute } from "../platformRoute";
import { SessionCookies } from "../session/cookies";
import { SessionHttpClient } from "../session/httpClient";
import type { ShellSettings } from "../settings";
import { SingleInstance } from "../singleInstance";
import { openInSystemBrowser } from "../systemBrowser";
import { ChromiumSession } from "./chromiumSession";
import { ChromiumWindow } from "./chromiumWindow";
import { PageServer } from "./pageServer";

/** The desktop shell over an installed Chromium. */
export class ChromiumShell implements HostShell {
  readonly app: ShellApp;
  readonly session: ChromiumSession;
  private readonly events = new Events<ShellAppEvents>();
  private readonly route: PlatformRoute;
  private readonly instance: SingleInstance;
  private readonly server: PageServer;
  /**
   * The window's launch options hold this same array, so a switch appended after createWindow but
   * before the first load still reaches the browser.
   */
  private readonly switches: string[] = [];
  private readonly awakeBlockers = new Set<number>();
  private lastBlocker = 0;
  private icon: string | undefined;
  private window: ChromiumWindow | null = null;
  private isClosing = false;

  constructor(private readonly settings: ShellSettings) {
    const { userData, localPlatform } = settings;
    this.route = new PlatformRoute(localPlatform);
    const cookies = new SessionCookies(join(userData, "cookies.json"));
    this.session = new ChromiumSession(new SessionHttpClient(cookies, this.route), cookies);
    this.server = new PageServer(this.session);
    this.instance = new SingleInstance(userData, (argv) => {
      // While the shell or its window is closing, the second instance is turned down and no event
      // is emitted, because the window is about to go.
      if (this.isClosing || this.window?.isClosing()) return false;
      this.events.emit("secondInstance", argv);
      this.events.emit("activate"); // there is no dock icon, so a second instance counts as an activation
      return true;
    });

    this.app = {
      userData,
      usesLauncher: !isSea(),
      whenReady: () => this.server.start(),
      // The process exits even if closing fails, because finally runs in both cases.
      quit: () => this.close().finally(() => process.exit()),
      appendSwitch: (name) => this.switches.push(name),
      requestSingleInstanceLock: async () => {
        // An existing folder is no error here, and the mode applies only to directories that this
        // call creates.
        mkdirSync(userData, { recursive: true, mode: 0o700 });
        return this.instance.claim(process.argv);
      },
      setIcon: (path) => {
        this.icon = path;
      },
      // The icon is read when this is called, so setIcon has to come first for the registration to
      // carry it.
      setDefaultProtocolClient: (scheme, execPath = process.execPath, args = []) =>
        registerLinkScheme(scheme, [execPath, ...args], this.icon),
      on: this.events.on.bind(this.events),
    };
  }

  createWindow(options: WindowOptions): ChromiumWindow {
    const { userData, chromium: program, headless, testPort } = this.settings;
    const window = new ChromiumWindow(options, {
      session: this.session,
      server: this.server,
      route: this.route,
      launch: { program, profile: join(userData, "chromium"), headless, testPort, switches: this.switches },
    });
    window.on("closed", () => this.events.emit("windowAllClosed"));
    this.window = window;
    return window;
  }

  openExternal(url: string): Promise<void> {
    return openInSystemBrowser(this.route.forBrowser(url), this.settings.openLog);
  }

  startDisplaySleepBlocker(): number {
    // Ids count up from 1 and are not reused, so overlapping requests stay apart. After two
    // starts, stopping 1 leaves 2 in the set and the screen stays awake; stopping 2 empties it and
    // lets the screen sleep.
    this.awakeBlockers.add(++this.lastBlocker);
    this.window?.keepAwake(true);
    return this.lastBlocker;
  }

  stopDisplaySleepBlocker(id: number): void {
    this.awakeBlockers.delete(id);
    this.window?.keepAwake(this.awakeBlockers.size > 0);
  }

  /** Stops everything that the shell has started. */
  async close(): Promise<void> {
    // Set before the first await, so that a second instance is refused during the whole shutdown.
    // The claim is released only after the browser has exited and no longer uses its profile
    // folder.
    this.isClosing = true;
    await this.window?.shutDown();
    this.instance.release();
    this.server.close();
  }
}
