import type { RendererSettings } from "../../library/settings/rendererSettings";
import { RendererPixelScale } from "../../library/settings/twoRendererSettings";

const FRAME_TIME_WINDOW = 6;
const FAST_MS = 1000 / 55;
const SLOW_MS = 1000 / 20;
const VERY_SLOW_MS = 1000 / 10;
const MIN_SCALE = 0.5;
const SCALE_STEP = 0.25;

/** Trades the resolution of moving frames, and in the end FXAA, for frame rate. */
export class AdaptiveResolution {
  canvasScale = 1;
  /** In milliseconds, oldest first. */
  readonly frameTimes: number[] = [];
  private fxaaDisabledForPerformance = false;

  constructor(private readonly settings: RendererSettings) {}

  addFrameTime(milliseconds: number): void {
    if (this.frameTimes.length === FRAME_TIME_WINDOW) this.frameTimes.shift();
    this.frameTimes.push(milliseconds);
  }

  /** Returns whether the frame times have changed the scale. */
  checkPerformance(): boolean {
    const { frameTimes, canvasScale } = this;
    const { renderSettings } = this.settings.twoRendererSettings;
    if (renderSettings.pixelScale === RendererPixelScale.NATIVE) {
      this.canvasScale = 1;
      return false;
    }
    if (frameTimes.length < FRAME_TIME_WINDOW) return false;

    const fastest = Math.min(...frameTimes);
    if (Math.max(...frameTimes) < FAST_MS) {
      this.canvasScale = Math.min(canvasScale + SCALE_STEP, 1);
      if (this.fxaaDisabledForPerformance) renderSettings.FXAA = true;
      this.fxaaDisabledForPerformance = false;
    } else if (fastest > VERY_SLOW_MS) {
      this.canvasScale = MIN_SCALE;
      if (canvasScale === MIN_SCALE && renderSettings.FXAA && !this.fxaaDisabledForPerformance) {
        renderSettings.FXAA = false;
        this.fxaaDisabledForPerformance = true;
      }
    } else if (fastest > SLOW_MS) {
      this.canvasScale = Math.max(canvasScale - SCALE_STEP, MIN_SCALE);
    }
    if (this.canvasScale === canvasScale) return false;
    frameTimes.length = 0; // the next decision rests on frames of the new scale
    return true;
  }
}
