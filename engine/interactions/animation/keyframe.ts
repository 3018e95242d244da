/*
 * Defines a key of an animated property: a time, a value or formula, an interpolation type and two
 * tangents. Setters compare first and emit a typed change only when something differs; the channel
 * that owns the key listens, and re-sorts or computes tangents according to that type. Getters
 * copy vectors and quaternions, so a key can't be altered through a value read from it. The signal
 * and the id are created only on demand, which keeps unused keys small.
 */
import { Quaternion, Vector3 } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { Signal } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";
import { Expression } from "../../expressions/expression";

export type KeyframeValue = number | Vector3 | Quaternion;
/** A string is a formula, evaluated whenever the value is read. */
export type KeyframeInput = KeyframeValue | string;

/** What a keyframe holds, as it is read. Tangents are slopes per second. */
export interface KeyframeValues {
  /** In seconds. */
  readonly time: number;
  readonly value: KeyframeValue;
  /** Of the segment that begins at this key. */
  readonly interpolationType: InterpolationType;
  /**
   * Shapes the segment that ends at this key, while `tangentOut` shapes the one that begins here.
   */
  readonly tangentIn?: KeyframeValue;
  readonly tangentOut?: KeyframeValue;
}

export interface KeyframeFields {
  readonly time?: number;
  readonly value?: KeyframeInput;
  readonly interpolationType?: InterpolationType;
  readonly tangentIn?: KeyframeValue;
  readonly tangentOut?: KeyframeValue;
  readonly uuid?: string;
}

/**
 * The type tells a channel how to react. `TIME` and `DEFAULT` make it sort its keys and compute
 * tangents, `VALUE` only the latter. `TANGENT_VALUE` is just passed on, so tangents written by
 * that computation don't start it again. `ADD` and `REMOVE` are emitted by the channel, not by a
 * key.
 */
export const KeyframeChangeType = {
  DEFAULT: 0,
  ADD: 1,
  REMOVE: 2,
  TIME: 3,
  VALUE: 4,
  TANGENT_VALUE: 5,
  INTERPOLATION_TYPE: 6,
} as const;
export type KeyframeChangeType = (typeof KeyframeChangeType)[keyof typeof KeyframeChangeType];

export interface KeyframeChange {
  readonly self: Keyframe;
  readonly type: KeyframeChangeType;
}

/**
 * Formulas are compared as text, so the string "2" and the number 2 differ. Values of different
 * kinds are unequal.
 */
export function keyframeValueEquals(a: unknown, b: unknown): boolean {
  if (a instanceof Vector3 && b instanceof Vector3) return a.equals(b);
  if (a instanceof Quaternion && b instanceof Quaternion) return a.equals(b);
  return a === b;
}

/** One key of an animated property. Getters return copies of vectors; setters keep the object they are given. */
export class Keyframe implements KeyframeValues {
  private pTime: number;
  /**
   * Undefined for a key made without a value; reading `value` then throws.
   */
  private pValue: KeyframeInput | undefined;
  private pInterpolationType: InterpolationType;
  private pTangentIn: KeyframeValue | undefined;
  private pTangentOut: KeyframeValue | undefined;
  // Made on first use: captured motion has millions of keys.
  private pUuid: string | undefined;
  private signal: Signal<KeyframeChange> | null = null;

  constructor({ time, value, interpolationType, tangentIn, tangentOut, uuid }: KeyframeFields = {}) {
    this.pTime = time ?? 0;
    this.pValue = value;
    this.pInterpolationType = interpolationType ?? InterpolationType.HERMITE_NORMALIZED;
    this.pTangentIn = tangentIn;
    this.pTangentOut = tangentOut;
    this.pUuid = uuid;
  }

  get sigChange(): Signal<KeyframeChange> {
    this.signal ??= new Signal();
    return this.signal;
  }

  /** Identifies the key while it is edited; not stored. */
  get uuid(): string {
    this.pUuid ??= getUuidV4String();
    return this.pUuid;
  }

  getDatabaseId(): string {
    return this.uuid;
  }

  get time(): number {
    return this.pTime;
  }

  set time(time: number) {
    // An emitted change makes the channel sort its keys at once, so indices found before a time is
    // set may no longer be right afterwards.
    if (time === this.pTime) return;
    this.pTime = time;
    this.emit(KeyframeChangeType.TIME);
  }

  get value(): KeyframeValue {
    const value = this.pValue;
    if (typeof value === "number") return value;
    if (typeof value === "string") return evaluate(value);
    // Without the copy, a caller could alter the vector with no change emitted, and the channel's
    // tangents would no longer fit the value.
    if (value instanceof Vector3 || value instanceof Quaternion) return value.clone();
    throw new Error("Invalid value of keyframe");
  }

