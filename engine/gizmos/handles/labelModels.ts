/*
 * Holds the result of a gizmo drag as numbers that can be shown in a label, typed over and read
 * back. A handle builds a GizmoHandleModel subclass for a pointer event; getLabelValue turns its
 * numbers into comma-separated text, and setFromLabelValue parses typed text into the same fields.
 * Results such as translationVector and getScaleValue are computed from those fields at each call,
 * so they follow a typed value. In the translate and rotate models getLabelValue also writes the
 * rounded value back, so reading the label can change the model.
 */
import { constants } from "../../core/constants";
import { type Matrix4, type Vector2Like, Vector3 } from "../../core/math";
import { toDeg, toRad } from "../../core/math/mathHelpers";
import { numberToString, parseMathString } from "../../core/values/numericInput";
import type { SnapResult } from "../../render/picking/snapper";
import type { Plugin } from "../../scene/plugin/plugin";
import type { GizmoPointerEvent } from "../gizmoPointerEvent";
import type { GizmoHandle } from "./gizmoHandle";

/** The button that a label shows beside a typed scale. */
export const LabelOperation = { NONE: 0, EQUALS: 1, MULTIPLY: 2 } as const;
export type LabelOperation = (typeof LabelOperation)[keyof typeof LabelOperation];

export interface LabelOptions {
  readonly forceTurnedOn: boolean;
  readonly readOnly: boolean;
  readonly focus: boolean;
  readonly operationButton: LabelOperation;
  /** One for each number. */
  readonly labelColors: readonly string[];
  onRemoved(): void;
  convertScaleToSize?(text?: string | null): number[];
  convertSizeToScale?(text?: string | null): number[];
}

/** A widget into which users type the value of a handle. The viewer has none. */
export interface GizmoLabelProvider {
  showLabel(
    position: Vector2Like,
    text: string,
    onCommit: (text: string) => void,
    options: LabelOptions,
  ): void;
  hideLabel(): void;
}

type SourceEvent = GizmoPointerEvent | null;

const { SET_SIZE } = constants.TRANSFORM_CONTROLS.INPUT_PREFIX;
const LABEL_DECIMALS = 2;

/** An empty piece counts as 0, and one that is no number is dropped. */
export function parseLabelValue(text: string): number[] {
  // The comma separates values and can't be a decimal sign: "1,5" gives [1, 5]. Empty text is one
  // empty piece, so it gives [0] and not an empty list. After a dropped piece the later numbers
  // move up a place.
  return text
    .split(",")
    .map((piece) => parseMathString(piece || "0"))
    .filter((value) => !Number.isNaN(value));
}

/**
 * Halves round towards positive infinity, as Math.round does: 0.125 becomes 0.13, but -0.125
 * becomes -0.12.
 */
export function roundModelValue(value: number, precision = LABEL_DECIMALS): number {
  return Math.round(value * 10 ** precision) / 10 ** precision;
}

function toLabel(values: readonly number[]): string {
  return values.map((value) => numberToString(value, LABEL_DECIMALS)).join(",");
}

/** What a handle emits: the result of a drag since its start, which can also be shown and typed as a label. */
export class GizmoHandleModel {
  forceLabel = false;
  /** The value is absolute instead of a change. */
  isFromZero = false;

  constructor(
    readonly handle: GizmoHandle,
    readonly event: SourceEvent,
  ) {}

  getLabelValue(): string {
    return "";
  }

  setFromLabelValue(_text: string): void {}

  getOperation(): LabelOperation {
    return LabelOperation.NONE;
  }

  /**
   * Strips the prefix that marks an absolute value before parsing, since the rest must be plain
   * numbers. The flag is sticky: once a prefix was typed, later text without one leaves isFromZero
   * true.
   */
  protected parseDistances(text: string): number[] {
    const isAbsolute = text.startsWith(SET_SIZE);
    this.isFromZero ||= isAbsolute;
    return parseLabelValue(isAbsolute ? text.slice(SET_SIZE.length) : text);
  }
}

export class GizmoHandleModelTranslate extends GizmoHandleModel {
  /** @param value the signed distance along the direction */
  constructor(
    handle: GizmoHandle,
    event: SourceEvent,
    public value: number,
    readonly direction: Vector3,
  ) {
    super(handle, event);
  }

