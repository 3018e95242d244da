import { sleep } from "../shared/sleep";
import type { ShellWindow } from "./shell/hostShell";

const RESIZE_SILENCE_MS = 1500;
const REQUEST_MS = 3000;
const ENTER_TIMEOUT_MS = 2200;
const ENTER_RETRY_MS = 120;
const LEAVE_MS = 40;

/**
 * Handles the viewer's full-screen requests. Systems may delay or refuse them, so the outcome is reported to the
 * page. Entering full screen by other means isn't reported.
 */
export class ViewerFullScreen {
  private requestedUntil = 0;
  private silentUntil = 0;

  constructor(private readonly report: (fullscreen: boolean) => void) {}

  watch(window: ShellWindow): void {
    window.on("enterFullScreen", () => {
      if (Date.now() <= this.requestedUntil) this.report(window.isFullScreen());
    });
    window.on("leaveFullScreen", () => this.report(window.isFullScreen()));
    window.on("resize", () => {
      if (!window.isFullScreen() && Date.now() >= this.silentUntil) this.report(false);
    });
  }

  async request(window: ShellWindow, enabled: boolean): Promise<void> {
    this.silentUntil = Date.now() + RESIZE_SILENCE_MS;
    if (enabled) {
      this.requestedUntil = Date.now() + REQUEST_MS;
      await this.enter(window);
    } else {
      this.requestedUntil = 0;
      window.setFullScreen(false);
      await sleep(LEAVE_MS);
    }
    if (window.isDestroyed()) return;
    if (window.isFullScreen()) this.requestedUntil = 0;
    this.report(window.isFullScreen());
  }

  private async enter(window: ShellWindow): Promise<void> {
    const end = Date.now() + ENTER_TIMEOUT_MS;
    // A request to leave ends the wait.
    while (this.requestedUntil > 0 && Date.now() < end && !window.isDestroyed() && !window.isFullScreen()) {
      window.setFullScreen(true);
      await sleep(ENTER_RETRY_MS);
    }
  }
}