  set value(value: KeyframeInput) {
    // The setter keeps the given object, so altering that object and assigning it again compares
    // it with itself and emits nothing. Assign a new one instead.
    if (keyframeValueEquals(value, this.pValue)) return;
    this.pValue = value;
    this.emit(KeyframeChangeType.VALUE);
  }

  get interpolationType(): InterpolationType {
    return this.pInterpolationType;
  }

  set interpolationType(type: InterpolationType) {
    if (type === this.pInterpolationType) return;
    this.pInterpolationType = type;
    this.emit(KeyframeChangeType.INTERPOLATION_TYPE);
  }

  get tangentIn(): KeyframeValue | undefined {
    return copyTangent(this.pTangentIn);
  }

  set tangentIn(tangent: KeyframeValue | undefined) {
    if (keyframeValueEquals(tangent, this.pTangentIn)) return;
    this.pTangentIn = tangent;
    this.emit(KeyframeChangeType.TANGENT_VALUE);
  }

  get tangentOut(): KeyframeValue | undefined {
    return copyTangent(this.pTangentOut);
  }

  set tangentOut(tangent: KeyframeValue | undefined) {
    if (keyframeValueEquals(tangent, this.pTangentOut)) return;
    this.pTangentOut = tangent;
    this.emit(KeyframeChangeType.TANGENT_VALUE);
  }

  /** What `set` needs to restore this key; a formula stays a formula. */
  getFields(): KeyframeFields {
    const { time, interpolationType, tangentIn, tangentOut } = this;
    // The id is left out, so a key built from these fields gets its own.
    return { time, value: this.pValue, interpolationType, tangentIn, tangentOut };
  }

  /** Writes the time and those of the other fields that are given. */
  set({ time = 0, value, interpolationType, tangentIn, tangentOut }: KeyframeFields): void {
    // Without a time the key moves to 0. Time and value go before the tangents because a listening
    // channel computes new tangents for a smooth key when either changes, which would overwrite
    // those given here.
    this.time = time;
    if (value !== undefined) this.value = value;
    if (tangentIn !== undefined) this.tangentIn = tangentIn;
    if (tangentOut !== undefined) this.tangentOut = tangentOut;
    if (interpolationType !== undefined) this.interpolationType = interpolationType;
  }

  /** A formula becomes its current result, as in `copy`. */
  clone(): Keyframe {
    return new Keyframe({ ...this.getFields(), value: this.value });
  }

  copy(other: Keyframe): void {
    // A key without a value has to skip `equals`, which reads `value` and would throw. The fields
    // are then written directly, so that listeners get one `DEFAULT` change instead of up to five.
    // The id and the listeners stay.
    if (this.pValue !== undefined && this.equals(other)) return;
    this.pTime = other.time;
    this.pInterpolationType = other.interpolationType;
    this.pValue = other.value;
    this.pTangentIn = other.tangentIn;
    this.pTangentOut = other.tangentOut;
    this.emit(KeyframeChangeType.DEFAULT);
  }

  /**
   * Formulas count by their result: one that evaluates to 2 equals a key that holds 2. Ids are not
   * compared.
   */
  equals(other: Keyframe): boolean {
    return (
      this.pTime === other.pTime &&
      this.pInterpolationType === other.pInterpolationType &&
      keyframeValueEquals(this.value, other.value) &&
      keyframeValueEquals(this.pTangentIn, other.pTangentIn) &&
      keyframeValueEquals(this.pTangentOut, other.pTangentOut)
    );
  }

  getZeroTangent(): KeyframeValue | null {
    const value = this.pValue;
    // A formula is taken to yield a number and isn't evaluated.
    if (typeof value === "number" || typeof value === "string") return 0;
    if (value instanceof Vector3) return new Vector3();
    return value instanceof Quaternion ? new Quaternion() : null;
  }

  private emit(type: KeyframeChangeType): void {
    this.signal?.emit({ self: this, type });
  }
}

function copyTangent(tangent: KeyframeValue | undefined): KeyframeValue | undefined {
  return typeof tangent === "object" ? tangent.clone() : tangent;
}

function evaluate(input: string): KeyframeValue {
  // Built and disposed for every read, so code that needs a formula's value repeatedly should hold
  // it in a variable.
  const expression = new Expression({ input });
  const value = expression.interpret();
  expression.dispose();
  return value as KeyframeValue;
}