  /**
   * Clones first, because multiplyScalar changes its vector and direction must survive repeated
   * reads.
   */
  get translationVector(): Vector3 {
    return this.direction.clone().multiplyScalar(this.value);
  }

  /**
   * Stores the rounded value as well, so that the translation applied afterwards equals the number
   * shown: 12.3456 becomes 12.35 in both.
   */
  override getLabelValue(): string {
    this.value = roundModelValue(this.value);
    return toLabel([this.value]);
  }

  /**
   * Uses the first number and ignores further ones. Text without a number keeps the present value.
   */
  override setFromLabelValue(text: string): void {
    this.value = this.parseDistances(text)[0] ?? this.value;
  }
}

export class GizmoHandleModelTranslatePlane extends GizmoHandleModel {
  value1InMm: number;
  value2InMm: number;
  readonly direction1: Vector3;
  readonly direction2: Vector3;

  constructor(
    handle: GizmoHandle,
    event: SourceEvent,
    values: readonly number[],
    directions: readonly Vector3[],
  ) {
    super(handle, event);
    [this.value1InMm, this.value2InMm] = values;
    [this.direction1, this.direction2] = directions;
  }

  get translationVector(): Vector3 {
    return this.direction1
      .clone()
      .multiplyScalar(this.value1InMm)
      .addScaledVector(this.direction2, this.value2InMm);
  }

  /**
   * Rounds for display and leaves both stored values at full precision, unlike the single-axis
   * model.
   */
  override getLabelValue(): string {
    return toLabel([roundModelValue(this.value1InMm), roundModelValue(this.value2InMm)]);
  }

  /**
   * One number counts for both directions, so "5" gives 5 and 5, while "5," gives 5 and 0 because
   * of its empty second piece. With no number or more than two, both values stay.
   */
  override setFromLabelValue(text: string): void {
    const values = this.parseDistances(text);
    if (values.length !== 1 && values.length !== 2) return;
    this.value1InMm = values[0];
    this.value2InMm = values[1] ?? values[0];
  }
}

/** Three lists of one length. */
export interface ScaleFactors {
  readonly values: readonly number[];
  readonly directions: readonly Vector3[];
  /** The object's axis that each factor scales. */
  readonly indices: readonly number[];
}

export class GizmoHandleModelScale extends GizmoHandleModel {
  values: readonly number[];
  readonly directions: readonly Vector3[];
  readonly indices: readonly number[];
  readonly startScale: readonly number[];
  /** The objects' size along each axis, for a label that offers sizes. */
  startSize: readonly number[] | null = null;

  constructor(
    handle: GizmoHandle,
    event: SourceEvent,
    { values, directions, indices }: ScaleFactors,
    readonly operation: LabelOperation = LabelOperation.MULTIPLY,
  ) {
    super(handle, event);
    // Both fields start as the same array. That works because typing replaces values with a new
    // array and doesn't write into it, so startScale keeps the factors from construction.
    this.values = this.startScale = values;
    this.directions = directions;
    this.indices = indices;
  }

  /** 1 along the axes that aren't scaled. */
  getScaleValue(): Vector3 {
    // Starts from 1 on all axes and overwrites those in indices: values [2, 3] with indices [1, 2]
    // give (1, 2, 3).
    const scale = new Vector3(1, 1, 1);
    for (const [i, value] of this.values.entries()) scale.setComponent(this.indices[i], value);
    return scale;
  }

  override getLabelValue(): string {
    return toLabel(this.values);
  }

  /**
   * Accepts one number for all factors, or at least one number per factor, with extra ones
   * ignored. For two factors, "2" gives [2, 2] and "2,3,4" gives [2, 3]. Too few numbers leave the
   * values unchanged.
   */
  override setFromLabelValue(text: string): void {
    const typed = parseLabelValue(text);
    if (typed.length === 1 || typed.length >= this.values.length) this.values = this.fitToFactors(typed, 1);
  }

  /**
   * The button converts between scale and size, which needs startSize. Until that is set from
   * outside, no button is offered.
   */
  override getOperation(): LabelOperation {
    return this.startSize ? this.operation : LabelOperation.NONE;
  }

