import { Color, Euler, type EulerOrder, Quaternion, Vector3 } from "../core/math";
import type { ExpressionValue } from "./expressionValue";
import { ExpressionVector, type ExpressionVectorOptions } from "./expressionVector";
import type { TypedExpression } from "./typedExpression";

const DEFAULTS: ExpressionVectorOptions = { inputs: ["0", "0", "0"], fallbackValue: 0 };

/** A position, a scale, the angles of a rotation or a colour. */
export class ExpressionVector3 extends ExpressionVector {
  /** Set by the owner during a change, to recognise that change in its own listener. */
  modifier: string | null = null;

  constructor(options = DEFAULTS, inputs = options.inputs) {
    super(options, inputs);
  }

  get z(): TypedExpression<number> {
    return this.containers[2];
  }

  cache(x: number, y: number, z: number): this {
    return this.cacheComp(0, x).cacheComp(1, y).cacheComp(2, z);
  }

  cacheVec3({ x, y, z }: Readonly<Vector3>): this {
    return this.cache(x, y, z);
  }

  cacheColor({ r, g, b }: Readonly<Color>): this {
    return this.cache(r, g, b);
  }

  /** Takes the angles as they are, whatever their order. */
  cacheEuler({ x, y, z }: Readonly<Euler>): this {
    return this.cache(x, y, z);
  }

  cacheQuaternion(quaternion: Readonly<Quaternion>): this {
    return this.cacheEuler(new Euler().setFromQuaternion(quaternion));
  }

  set(x: ExpressionValue, y: ExpressionValue, z: ExpressionValue): this {
    return this.setComponent(0, x).setComponent(1, y).setComponent(2, z);
  }

  toVector3(): Vector3 {
    return new Vector3(this.x.value, this.y.value, this.z.value);
  }

  toEuler(order: EulerOrder = "XYZ"): Euler {
    return new Euler(this.x.value, this.y.value, this.z.value, order);
  }

  toQuaternion(): Quaternion {
    return new Quaternion().setFromEuler(this.toEuler());
  }

  equalsVec3({ x, y, z }: Readonly<Vector3>): boolean {
    return this.x.value === x && this.y.value === y && this.z.value === z;
  }

  equalsEuler({ x, y, z }: Readonly<Euler>): boolean {
    return this.x.value === x && this.y.value === y && this.z.value === z;
  }

  /** Does nothing when the source is equal. */
  copy(source: Readonly<Vector3> | Readonly<Euler> | ExpressionVector3): this {
    if ("isVector3" in source) return this.equalsVec3(source) ? this : this.cacheVec3(source);
    if ("isEuler" in source) return this.equalsEuler(source) ? this : this.cacheEuler(source);
    return this.copyComponents(source);
  }

  clone(): ExpressionVector3 {
    return this.fillClone(new ExpressionVector3(this.options, this.getInputs()));
  }
}

/** A vector that caches a 3D vector, angles or a colour; of anything else it is 0, 0, 0. */
export function toExpVec3(value: unknown): ExpressionVector3 {
  const vector = new ExpressionVector3();
  if (value instanceof Vector3) vector.cacheVec3(value);
  else if (value instanceof Euler) vector.cacheEuler(value);
  else if (value instanceof Color) vector.cacheColor(value);
  return vector;
}
