import { toDeg } from "../../core/math/mathHelpers";

/** One tracked finger, in CSS pixels. */
export class TouchPoint {
  /** Where the finger touched down, or where it was when a second one joined it. */
  startX: number;
  startY: number;
  readonly startTime = Date.now();
  /** 0 until it is reported as a tap; 2 for the second tap of a double tap. */
  tapCount = 0;

  constructor(
    readonly identifier: number,
    public x: number,
    public y: number,
  ) {
    this.startX = x;
    this.startY = y;
  }

  resetStart(): void {
    this.startX = this.x;
    this.startY = this.y;
  }

  move(x: number, y: number): void {
    this.x = x;
    this.y = y;
  }

  /** In milliseconds. */
  duration(): number {
    return Date.now() - this.startTime;
  }

  distance(): number {
    return Math.hypot(this.x - this.startX, this.y - this.startY);
  }

  /** The slope of the movement, from 0 for horizontal to 90 for vertical. */
  angle(): number {
    return toDeg(Math.atan2(Math.abs(this.y - this.startY), Math.abs(this.x - this.startX)));
  }
}
