import type { ShellWindowEvents } from "../hostShell";
import type { DevtoolsSession } from "./protocol";

export type FrameState = "normal" | "minimized" | "maximized" | "fullscreen";

type StateEvent = keyof Pick<
  ShellWindowEvents,
  "enterFullScreen" | "leaveFullScreen" | "maximize" | "unmaximize"
>;

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** How long resizing must pause before the minimum size is enforced. */
const SETTLE_MS = 250;

/** The browser's native window. The protocol has no events for its state, so it is queried after each resize. */
export class WindowFrame {
  state: FrameState = "normal";
  private isMaximized = false;
  private settling: NodeJS.Timeout | undefined;

  constructor(
    private readonly browser: DevtoolsSession,
    private readonly windowId: number,
    private readonly minimum: Size,
    private readonly emit: (event: StateEvent) => void,
  ) {}

  /** Requests a state; `refresh` shows whether the system granted it. */
  async set(windowState: FrameState): Promise<void> {
    // A minimized window must be restored before it can enter another state.
    if (windowState !== "normal" && this.state === "minimized") await this.request({ windowState: "normal" });
    await this.request({ windowState });
    await this.refresh();
  }

  async refresh(): Promise<void> {
    const { bounds } = await this.browser.send("Browser.getWindowBounds", { windowId: this.windowId });
    this.enter(bounds.windowState ?? "normal");
    clearTimeout(this.settling);
    const width = Math.max(bounds.width ?? 0, this.minimum.width);
    const height = Math.max(bounds.height ?? 0, this.minimum.height);
    if (this.state !== "normal" || (width === bounds.width && height === bounds.height)) return;
    this.settling = setTimeout(() => this.request({ width, height }), SETTLE_MS).unref();
  }

  private enter(state: FrameState): void {
    const before = this.state;
    if (state === before) return;
    this.state = state;
    if (state === "fullscreen") this.emit("enterFullScreen");
    if (before === "fullscreen") this.emit("leaveFullScreen");
    // A maximized window stays maximized while it is full screen or minimized.
    const isMaximized = state === "maximized" || (this.isMaximized && state !== "normal");
    if (isMaximized === this.isMaximized) return;
    this.isMaximized = isMaximized;
    this.emit(isMaximized ? "maximize" : "unmaximize");
  }

  private async request(bounds: Partial<Size> & { windowState?: FrameState }): Promise<void> {
    // The window may refuse or be closing; `refresh` reads the actual state.
    await this.browser.send("Browser.setWindowBounds", { windowId: this.windowId, bounds }).catch(() => {});
  }
}
