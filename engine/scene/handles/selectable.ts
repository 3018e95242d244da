import { Euler, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import { Command, type UndoRedo } from "../../core/undoRedo";
import { ExpressionVector3, toExpVec3 } from "../../expressions/expressionVector3";
import { MaterialAssignable } from "../../materials/materialAssignable";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../plugin/plugin";
import { RotationType, type VectorInput } from "../plugin/pluginTransform";

type HandleTransform = [
  position: Readonly<Vector3>,
  quaternion: Readonly<Quaternion>,
  euler: Readonly<Euler>,
  scale: VectorInput,
];

/**
 * A part of a scene object that can be picked and moved by itself, such as the target of a light. It isn't stored; its
 * owner stores what it needs of it.
 *
 * The transform is relative to the parent object. Owners may write its fields themselves, which emits nothing.
 */
export class Selectable {
  readonly position = new Vector3();
  readonly orientation = new Quaternion();
  /** Always in step with the orientation. */
  readonly euler = new Euler();
  readonly scale = new ExpressionVector3({ inputs: ["1", "1", "1"], fallbackValue: 1 });
  protected parentObject: Plugin | null = null;
  protected readonly material = new MaterialAssignable();
  readonly sigTransform = new Signal();
  /** An interactive transform has ended and can be undone. */
  readonly sigTransformEnd = new Signal();

  setParentObject(parent: Plugin | null): void {
    this.parentObject = parent;
  }

  getParentObject(): Plugin | null {
    return this.parentObject;
  }

  // Hooks of handles that respond to the pointer

  /** The callback is called when the highlight shows, which may be later. */
  setHighlighted(_highlighted: boolean, _callback?: () => void): void {}

  click(_event: unknown): void {}

  doubleClick(_event: unknown): void {}

  mouseDown(_event: unknown): void {}

  // Transform

  getPosition(): Vector3 {
    return this.position.clone();
  }

  getQuaternion(): Quaternion {
    return this.orientation.clone();
  }

  getEuler(): Euler {
    return this.euler.clone();
  }

  /** Handles are always turned through their quaternion. */
  setOrientationType(_rotationType: RotationType): void {}

  getOrientationType(): RotationType {
    return RotationType.QUATERNION;
  }

  getScale(): Vector3 {
    return this.scale.toVector3();
  }

  getScaleExpression(): ExpressionVector3 {
    return this.scale.clone();
  }

  getLocalMatrix(): Matrix4 {
    return new Matrix4().compose(this.position, this.orientation, this.getScale());
  }

  getMatrix(): Matrix4 {
    const local = this.getLocalMatrix();
    return this.parentObject === null ? local : local.premultiply(this.parentObject.getMatrix());
  }

  setPosition(position: Readonly<Vector3>): void {
    if (this.position.equals(position)) return;
    this.position.copy(position);
    this.sigTransform.emit();
  }

  setOrientation(quaternion: Readonly<Quaternion>): void {
    this.setQuaternion(quaternion);
  }

  setQuaternion(quaternion: Readonly<Quaternion>): void {
    if (this.orientation.equals(quaternion)) return;
    this.orientation.copy(quaternion);
    this.euler.setFromQuaternion(quaternion, "XYZ");
    this.sigTransform.emit();
  }

  setEuler(euler: Readonly<Euler>): void {
    if (this.euler.equals(euler)) return;
    this.euler.copy(euler);
    this.orientation.setFromEuler(euler);
    this.sigTransform.emit();
  }

  /** Keeps the components of a plain vector rounded to 6 decimals. */
  setScale(scale: VectorInput): void {
    const expression = "isVector3" in scale ? toExpVec3(scale) : scale;
    if (this.scale.equals(expression)) return;
    this.scale.copy(expression);
    this.sigTransform.emit();
  }

  /** Makes an interactive transform that has just ended a step that can be undone. */
  onObjectTransformEnd(
    startPosition: Readonly<Vector3>,
    startOrientation: Readonly<Quaternion>,
    startOrientationEuler: Readonly<Euler>,
    startScale: VectorInput,
    undoredo: UndoRedo,
  ): void {
    const start: HandleTransform = [startPosition, startOrientation, startOrientationEuler, startScale];
    const end: HandleTransform = [this.getPosition(), this.getQuaternion(), this.getEuler(), this.getScale()];
    undoredo.do(
      new Command<this, HandleTransform, HandleTransform>(this, applyTransform, end, applyTransform, start),
    );
    this.sigTransformEnd.emit();
  }

  // What the handle is

  /** Whether it belongs to the transform gizmo. */
  isGizmo(): boolean {
    return false;
  }

  /** Whether picking it counts as picking its camera. */
  isCameraHandle(): boolean {
    return false;
  }

  // Materials

  setActiveMaterial(material: MaterialInterface): void {
    this.material.addMaterialToList(null, material);
    this.material.setActiveMaterial(null, material);
  }

  getActiveMaterial(): MaterialInterface | null {
    return this.material.getActiveMaterial();
  }

  getMaterialList(): MaterialInterface[] {
    return this.material.getMaterialList();
  }
}

/** Emits one change for the whole transform. The angles take precedence over a quaternion that disagrees. */
function applyTransform(this: Selectable, ...[position, quaternion, euler, scale]: HandleTransform): void {
  this.sigTransform.freeze();
  this.setPosition(position);
  this.setQuaternion(quaternion);
  this.setEuler(euler);
  this.setScale(scale);
  this.sigTransform.unfreeze();
  this.sigTransform.emit();
}

/** A handle that can only be moved. */
export class SelectableWithoutRotateAndScale extends Selectable {
  override setScale(_scale: VectorInput): void {}

  override setOrientation(_quaternion: Readonly<Quaternion>): void {}

  override setQuaternion(_quaternion: Readonly<Quaternion>): void {}

  override setEuler(_euler: Readonly<Euler>): void {}

  getEulerExpression(): ExpressionVector3 {
    return new ExpressionVector3();
  }
}
