/*
 * Derives the shift, zoom and turn of a two-finger gesture by comparing the fingers' start points
 * with their current positions. It holds the points themselves, so its results follow their later
 * moves.
 */
import { Vector2 } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import type { TouchPoint } from "./touchPoint";

/** The fingers of a two-finger gesture, measured from the moment at which it began. */
export class TouchPair {
  constructor(
    readonly touch0: TouchPoint,
    readonly touch1: TouchPoint,
  ) {
    // This changes the shared points, so their own `distance()` and `angle()` start over as well.
    touch0.resetStart();
    touch1.resetStart();
  }

  centerStart(): [x: number, y: number] {
    return [(this.touch0.startX + this.touch1.startX) / 2, (this.touch0.startY + this.touch1.startY) / 2];
  }

  center(): [x: number, y: number] {
    return [(this.touch0.x + this.touch1.x) / 2, (this.touch0.y + this.touch1.y) / 2];
  }

  centerDistance(): number {
    return new Vector2(...this.center()).distanceTo(new Vector2(...this.centerStart()));
  }

  scale(): number {
    const [start, current] = this.getSpans();
    // Fingers that start on the same spot allow no ratio, so the scale stays 1.
    return start.length() === 0 ? 1 : current.length() / start.length();
  }

  /** In degrees; positive is clockwise on the screen. */
  angleDelta(): number {
    const [start, current] = this.getSpans();
    // If either span has no length, it has no direction to measure.
    return start.length() * current.length() === 0
      ? 0
      : toDeg(Math.atan2(start.cross(current), start.dot(current)));
  }

  private getSpans(): [start: Vector2, current: Vector2] {
    const { touch0: a, touch1: b } = this;
    return [new Vector2(b.startX - a.startX, b.startY - a.startY), new Vector2(b.x - a.x, b.y - a.y)];
  }
}
