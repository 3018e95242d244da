/*
 * Keeps a pose as formulas, together with what it is relative to and switches for the parts that
 * count. The setters of name, target, vectors and switches compare first, then write, then emit,
 * so listeners hear of real changes only and find the new value in place. Reading the pose
 * interprets the formulas and composes them into an offset matrix, and the last such matrix stays
 * stored for reading without another evaluation. The switches play no part in that matrix; code
 * that moves objects reads them separately.
 */
import { Matrix4, type Quaternion, type Vector3 } from "../../core/math";
import { avoidZeroScale } from "../../core/math/mathHelpers";
import { LibraryObject } from "../../core/model/libraryObject";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { Expression } from "../../expressions/expression";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { Plugin } from "../../scene/plugin/plugin";
import { EULER, hasValue, POSITION, SCALE, type VectorSource } from "../../scene/plugin/transformVectors";

/** What a pose is relative to: the object's base pose, the world, the trigger object, the pointer, or an object. */
export type TransformationTarget = "Object" | "World" | "Trigger" | "Pointer" | Plugin;

/** `ADD` and `REMOVE` are reported by change tracking, not by the state. */
export const TransformationStateChangeType = {
  DEFAULT: 0,
  ADD: 1,
  REMOVE: 2,
  NAME: 3,
  TARGET: 4,
  TRANSFORM: 5,
} as const;
export type TransformationStateChangeType =
  (typeof TransformationStateChangeType)[keyof typeof TransformationStateChangeType];

export interface TransformationStateChange {
  readonly self: TransformationState;
  readonly type: TransformationStateChangeType;
}

const { DEFAULT, NAME, TARGET, TRANSFORM } = TransformationStateChangeType;

/** A named pose that interactions move objects to. */
export class TransformationState extends LibraryObject<TransformationStateChange> {
  readonly derivationKeys: readonly string[] = [];

  private pTarget: TransformationTarget = "Object";
  private readonly pPosition = new ExpressionVector3(POSITION.options);
  /** Typed in degrees, read in radians. */
  private readonly pOrientation = new ExpressionVector3(EULER.options);
  private readonly pScale = new ExpressionVector3(SCALE.options);
  /**
   * Switching a part off leaves its formulas alone, so they are still there when it is switched on
   * again.
   */
  private affects = { position: true, rotation: true, scale: true };
  private readonly offsetMatrix = new Matrix4();

  constructor(
    private pName = "Transform",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
  }

  getName(): string {
    return this.pName;
  }

  setName(name: string): void {
    if (name === this.pName) return;
    this.pName = name;
    this.emit(NAME);
  }

  getTarget(): TransformationTarget {
    return this.pTarget;
  }

  setTarget(target: TransformationTarget): void {
    if (target === this.pTarget) return;
    this.pTarget = target;
    this.emit(TARGET);
  }

  replaceTarget(target: TransformationTarget, undoredo?: Recorder): void {
    // Captured before the edit, so that undo returns to this target whatever has been set since.
    // Both directions go through `setTarget` and so emit `TARGET`; an unchanged target records no
    // step.
    const former = this.pTarget;
    if (target !== former)
      runEdit(
        undoredo,
        () => this.setTarget(target),
        () => this.setTarget(former),
      );
  }

  getPosition(): ExpressionVector3 {
    // A copy, so editing it doesn't alter the state. To take effect it has to go back through
    // `setPosition`, which compares and emits. Orientation and scale work the same way.
    return this.pPosition.clone();
  }

  setPosition(position: VectorSource): void {
    this.setVector(this.pPosition, position);
  }

  getOrientation(): ExpressionVector3 {
    return this.pOrientation.clone();
  }

  setOrientation(orientation: VectorSource): void {
    this.setVector(this.pOrientation, orientation);
  }

  getScale(): ExpressionVector3 {
    return this.pScale.clone();
  }

  setScale(scale: VectorSource): void {
    this.setVector(this.pScale, scale);
  }

