/*
 * Moves an object's pivot while its content stays in place in the world. The bake functions derive
 * a matrix from the present transform and pass it to `bake`, which applies it to the children and
 * the UV projection and then changes the object's own transform to make up for it. Both steps are
 * commands whose undo restores recorded transforms. The remaining functions use bounding boxes to
 * find pivots and sizes.
 */
import { Box3, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { equalsFloatVec3, getTRSDecomposition } from "../../core/math/mathHelpers";
import { roundToDecimals } from "../../core/math/scalars";
import { Command, runStep, type UndoRedo } from "../../core/undoRedo";
import type { Selectable } from "../handles/selectable";
import { getPlacement, type UV0Projection } from "../uvProjection/uv0Projection";
import type { Plugin } from "./plugin";
import { PluginChangeType } from "./pluginEnums";
import {
  recordTransform,
  restoreTransform,
  setTransformFromMatrix,
  type TransformRecord,
  type VectorInput,
} from "./pluginTransform";

/** Where a new pivot goes on the object's box; all are in the middle of its width and depth. */
export type PivotPreset = "top" | "center" | "bottom";

/** How an object that shares the baked geometry has to change its own transform to look the same. */
export interface BakedTransformation {
  /**
   * The opposite of the content's shift, along the object's own axes and before its scale, not in
   * the parent's coordinates.
   */
  readonly translation: Vector3;
  readonly rotation: Quaternion;
  readonly scale: Vector3;
}

/**
 * Clone it before doing arithmetic, as methods such as `divide` change the vector they are called
 * on.
 */
const ONE = new Vector3(1, 1, 1);

const makeScale = ({ x, y, z }: Vector3): Matrix4 => new Matrix4().makeScale(x, y, z);

// Moving the content against the object

export function applyMatrixOnUvProjection({ uv0Projection }: Plugin, matrix: Matrix4): void {
  if (uv0Projection === null) return;
  const { position, orientation, scale } = getPlacement(uv0Projection);
  // Premultiplying applies the matrix after the projection's own placement, in the object's
  // coordinates.
  const moved = getTRSDecomposition(new Matrix4().compose(position, orientation, scale).premultiply(matrix));
  // Assigns a new transform instead of editing the old one, which `recordContent` keeps by
  // reference for undo.
  uv0Projection.transform = { position: moved.pos, orientation: moved.rot, scale: moved.scale };
}

export function applyMatrixOnSubObjects(plugin: Plugin, matrix: Matrix4): void {
  plugin.applyMatrixOnUvProjection(matrix);
  const { rot, scale } = getTRSDecomposition(matrix);
  // Decomposing a pure rotation can give factors that are slightly off 1. Snapping them keeps
  // rounding errors out of the children's scales and avoids a needless message below.
  if (equalsFloatVec3(scale, ONE)) scale.copy(ONE);
  const isScaled = !scale.equals(ONE);
  for (const child of plugin.children) {
    const quaternion = child.getQuaternion();
    if (isScaled && !quaternion.equals(new Quaternion())) {
      console.error("Applying non-uniform scale on rotated object. The results will be unexpected.");
    }
    child.changeWithoutSkin(() => {
      // The position takes the whole matrix, but orientation and scale take just their own parts
      // of it, so a shear is lost here.
      child.setPosition(child.getPosition().applyMatrix4(matrix));
      child.setOrientation(quaternion.premultiply(rot));
      child.setScale(child.getScale().multiply(scale));
    });
  }
}

/** What the inverse matrix can't restore: formulas, and the shear that a transform can't hold. */
interface Content {
  readonly projection: UV0Projection["transform"];
  readonly children: readonly (readonly [child: Plugin, transform: TransformRecord])[];
  readonly handle: readonly [handle: Selectable, position: Vector3, orientation: Quaternion] | null;
}

function recordContent(plugin: Plugin): Content {
  const handle = plugin.hasModificators() ? plugin.getSelectableByIndex(0) : null;
  return {
    projection: plugin.uv0Projection?.transform,
    children: plugin.children.map((child) => [child, recordTransform(child)]),
    handle: handle && [handle, handle.getPosition(), handle.getQuaternion()],
  };
}

function restoreContent(this: Plugin, inverse: Matrix4, { projection, children, handle }: Content): void {
  // The inverse has to come first: the records then overwrite what it restored inexactly. In the
  // other order it would move the restored children once more.
  this.applyMatrixOnSubObjects(inverse);
  if (this.uv0Projection !== null) this.uv0Projection.transform = projection;
  for (const [child, transform] of children)
    child.changeWithoutSkin(() => restoreTransform(child, transform));
  if (handle === null) return;
  const [moved, position, orientation] = handle;
  moved.setPosition(position);
  moved.setOrientation(orientation);
}

function restorePivot(this: Plugin, transform: TransformRecord): void {
  this.changeWithoutSkin(() => restoreTransform(this, transform));
  this.emitChange(PluginChangeType.TRANSFORM);
}

// Pivot

/** Moves the content by the matrix and the object the opposite way, so that nothing moves in the world. */
function bake(
  plugin: Plugin,
  undoredo: UndoRedo | null,
  matrix: Matrix4,
  movePivot: () => void,
  baked: BakedTransformation,
): void {
  if (plugin.isTransformationHidden()) return; // its pivot can't move
  const inverse = matrix.clone().invert();
  // The object's scale doesn't count for lights and cameras, so they don't move with the rest of the content.
  const unscaled = plugin.children
    .filter((child) => !child.canBeScaled())
    .map((child) => [child, child.getMatrix()] as const);
  let hasEmitted = false; // a redo replays what followed from the change
  const movePivotOnly = () => {
    plugin.changeWithoutSkin(movePivot);
    // Needs the new pivot in place: the inverse of the new parent matrix times the old world
    // matrix is the local transform that keeps the child where it was.
    for (const [child, world] of unscaled)
      setTransformFromMatrix(child, child.getParentMatrix().invert().multiply(world));
    if (!hasEmitted) plugin.emitChange(PluginChangeType.BAKE_TRANSFORMATION, baked);
    hasEmitted = true;
  };
  // The records are taken while this array is built, before either step runs, so they hold the
  // state before the bake. They cover all children, including the unscaled ones that the second
  // step places again.
  const steps = [
    new Command(plugin, plugin.applyMatrixOnSubObjects, [matrix], restoreContent, [
      inverse,
      recordContent(plugin),
    ]),
    new Command(plugin, movePivotOnly, [], restorePivot, [recordTransform(plugin)]),
  ];
  for (const step of steps) {
    runStep(undoredo, step);
  }
}

export function bakeScale(plugin: Plugin, undoredo: UndoRedo | null): void {
  const scale = plugin.getScale();
  // With a scale of 2 the content grows to twice its size and the object's scale becomes 1;
  // another object that shares the geometry has to shrink by 0.5.
  bake(plugin, undoredo, makeScale(scale), () => plugin.setScale(ONE), {
    translation: new Vector3(),
    rotation: new Quaternion(),
    scale: ONE.clone().divide(scale),
  });
}

export function bakePosition(plugin: Plugin, undoredo: UndoRedo | null, newPos: VectorInput): void {
  // Cloned because the closure below reads it again on redo, when the caller may have changed the
  // vector.
  const position = "isVector3" in newPos ? newPos.clone() : newPos.toVector3();
  // Takes the offset from the parent's coordinates into the object's own, undoing the rotation
  // before the scale. For an unrotated object at x = 10 with scale 2 and a new pivot at 4, the
  // shift is (10 - 4) / 2 = 3, and the content stays at 4 + 2 * 3 = 10.
  const shift = plugin
    .getPosition()
    .sub(position)
    .applyQuaternion(plugin.getQuaternion().conjugate())
    .divide(plugin.getScale());
  const matrix = new Matrix4().makeTranslation(shift);
  bake(plugin, undoredo, matrix, () => plugin.setPosition(position), {
    translation: new Vector3().sub(shift),
    rotation: new Quaternion(),
    scale: ONE.clone(),
  });
}

export function bakeOrientation(
  plugin: Plugin,
  undoredo: UndoRedo | null,
  orientation: Readonly<Quaternion>,
): void {
  // What the new orientation lacks to give the old one: `orientation` times `rotation` is the
  // present quaternion.
  const rotation = orientation.clone().conjugate().multiply(plugin.quaternion);
  const scale = makeScale(plugin.getScale());
  // The object scales its content before it turns it, so the rotation goes between the inverse
  // scale and the scale. The new orientation times the scale times this matrix then equals the old
  // orientation times the scale. A uniform scale cancels out, while any other can leave a shear.
  const matrix = scale.clone().invert().multiply(new Matrix4().makeRotationFromQuaternion(rotation));
  bake(plugin, undoredo, matrix.multiply(scale), () => plugin.setOrientation(orientation), {
    translation: new Vector3(),
    rotation: rotation.conjugate(),
    scale: ONE.clone(),
  });
}

export function getDefaultPivotPosition(plugin: Plugin, pivotPreset: PivotPreset): Vector3 {
  const box = plugin.getBBox(new Box3());
  const pivot = box.getCenter(new Vector3()); // the origin for an empty box
  if (!box.isEmpty() && pivotPreset !== "center") pivot.z = pivotPreset === "top" ? box.max.z : box.min.z;
  // The result is in the parent's coordinates, as `bakePosition` expects.
  return pivot.applyMatrix4(plugin.getLocalMatrix());
}

/** Puts the pivot of a new object at the bottom of what was moved into it. */
export function initPivot(plugin: Plugin, undoredo: UndoRedo | null): void {
  if (!plugin.initWithBakingPosition()) return;
  const box = new Box3();
  // Each call extends the same box by a child, measured in this object's coordinates.
  for (const child of plugin.children) child.getBBox(box, child.getLocalMatrix());
  const pivot = box.getCenter(new Vector3());
  if (!box.isEmpty()) pivot.z = box.min.z;
  // The pivot is in the object's own coordinates but is taken as one in the parent's, which agree
  // as long as the new object has no transform yet.
  plugin.bakePosition(undoredo, pivot);
}

/** The extent along the object's own axes, in world units. */
export function getLocalSize(plugin: Plugin): Vector3 {
  const { min, max } = plugin.getBBox(new Box3());
  // An empty box has infinite corners, which would give no usable size.
  if (![...min, ...max].every(Number.isFinite)) return new Vector3();
  const matrix = plugin.getMatrix();
  const corner = min.clone().applyMatrix4(matrix);
  // Measures in the world from the smallest corner along one edge at a time. A rotation therefore
  // doesn't enlarge the size, as it would for a box along the world's axes, but the scales of all
  // parents count.
  const measure = (x: number, y: number, z: number) =>
    roundToDecimals(new Vector3(x, y, z).applyMatrix4(matrix).distanceTo(corner), 3);
  return new Vector3(
    measure(max.x, min.y, min.z),
    measure(min.x, max.y, min.z),
    measure(min.x, min.y, max.z),
  );
}
