import type { Vector2Like } from "../../core/math";
import { DOLLY_PINCH_FACTOR, PINCH_PAN_DAMPING } from "./cameraConstants";

/** The changing distance of two fingers, in normalised canvas coordinates. */
export class Pinch {
  private distance: number;
  private change = 0;

  constructor(
    readonly startCenter: Vector2Like,
    first: Vector2Like,
    second: Vector2Like,
  ) {
    this.distance = measure(first, second);
  }

  /** Returns the amount to dolly by. */
  move(first: Vector2Like, second: Vector2Like): number {
    const distance = measure(first, second);
    this.change = this.distance - distance;
    this.distance = distance;
    return this.change * DOLLY_PINCH_FACTOR;
  }

  /** How much of the fingers' common motion counts: less, the faster they part or close. */
  getPanShare(): number {
    return Math.max(1 - Math.abs(this.change * PINCH_PAN_DAMPING), 0);
  }
}

function measure(first: Vector2Like, second: Vector2Like): number {
  return Math.hypot(first.x - second.x, first.y - second.y);
}
