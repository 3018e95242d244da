/*
 * Changes, records, hides and copies an object's transform, and keeps its quaternion and its
 * angles in step. The change operations refuse while the transform is hidden and return whether
 * they wrote, which lets callers emit one event for the whole. Below them, writes go through
 * `writeVector` and `writeRotation`, which don't ask whether the transform is hidden; hiding and
 * restoring rely on that. While hidden, the object has an identity transform and the real one
 * waits in `hiddenTransformations`, where null means that nothing is hidden.
 */
import { Euler, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { equalsFloatQuaternion, getTRSDecomposition } from "../../core/math/mathHelpers";
import { equalsFloat } from "../../core/math/scalars";
import { transformTypeToComponentIdx } from "../../core/model/stateFields";
import { Command, type UndoRedo } from "../../core/undoRedo";
import type { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { TypedExpression } from "../../expressions/typedExpression";
import type { Plugin } from "./plugin";
import { PluginChangeType } from "./pluginEnums";
import {
  EULER,
  getVector,
  invalidateMatrices,
  POSITION,
  readVector,
  SCALE,
  type TransformVector,
  writeVector,
} from "./transformVectors";

/** The form of its rotation that an object is edited through; the other one follows. */
export const RotationType = { QUATERNION: "QUATERNION", EULER: "EULER" } as const;
export type RotationType = (typeof RotationType)[keyof typeof RotationType];

export type VectorInput = Readonly<Vector3> | ExpressionVector3;
/** Angles are in radians. */
export type AnglesInput = Readonly<Euler> | ExpressionVector3;

/** The transform that an object gets back when it is shown again. */
export interface HiddenTransformation {
  readonly position: ExpressionVector3;
  readonly quaternion: Quaternion;
  /**
   * Kept beside the quaternion, which would lose formulas and whole turns.
   */
  readonly euler: ExpressionVector3;
  readonly scale: ExpressionVector3;
}

/**
 * Only a plain Euler has the `isEuler` property; an expression vector is evaluated first.
 */
function toAngles(euler: AnglesInput): Readonly<Euler> {
  return "isEuler" in euler ? euler : euler.toEuler();
}

// Change operations

export function changeVector(
  plugin: Plugin,
  vector: TransformVector,
  value: VectorInput,
  freeze: boolean,
): boolean {
  if (plugin.isTransformationHidden()) return false;
  writeVector(plugin, vector, value, freeze);
  // True means that the write was accepted, even if each component already had its value.
  return true;
}

export function changeQuaternion(plugin: Plugin, quaternion: Readonly<Quaternion>, freeze: boolean): boolean {
  // Within the tolerance nothing is written, so angles that already describe this rotation keep
  // their formulas and turns.
  if (plugin.isTransformationHidden() || equalsFloatQuaternion(quaternion, plugin.quaternion)) return false;
  writeRotation(plugin, quaternion, new Euler().setFromQuaternion(quaternion), freeze);
  return true;
}

export function changeEuler(plugin: Plugin, euler: AnglesInput, freeze: boolean): boolean {
  if (plugin.isTransformationHidden()) return false;
  // The quaternion is built from the evaluated angles, but the angles are written as they came, so
  // their formulas survive.
  writeRotation(plugin, new Quaternion().setFromEuler(toAngles(euler)), euler, freeze);
  return true;
}

function writeRotation(
  plugin: Plugin,
  quaternion: Readonly<Quaternion>,
  euler: AnglesInput,
  freeze = false,
): void {
  // The quaternion comes first because writing the angles can emit, and a listener should then
  // find the new rotation and no outdated matrix.
  plugin.quaternion.copy(quaternion);
  invalidateMatrices(plugin);
  writeVector(plugin, EULER, euler, freeze);
}

/**
 * The order is that of the parameters of `changeTransform`, so one tuple can be stored and later
 * passed on as its arguments.
 */
export type TransformInput = [
  position: VectorInput,
  quaternion: Readonly<Quaternion>,
  euler: AnglesInput,
  scale: VectorInput,
];

/** Changes the whole transform and emits once, besides what its vectors emit. */
export function changeTransform(this: Plugin, ...[position, quaternion, euler, scale]: TransformInput): void {
  // The array makes all three run; joined with `||`, the first success would skip the others.
  const isChanged = [
    this.changePosition(position),
    this.changeOrientation(quaternion, euler),
    this.changeScale(scale),
  ];
  if (isChanged.includes(true)) this.emitChange(PluginChangeType.TRANSFORM);
}

/** Records a transform that was already applied as an undoable step. */
export function recordTransformEnd(plugin: Plugin, start: TransformInput, undoredo: UndoRedo): void {
  // The angles are read beside the quaternion, so that redo brings back 7 radians and not about
  // 0.72.
  const end: TransformInput = [
    plugin.getPosition(),
    plugin.getQuaternion(),
    plugin.getEuler(),
    plugin.getScale(),
  ];
  // Doing the command applies `end` once more. Undo runs the same operation with `start`, so both
  // directions emit alike.
  undoredo.do(new Command(plugin, changeTransform, end, changeTransform, start));
}

/** Sets an object's transform from a decomposed matrix; shear is lost. */
export function setTransformFromMatrix(object: Plugin, matrix: Matrix4): void {
  const { pos, rot, scale } = getTRSDecomposition(matrix);
  object.setPosition(pos);
  // Works for both rotation types, whereas `setQuaternion` has no effect on an object turned by
  // angles.
  object.setOrientation(rot);
  object.setScale(scale);
}

// Single components, by the keys of state fields

export function setComponentInput(
  plugin: Plugin,
  vector: TransformVector,
  input: string,
  channel: string,
): void {
  // Compared with undefined below, since 0 is a valid index.
  const index = transformTypeToComponentIdx(channel);
  if (index === undefined || plugin.isTransformationHidden()) return;
  // Only one component of the clone changes, so the other two are written back with the inputs
  // they had.
  writeVector(plugin, vector, readVector(plugin, vector).clone().setComponent(index, input));
}

export function setComponentValue(
  plugin: Plugin,
  vector: TransformVector,
  value: number,
  channel: string,
): void {
  const index = transformTypeToComponentIdx(channel);
  if (index === undefined || plugin.isTransformationHidden()) return;
  // Near 1 the tolerance is 0.00001, so a step from 1 to 1.000001 is dropped. For a value of 0.001
  // it shrinks to 0.00000001, and a change of 0.0000001 still counts. For 0 it is 0, which leaves
  // only the exact comparison.
  const former = readVector(plugin, vector).containers[index].value;
  // Small numbers are compared by their size: parents may enlarge them a thousand times.
  if (value === former || equalsFloat(value, former, 1e-5 * Math.min(Math.abs(value), 1))) return;
  getVector(plugin, vector).cacheComp(index, value);
}

/**
 * An angle can't be stored alone as a position can: all three go through `changeEuler`, which also
 * renews the quaternion.
 */
export function setEulerComponentValue(plugin: Plugin, value: number, channel: string): void {
  const index = transformTypeToComponentIdx(channel);
  const angles = plugin.getEuler().toArray().slice(0, 3) as [number, number, number];
  if (index === undefined || equalsFloat(angles[index], value)) return;
  angles[index] = value;
  // A refused change, as for a hidden transform, emits nothing.
  if (plugin.changeEuler(new Euler(...angles))) plugin.emitChange(PluginChangeType.TRANSFORM);
}

// The hidden transform

export function setTransformationHidden(plugin: Plugin, hide: boolean): void {
  const stored = plugin.hiddenTransformations;
  // A second hide must not record again, or the identity would replace the real transform.
  if (hide && stored === null) {
    // Recorded before the identity is written. The writers are used directly because the change
    // operations refuse as soon as the record is set.
    plugin.hiddenTransformations = recordTransformation(plugin);
    writeVector(plugin, POSITION, new Vector3());
    writeRotation(plugin, new Quaternion(), new Euler());
    writeVector(plugin, SCALE, new Vector3(1, 1, 1));
  } else if (!hide && stored !== null) {
    writeTransformation(plugin, stored);
    plugin.hiddenTransformations = null;
  }
  // Emitted on every call, also when the state was already as asked.
  plugin.emitChange(PluginChangeType.TRANSFORM);
}

export function getHiddenLocalMatrix({ hiddenTransformations }: Plugin): Matrix4 | null {
  if (hiddenTransformations === null) return null;
  // The angles aren't needed, since the quaternion holds the same rotation.
  const { position, quaternion, scale } = hiddenTransformations;
  return new Matrix4().compose(position.toVector3(), quaternion, scale.toVector3());
}

/** Copies the transform, including the hidden one. */
export function copyTransformation(plugin: Plugin, other: Plugin): void {
  // An object that can't be scaled takes over everything but the scale, in the visible transform
  // as in the hidden one.
  plugin.rotationType = other.rotationType;
  writeTransformation(plugin, {
    position: readVector(other, POSITION),
    quaternion: other.quaternion,
    euler: readVector(other, EULER),
    scale: readVector(plugin.canBeScaled() ? other : plugin, SCALE),
  });
  const hidden = other.hiddenTransformations;
  // Cloned, so that showing or changing the copy leaves the other object's record alone.
  plugin.hiddenTransformations = hidden && {
    position: hidden.position.clone(),
    quaternion: hidden.quaternion.clone(),
    euler: hidden.euler.clone(),
    scale: plugin.canBeScaled() ? hidden.scale.clone() : plugin.getScaleExpression(),
  };
}

function recordTransformation(plugin: Plugin): HiddenTransformation {
  return {
    position: plugin.getPositionExpression(),
    quaternion: plugin.getQuaternion(),
    euler: plugin.getEulerExpression(),
    scale: plugin.getScaleExpression(),
  };
}

function writeTransformation(
  plugin: Plugin,
  { position, quaternion, euler, scale }: HiddenTransformation,
): void {
  // Writes without asking whether the transform is hidden, which `setTransformationHidden` needs:
  // it restores while the record is still set.
  writeVector(plugin, POSITION, position);
  writeRotation(plugin, quaternion, euler);
  writeVector(plugin, SCALE, scale);
}

// Exact records

/**
 * An object's transform to the last digit, formulas included; copied vectors round their numbers. A component is its
 * number or its input.
 */
export interface TransformRecord {
  /**
   * The outer index follows `VECTORS`, the inner one the components; recording and restoring must
   * use the same order.
   */
  readonly components: readonly (readonly (number | string)[])[];
  readonly quaternion: Quaternion;
}

const VECTORS = [POSITION, EULER, SCALE];

/**
 * A cached number wins over the input, and `??` lets a cached 0 count as a number.
 */
const getContent = (component: TypedExpression<number>): number | string =>
  component.getCachedValue() ?? component.input;

export function recordTransform(plugin: Plugin): TransformRecord {
  return {
    components: VECTORS.map((vector) => readVector(plugin, vector).containers.map(getContent)),
    quaternion: plugin.getQuaternion(),
  };
}

/** Emits only what differs. */
export function restoreTransform(plugin: Plugin, { components, quaternion }: TransformRecord): void {
  VECTORS.forEach((vector, v) => {
    components[v].forEach((content, i) => {
      // Strict, so the number 2 and the input "2" differ and the component gets back the form it
      // had.
      if (getContent(readVector(plugin, vector).containers[i]) === content) return;
      if (typeof content === "number") getVector(plugin, vector).cacheComp(i, content);
      else getVector(plugin, vector).setComponent(i, content);
    });
  });
  // Copied after the components and not derived from the angles, which would round it.
  plugin.quaternion.copy(quaternion);
  invalidateMatrices(plugin);
}
