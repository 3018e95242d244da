import { mayOpenInBrowser } from "../shared/url/external";
import type { BootLog } from "./bootLog";
import { BrowserStartError, type HostShell } from "./shell/hostShell";

export interface ExternalUrlsOptions {
  readonly shell: HostShell;
  readonly bootLog: BootLog;
  /** Gets the URL that no browser was found for, to show it to the user. */
  onFailed(url: string): void;
}

/**
 * Everything that opens in the system browser. The page shows foreign content and isn't trusted: each act of the user
 * opens one URL at most, and one may open before the first.
 */
export class ExternalUrls {
  private mayOpen = true;

  constructor(private readonly options: ExternalUrlsOptions) {}

  /** The user has clicked or pressed a key. */
  renew(): void {
    this.mayOpen = true;
  }

  /** Opens a URL that content may name. Others are refused without an error. */
  async openExternalUrl(url: string): Promise<void> {
    const { shell, bootLog, onFailed } = this.options;
    if (!mayOpenInBrowser(url)) return bootLog("openExternal refused a url that content may not open");
    if (!this.mayOpen) return bootLog("openExternal refused a url that the user hasn't asked for");
    this.mayOpen = false;
    try {
      await shell.openExternal(url);
    } catch (error) {
      if (!(error instanceof BrowserStartError)) throw error;
      onFailed(error.url); // the user can still open it, so a sign-in goes on
    }
  }
}
