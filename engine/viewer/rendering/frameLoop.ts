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

/** Spends the render budget, one frame per display frame, and stops asking for display frames when there is no work. */
export class FrameLoop {
  /** Carries the milliseconds since the previous display frame, or 0 after a rest. */
  readonly sigFrame = new Signal<number>();
  /** The requested frames still to draw; below zero, the static frames already drawn. */
  rendersRequested = DEFAULT_RENDER_REQUESTS;
  /** Keeps `sigFrame` coming while nothing is drawn. Call `wake` when its result may have changed. */
  needsFrames: () => boolean = () => false;

  private pIsRunning = false;
  private isSuspended = false;
  private frameRequest: number | null = null;
  private previousTime: number | null = null;
  private wasRequestedFrame = false;
  private isWoken = false;
  /** The coming display frame has been drawn already. */
  private isAhead = false;

  constructor(private readonly steps: FrameSteps) {}

  /** Nothing is scheduled, and nothing will be until the next request. */
  get isAtRest(): boolean {
    return this.frameRequest === null;
  }

  /** Between `start` and `stop`, also while it is suspended or at rest. */
  get isRunning(): boolean {
    return this.pIsRunning;
  }

  /** The first frame runs at once, in place of the coming display frame's, which would replace it unseen. */
  start(): void {
    if (this.pIsRunning) return;
    this.pIsRunning = true;
    if (this.isSuspended) return;
    this.runFrame(performance.now());
    this.isAhead = !this.isAtRest;
  }

  stop(): void {
    this.pIsRunning = false;
    this.rest();
  }

  /** The budget stays as it is meanwhile. */
  suspend(isSuspended: boolean): void {
    this.isSuspended = isSuspended;
    if (isSuspended) this.rest();
    else this.wake();
  }

  requestRender(count: number): void {
    this.rendersRequested = Math.max(this.rendersRequested, count);
    this.isAhead = false;
    this.wake();
  }

  /** Makes sure of one more display frame. */
  wake(): void {
    this.isWoken = true;
    if (this.pIsRunning && !this.isSuspended) this.frameRequest ??= requestAnimationFrame(this.runFrame);
  }

  private rest(): void {
    if (this.frameRequest !== null) cancelAnimationFrame(this.frameRequest);
    this.frameRequest = this.previousTime = null;
    this.wasRequestedFrame = this.isAhead = false;
  }

  private readonly runFrame = (time: number): void => {
    // Requested first, so that a frame that throws is tried again.
    this.frameRequest = requestAnimationFrame(this.runFrame);
    if (this.isAhead) {
      this.isAhead = false;
      return;
    }
    this.isWoken = false;
    const elapsed = Math.max(time - (this.previousTime ?? time), 0);
    this.previousTime = time;
    this.sigFrame.emit(elapsed);
    if (this.isAtRest) return; // stopped by a listener
    this.steps.beginFrame();

    const isContinuous = this.wasRequestedFrame;
    this.wasRequestedFrame = this.rendersRequested > 0;
    if (this.rendersRequested > -STATIC_FRAME_COUNT) {
      if (this.wasRequestedFrame) this.steps.drawRequestedFrame(isContinuous);
      else this.steps.drawStaticFrame();
      this.rendersRequested--;
    }
    if (this.rendersRequested <= -STATIC_FRAME_COUNT && !this.isWoken && !this.needsFrames()) this.rest();
  };
}
