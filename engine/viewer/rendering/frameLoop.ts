import { Signal } from "../../core/signal";

export const DEFAULT_RENDER_REQUESTS = 4;
/** The frames that refine the image once nothing moves. */
export const STATIC_FRAME_COUNT = 20;

export interface FrameSteps {
  /** Runs in every display frame, before anything is drawn. */
  beginFrame(): void;
  /** `isContinuous` when the previous display frame was a requested one too. */
  drawRequestedFrame(isContinuous: boolean): void;
  drawStaticFrame(): void;
}

/**
 * Between `start` and `stop`, a display frame has been requested in all states but "resting":
 *
 * - "due": it will draw.
 * - "ahead": it has been drawn already.
 * - "drawing": the one before it is being drawn, and it may turn out not to be needed.
 */
type State = "stopped" | "resting" | "due" | "ahead" | "drawing";

/** Spends the render budget, one frame per display frame, and stops asking for display frames when there is no work. */
export class FrameLoop {
  /** Carries the milliseconds since the previous display frame, or 0 after a rest. */
  readonly sigFrame = new Signal<number>();
  /** The requested frames still to draw; below zero, the static frames already drawn. */
  rendersRequested = DEFAULT_RENDER_REQUESTS;
  /** Keeps `sigFrame` coming while nothing is drawn. Call `wake` when its result may have changed. */
  needsFrames: () => boolean = () => false;

  private state: State = "stopped";
  private isSuspended = false;
  private frameRequest = 0;
  private framesSinceStart = 0;
  /** Of the display frame before; null after a rest. */
  private previousTime: number | null = null;
  private wasRequestedFrame = false;

  constructor(private readonly steps: FrameSteps) {}

  /** Nothing is scheduled, and nothing will be until the next request. */
  get isAtRest(): boolean {
    return this.state === "stopped" || this.state === "resting";
  }

  /** Between `start` and `stop`, also while it is suspended or at rest. */
  get isRunning(): boolean {
    return this.state !== "stopped";
  }

  /**
   * The first picture since the latest start may not be on the screen yet: the GPU draws it some frames after the page
   * has. While nothing moves or nobody looks, there is none to wait for.
   */
  get isStarting(): boolean {
    return !this.isRunning || (!this.isAtRest && this.framesSinceStart < DEFAULT_RENDER_REQUESTS);
  }

  /** The first frame runs at once, in place of the coming display frame's, which would replace it unseen. */
  start(): void {
    if (this.isRunning) return;
    this.state = "resting";
    this.framesSinceStart = 0;
    if (this.isSuspended) return;
    this.runFrame(performance.now());
    if (!this.isAtRest) this.state = "ahead";
  }

  stop(): void {
    this.rest();
    this.state = "stopped";
  }

  /** The budget stays as it is meanwhile. */
  suspend(isSuspended: boolean): void {
    this.isSuspended = isSuspended;
    if (isSuspended) this.rest();
    else this.wake();
  }

  requestRender(count: number): void {
    this.rendersRequested = Math.max(this.rendersRequested, count);
    if (this.state === "ahead") this.state = "due";
    this.wake();
  }

  /** Makes sure of one more display frame. */
  wake(): void {
    if (this.state === "drawing") this.state = "due";
    if (this.state !== "resting" || this.isSuspended) return;
    this.state = "due";
    this.frameRequest = requestAnimationFrame(this.runFrame);
  }

  private rest(): void {
    if (this.isAtRest) return;
    cancelAnimationFrame(this.frameRequest);
    this.state = "resting";
    this.previousTime = null;
  }

  private readonly runFrame = (time: number): void => {
    // Requested first, so that a frame that throws is tried again.
    this.frameRequest = requestAnimationFrame(this.runFrame);
    if (this.state === "ahead") {
      this.state = "due";
      return;
    }
    this.state = "drawing";
    this.framesSinceStart++;
    const isContinuous = this.wasRequestedFrame && this.previousTime !== null;
    const elapsed = Math.max(time - (this.previousTime ?? time), 0);
    this.previousTime = time;
    this.sigFrame.emit(elapsed);
    if (this.isAtRest) return; // stopped by a listener
    this.steps.beginFrame();

    this.wasRequestedFrame = this.rendersRequested > 0;
    if (this.rendersRequested > -STATIC_FRAME_COUNT) {
      if (this.wasRequestedFrame) this.steps.drawRequestedFrame(isContinuous);
      else this.steps.drawStaticFrame();
      this.rendersRequested--;
    }
    const isFinished = this.rendersRequested <= -STATIC_FRAME_COUNT && !this.needsFrames();
    if (this.state !== "drawing") return; // woken or stopped meanwhile
    if (isFinished) this.rest();
    else this.state = "due";
  };
}
