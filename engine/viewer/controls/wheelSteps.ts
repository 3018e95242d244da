export type WheelInput = Pick<WheelEvent, "deltaY"> &
  Partial<Pick<WheelEvent, "deltaMode" | "ctrlKey" | "timeStamp">>;

/** Wheel events that follow one another faster than this are one gesture. */
const STREAM_GAP_MS = 50;
/** The pixels of scrolling, and of a trackpad pinch, that count as one notch. */
const SCROLL_PER_NOTCH = 50;
const PINCH_PER_NOTCH = 5;
const DOM_DELTA_PIXEL = 0;

/** Counts wheel events as notches. A mouse sends one event per notch, a trackpad dozens of small ones per gesture. */
export class WheelSteps {
  private lastTimeStamp = Number.NEGATIVE_INFINITY;

  /** From -1 to 1; positive zooms out. */
  read({ deltaY, deltaMode, ctrlKey, timeStamp = Number.NaN }: WheelInput): number {
    const isStream = deltaMode === DOM_DELTA_PIXEL && timeStamp - this.lastTimeStamp < STREAM_GAP_MS;
    this.lastTimeStamp = timeStamp;
    const share = isStream ? Math.abs(deltaY) / (ctrlKey ? PINCH_PER_NOTCH : SCROLL_PER_NOTCH) : 1;
    return Math.sign(deltaY) * Math.min(share, 1);
  }
}
