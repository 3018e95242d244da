import type { DevtoolsSession } from "./protocol";

export type FrameState = "normal" | "minimized" | "maximized" | "fullscreen";

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The time that a user may pause while dragging the window's edge. */
const SETTLE_MS = 250;

/** The browser's window on the screen. It tells nobody of its changes, so it is asked after each hint of one. */
export class WindowFrame {
  state: FrameState = "normal";
  private settling: NodeJS.Timeout | undefined;

  constructor(
    private readonly browser: DevtoolsSession,
    private readonly windowId: number,
    private readonly minimum: Size,
    private readonly onChange: (state: FrameState, before: FrameState) => void,
  ) {}

  /** Asks for a state; `refresh` shows whether the system granted it. */
  async set(windowState: FrameState): Promise<void> {
    // From the other states the browser only goes back to the normal one.
    if (windowState !== "normal" && this.state === "minimized") await this.request({ windowState: "normal" });
    await this.request({ windowState });
    await this.refresh();
  }

  async refresh(): Promise<void> {
    const { bounds } = await this.browser.send("Browser.getWindowBounds", { windowId: this.windowId });
    const before = this.state;
    this.state = bounds.windowState ?? "normal";
    if (this.state !== before) this.onChange(this.state, before);
    clearTimeout(this.settling);
    const width = Math.max(bounds.width ?? 0, this.minimum.width);
    const height = Math.max(bounds.height ?? 0, this.minimum.height);
    if (this.state !== "normal" || (width === bounds.width && height === bounds.height)) return;
    this.settling = setTimeout(() => this.request({ width, height }), SETTLE_MS).unref();
  }

  private async request(bounds: Partial<Size> & { windowState?: FrameState }): Promise<void> {
    // The window may refuse or be closing; its next state tells.
    await this.browser.send("Browser.setWindowBounds", { windowId: this.windowId, bounds }).catch(() => {});
  }
}