  /**
   * An arrow function in a field stays bound to the model, so it can be passed on as the
   * LabelOptions callback of the same name. Without a start size it returns the starting factors.
   */
  readonly convertSizeToScale = (text?: string | null): number[] => {
    const startSizes = this.getStartSizes();
    if (!startSizes) return [...this.startScale];
    const sizes = text ? this.fitToFactors(parseLabelValue(text), 0) : startSizes;
    // A start size of 20 and a typed 50 give 2.5. A start size of 0 is replaced by 1 to avoid
    // dividing by zero, and a result of 0 becomes 1, so a size of 0 or a missing one leaves that
    // axis unscaled.
    return sizes.map((size, i) => size / (startSizes[i] || 1) || 1);
  };

  /**
   * The opposite conversion: a factor of 1.5 on a start size of 20 gives 30. Without text it uses
   * the starting factors, and a missing number counts as factor 1, which keeps the size.
   */
  readonly convertScaleToSize = (text?: string | null): number[] => {
    const startSizes = this.getStartSizes();
    if (!startSizes) return [...this.startScale];
    const factors = this.fitToFactors(text ? parseLabelValue(text) : this.startScale, 1);
    return factors.map((factor, i) => factor * startSizes[i]);
  };

  /**
   * Reorders sizes from object axes to factors, so both conversions can use one index: startSize
   * [10, 20, 30] with indices [2, 0] gives [30, 10].
   */
  private getStartSizes(): number[] | null {
    const { startSize } = this;
    return startSize && this.indices.map((axis) => startSize[axis]);
  }

  /** A single number counts for every factor. */
  private fitToFactors(numbers: readonly number[], padding: number): number[] {
    // The result has one entry per factor whatever was typed. For two factors, [4] gives [4, 4],
    // [4, 5, 6] gives [4, 5], and an empty list gives the padding twice.
    return this.values.map((_, i) => numbers[numbers.length === 1 ? 0 : i] ?? padding);
  }
}

export class GizmoHandleModelRotate extends GizmoHandleModel {
  /** @param value in radians, and not wrapped */
  constructor(
    handle: GizmoHandle,
    event: SourceEvent,
    public value: number,
    readonly axis: Vector3,
  ) {
    super(handle, event);
    this.forceLabel = event?.shiftKey ?? false;
  }

  /**
   * Rounds in degrees, the unit of the label, and converts back, so the stored radians match the
   * text shown.
   */
  override getLabelValue(): string {
    const degrees = roundModelValue(toDeg(this.value));
    this.value = toRad(degrees);
    return toLabel([degrees]);
  }

  override setFromLabelValue(text: string): void {
    const [degrees] = parseLabelValue(text);
    if (degrees !== undefined) this.value = toRad(degrees);
  }
}

/**
 * Compared with snappedTypeSoft, not with the snappedType that the model exposes.
 */
const PLANE_SNAPS = ["grid plane", "grid", "face"];

export class GizmoHandleModelSnappedPosition extends GizmoHandleModel {
  readonly snappedObject: Plugin | null;
  readonly snappedObjectMatrix: Matrix4 | null;
  readonly snappedElement: SnapResult["element"];
  readonly snappedType: string | null;
  readonly snappedToPlane: boolean;

  /** @param position in the world */
  constructor(
    handle: GizmoHandle,
    event: SourceEvent,
    readonly position: Vector3,
    snap: SnapResult | null,
  ) {
    super(handle, event);
    this.snappedObject = snap?.object ?? null;
    this.snappedObjectMatrix = snap?.object?.getMatrix() ?? null;
    this.snappedElement = snap?.element ?? null;
    this.snappedType = snap?.snappedType ?? null;
    this.snappedToPlane = PLANE_SNAPS.includes(snap?.snappedTypeSoft ?? "");
  }

  override getLabelValue(): string {
    return toLabel(this.position.toArray().map((value) => roundModelValue(value)));
  }

  /**
   * Needs three numbers and ignores any after them; with fewer the position stays. It writes into
   * the vector given to the constructor, so whoever else holds that vector sees the change.
   */
  override setFromLabelValue(text: string): void {
    const values = parseLabelValue(text);
    if (values.length >= 3) this.position.fromArray(values);
  }
}
