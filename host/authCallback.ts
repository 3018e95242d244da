import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { resolve } from "node:path";
import { parseAuthCallback } from "../shared/auth/callback";
import { AUTH_CALLBACK_SCHEME, AUTH_CALLBACK_URL, type LoginTarget } from "../shared/auth/urls";
import type { BootLog } from "./bootLog";
import type { ExternalUrls } from "./externalUrls";
import { getLoginUrl } from "./lib/environmentUrls";
import type { MainWindow } from "./mainWindow";
import type { SignInService } from "./services/auth";
import type { HostShell } from "./shell/hostShell";

const LOGIN_CALLBACK_WINDOW_MS = 15 * 60 * 1000;
const DEEP_LINK_PREFIX = `${AUTH_CALLBACK_SCHEME}://`;

/** Registers this app as the handler of sign-in deep links. */
export function registerDeepLinkProtocol({ app }: HostShell): void {
  if (app.usesLauncher) {
    app.setDefaultProtocolClient(AUTH_CALLBACK_SCHEME, process.execPath, [resolve(process.argv[1] ?? ".")]);
  } else {
    app.setDefaultProtocolClient(AUTH_CALLBACK_SCHEME);
  }
}

export function extractDeepLinkUrl(argv: readonly string[]): string | undefined {
  return argv.find((argument) => argument.startsWith(DEEP_LINK_PREFIX));
}

export interface AuthCallbackOptions {
  readonly externalUrls: ExternalUrls;
  readonly signIn: SignInService;
  readonly mainWindow: MainWindow;
  readonly bootLog: BootLog;
  /** Stores when a sign-in began, since its deep link may start a new process. */
  readonly startFile: string;
  /** Resolves when the page shows its first screen, and so listens to events. */
  readonly firstScreen: Promise<void>;
}

/** Sign-in through the system browser: the platform's page returns the outcome as a deep link. */
export class AuthCallback {
  private startedAt = 0;

  constructor(private readonly options: AuthCallbackOptions) {}

  async openSystemBrowser(target?: LoginTarget): Promise<void> {
    this.startedAt = Date.now();
    try {
      writeFileSync(this.options.startFile, String(this.startedAt));
    } catch (error) {
      this.options.bootLog(`the start of the login could not be stored: ${(error as Error).message}`);
    }
    await this.options.externalUrls.openExternalUrl(getLoginUrl(target));
  }

  /** Never rejects: the page polls for its session anyway. */
  async handleAuthCallback(url: string): Promise<void> {
    try {
      await this.accept(url);
    } catch {
      // See above.
    }
  }

  private async accept(url: string): Promise<void> {
    const { signIn, bootLog, startFile } = this.options;
    if (!url.startsWith(AUTH_CALLBACK_URL)) return;
    const result = parseAuthCallback(url);
    if (result.kind === "error") {
      await this.notifyPage("authError", result.code);
      return;
    }
    if (result.kind !== "code") return;
    if (!this.mayExchangeCallbackCode()) {
      bootLog("auth callback ignored: no login was started from this app");
      return;
    }
    this.startedAt = 0;
    rmSync(startFile, { force: true }); // one code per sign-in, even while this one is being exchanged
    if ((await signIn.checkSession()) !== null) {
      bootLog("auth callback ignored: the user has signed in by other means");
      return;
    }
    if (!(await signIn.exchangeCode(result.code))) return;
    const isIn = (await signIn.checkSession()) ?? (await signIn.checkSession()); // one request may get lost
    if (isIn === null) return;
    await this.notifyPage("sessionEstablished");
  }

  /** The deep link may have started the app. */
  private async notifyPage(...event: Parameters<MainWindow["send"]>): Promise<void> {
    const { mainWindow, firstScreen } = this.options;
    await firstScreen;
    mainWindow.send(...event);
    mainWindow.current?.focus();
  }

  /** An unsolicited code could sign the user in to a stranger's account. The clock may have been set back since. */
  private mayExchangeCallbackCode(): boolean {
    const startedAt = this.startedAt || this.readStartFile();
    return startedAt > 0 && Math.abs(Date.now() - startedAt) <= LOGIN_CALLBACK_WINDOW_MS;
  }

  private readStartFile(): number {
    try {
      return Number(readFileSync(this.options.startFile, "utf8"));
    } catch {
      return 0;
    }
  }
}
