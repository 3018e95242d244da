import { parseAuthCallback } from "../../../shared/auth/callback";
import {
  AUTH_CALLBACK_URL,
  type CallbackError,
  exchangeCodeUrl,
  type LoginTarget,
  loginUrl,
  logoutUrl,
} from "../../../shared/auth/urls";
import type { Unsubscribe } from "../../../shared/desktopApi";
import { isOrbidenHost } from "../../../shared/platformDomain";
import { Listeners } from "../../lib/listeners";
import { getPlatformOrigin } from "../platformUrl";
import { type PhonePlugins, type PluginListener, removeListeners } from "./phoneShell";
import { isSuccess, MAX_CHECK_MS, type PlatformRequests } from "./platformRequests";

/** One visit to the hosted sign-in page. */
interface Attempt {
  /** The browser is open and no outcome has been seen. */
  surfaceOpen: boolean;
  readonly registrations: PluginListener[];
}

/** Signs in on the platform's pages in the in-app browser, which redirect back to the app by a deep link. */
export class HostedSignIn {
  readonly authError = new Listeners<CallbackError>();
  readonly surfaceDismissed = new Listeners();
  private readonly sessionEstablished = new Listeners<boolean>();
  /** The link that started the app has confirmed an e-mail address before the sign-in screen could listen. */
  private isConfirmationUnheard = false;
  private attempt: Attempt | null = null;

  constructor(
    private readonly requests: PlatformRequests,
    private readonly plugins: PhonePlugins,
  ) {}

  readonly onSessionEstablished = (callback: (isUncertain?: boolean) => void): Unsubscribe => {
    const unsubscribe = this.sessionEstablished.add(callback);
    if (this.isConfirmationUnheard) this.announceConfirmation();
    return unsubscribe;
  };

  async launch(target?: LoginTarget): Promise<void> {
    this.end(this.attempt);
    const attempt: Attempt = { surfaceOpen: false, registrations: [] };
    this.attempt = attempt;
    const { App, Browser } = this.plugins;
    const origin = getPlatformOrigin();

    await this.endEarlierSession();
    if (this.attempt !== attempt) return; // cancelled or restarted meanwhile
    attempt.registrations.push(
      App.addListener("appUrlOpen", ({ url }) => {
        if (this.attempt === attempt && url.startsWith(AUTH_CALLBACK_URL)) void this.finish(url);
      }),
      Browser.addListener("browserFinished", () => {
        if (this.attempt !== attempt || !attempt.surfaceOpen) return;
        attempt.surfaceOpen = false; // the link may still follow
        this.surfaceDismissed.notify();
      }),
    );
    attempt.surfaceOpen = true;
    const url = loginUrl({ origin, target, next: AUTH_CALLBACK_URL });
    try {
      await Browser.open({ url, presentationStyle: "fullscreen" });
    } catch (error) {
      this.end(attempt);
      throw error;
    }
  }

  async close(): Promise<void> {
    this.end(this.attempt);
    await this.closeBrowser();
  }

  /** For a sign-out: the next sign-in screen has nothing to learn from an earlier confirmation. */
  forgetConfirmation(): void {
    this.isConfirmationUnheard = false;
  }

  /** Follows a link to the platform's website that the device opened with this app. */
  async openPlatformLink(link: string): Promise<void> {
    if (!URL.canParse(link)) return;
    const { protocol, hostname, pathname } = new URL(link);
    if (protocol !== "https:" || !isOrbidenHost(hostname)) return;
    if (pathname.startsWith("/api/auth/email-verification/")) {
      try {
        await this.requests.get(link);
      } catch {
        this.authError.notify("auth_failed");
        return;
      }
      this.announceConfirmation();
    } else if (pathname.startsWith("/restore-password")) {
      await this.plugins.Browser.open({ url: link, presentationStyle: "fullscreen" }).catch(() => {});
    }
  }

  private async finish(link: string): Promise<void> {
    this.end(this.attempt);
    await this.closeBrowser();
    const callback = parseAuthCallback(link);
    if (callback.kind !== "code") {
      this.authError.notify(callback.kind === "error" ? callback.code : "unknown");
    } else if (await this.exchange(callback.code)) {
      this.sessionEstablished.notify(false);
    } else {
      this.authError.notify("auth_failed");
    }
  }

  private async exchange(code: string): Promise<boolean> {
    try {
      const { status } = await this.requests.post(exchangeCodeUrl(getPlatformOrigin()), { code });
      return isSuccess(status);
    } catch {
      return false;
    }
  }

  private announceConfirmation(): void {
    this.isConfirmationUnheard = !this.sessionEstablished.notify(true);
  }

  /** Makes the hosted page ask for an account instead of reusing the last one. */
  private async endEarlierSession(): Promise<void> {
    await this.plugins.AuthCookies.clearOrbiden().catch(() => {});
    await this.requests.post(logoutUrl(getPlatformOrigin()), {}, MAX_CHECK_MS).catch(() => {});
  }

  private end(attempt: Attempt | null): void {
    removeListeners(attempt?.registrations.splice(0) ?? []);
    if (this.attempt === attempt) this.attempt = null;
  }

  private async closeBrowser(): Promise<void> {
    await this.plugins.Browser.close().catch(() => {});
  }
}
