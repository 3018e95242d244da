/*
 * Narrows the general vector to two components and links it with `Vector2`. Numbers enter through
 * the cache methods, which replace formulas, while `set` passes each value on as a component's
 * input.
 */
import { Vector2 } from "../core/math";
import type { ExpressionValue } from "./expressionValue";
import { ExpressionVector, type ExpressionVectorOptions } from "./expressionVector";

const DEFAULTS: ExpressionVectorOptions = { inputs: ["0", "0"], fallbackValue: 0 };

/** A 2D size or position. */
export class ExpressionVector2 extends ExpressionVector {
  constructor(options = DEFAULTS, inputs = options.inputs) {
    super(options, inputs);
  }

  cache(x: number, y: number): this {
    return this.cacheComp(0, x).cacheComp(1, y);
  }

  cacheVec2({ x, y }: Readonly<Vector2>): this {
    return this.cache(x, y);
  }

  set(x: ExpressionValue, y: ExpressionValue): this {
    return this.setComponent(0, x).setComponent(1, y);
  }

  toVector2(): Vector2 {
    return new Vector2(this.x.value, this.y.value);
  }

  equalsVec2({ x, y }: Readonly<Vector2>): boolean {
    return this.x.value === x && this.y.value === y;
  }

  /** Does nothing when the source is equal. */
  copy(source: Readonly<Vector2> | ExpressionVector2): this {
    // Only the current values are compared, so a formula that already gives the wanted number
    // survives; otherwise both components become plain numbers.
    if (source instanceof Vector2) return this.equalsVec2(source) ? this : this.cacheVec2(source);
    return this.copyComponents(source as ExpressionVector2);
  }

  clone(): ExpressionVector2 {
    // `fillClone` adds the interpreter and a copy of the context, so later context changes on one
    // vector don't reach the other.
    return this.fillClone(new ExpressionVector2(this.options, this.getInputs()));
  }
}