  getAffectPosition(): boolean {
    return this.affects.position;
  }

  setAffectPosition(affect: boolean): void {
    this.setAffect("position", affect);
  }

  getAffectRotation(): boolean {
    return this.affects.rotation;
  }

  setAffectRotation(affect: boolean): void {
    this.setAffect("rotation", affect);
  }

  getAffectScale(): boolean {
    return this.affects.scale;
  }

  setAffectScale(affect: boolean): void {
    this.setAffect("scale", affect);
  }

  /** The live components: position, orientation, scale. */
  getExpressions(): Expression[] {
    // Unlike the copies from `getPosition` and its siblings, these belong to the state. Editing
    // one bypasses `setVector`, so this class emits no `TRANSFORM` for it.
    return this.vectors.flatMap((vector) => vector.getAllComponents());
  }

  setContext(context: ExpressionContext): this {
    for (const vector of this.vectors) vector.setContext(context);
    return this;
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  equals(other: TransformationState): boolean {
    const { position, rotation, scale } = other.affects;
    // Targets that are objects match by identity. The ids aren't compared, so two separate states
    // with the same content are equal.
    return (
      this.pName === other.pName &&
      this.pTarget === other.pTarget &&
      this.vectors.every((vector, i) => vector.equals(other.vectors[i])) &&
      this.affects.position === position &&
      this.affects.rotation === rotation &&
      this.affects.scale === scale
    );
  }

  copy(other: TransformationState): void {
    // Copying equal content stays silent; otherwise one `DEFAULT` at the end covers all parts,
    // instead of a signal for each.
    if (this.equals(other)) return;
    this.pName = other.pName;
    this.pTarget = other.pTarget;
    for (const [i, vector] of this.vectors.entries()) vector.copy(other.vectors[i]);
    // Needs a new object, because `setAffect` writes into `affects` in place: with a shared one,
    // switching a part in one state would switch it in the other.
    this.affects = { ...other.affects };
    this.emit(DEFAULT);
  }

  clone(): TransformationState {
    // Built without the ids of this state, since a clone is an entry of its own.
    const clone = new TransformationState();
    clone.copy(this);
    return clone;
  }

  /** Evaluates the formulas now. */
  eval(): { position: Vector3; orientation: Quaternion; scale: Vector3 } {
    for (const vector of this.vectors) vector.interpret();
    // The scale passes through `avoidZeroScale` because a matrix with a zero axis can't be
    // inverted, nor its rotation recovered. A typed 0 comes out as 0.001.
    return {
      position: this.pPosition.toVector3(),
      orientation: this.pOrientation.toQuaternion(),
      scale: avoidZeroScale(this.pScale.toVector3()),
    };
  }

  getOffsetMatrix(): Matrix4 {
    const { position, orientation, scale } = this.eval();
    // The stored matrix is overwritten by the next call, so callers get a clone that they can keep
    // or multiply.
    return this.offsetMatrix.compose(position, orientation, scale).clone();
  }

  /** The result of the last `getOffsetMatrix`. */
  getCachedOffsetMatrix(): Matrix4 {
    return this.offsetMatrix.clone();
  }

  private get vectors(): readonly ExpressionVector3[] {
    // The order matters: `equals` and `copy` pair the vectors of two states by index, and
    // `getExpressions` lists the components in this order.
    return [this.pPosition, this.pOrientation, this.pScale];
  }

  private setVector(own: ExpressionVector3, value: VectorSource): void {
    if (hasValue(own, value)) return;
    own.copy(value);
    this.emit(TRANSFORM);
  }

  private setAffect(part: keyof TransformationState["affects"], affect: boolean): void {
    if (affect === this.affects[part]) return;
    this.affects[part] = affect;
    this.emit(TRANSFORM);
  }

  private emit(type: TransformationStateChangeType): void {
    // Without a signal the change still happens, but nobody is told.
    this.signal?.emit({ self: this, type });
  }
}
