import { Matrix3, Matrix4, Quaternion, Vector3 } from "../core/math";
import { getSubMatrix3, quaternionToContinuousEuler } from "../core/math/mathHelpers";
import type { Recorder } from "../core/undoRedo";
import { Face } from "../geometry/polygonMesh/face";
import type { Decal } from "../objects/primitives/decals/decal";
import { PrimitiveSquarePlane, type SnappedData } from "../objects/primitives/primitiveSquarePlane";
import type { Plugin } from "../scene/plugin/plugin";
import { RotationType } from "../scene/plugin/pluginTransform";

/** An object's own transform when a drag began. Every move starts from here, so errors never add up. */
export interface StartRecord {
  readonly object: Plugin;
  readonly startPosition: Vector3;
  readonly startOrientation: Quaternion;
  readonly startScale: Vector3;
  readonly inverseParentMatrix: Matrix4;
}

export function captureStart(object: Plugin): StartRecord {
  return {
    object,
    startPosition: object.getPosition(),
    startOrientation: object.getQuaternion(),
    startScale: object.getScale(),
    inverseParentMatrix: object.getParentMatrix().invert(),
  };
}

/** The offset is in the world. */
export function applyTranslation(records: readonly StartRecord[], offset: Vector3): void {
  for (const { object, startPosition, inverseParentMatrix } of records)
    object.setPosition(offset.clone().applyMatrix3(getSubMatrix3(inverseParentMatrix)).add(startPosition));
}

/** Each object scales about its own origin, along its own axes. */
export function applyScale(records: readonly StartRecord[], factors: Vector3): void {
  for (const { object, startScale } of records) object.setScale(startScale.clone().multiply(factors));
}

/** The axis and the pivot are in the world. With `local`, each object turns in place, about that axis of its own. */
export function rotateObjectsAboutPivot(
  records: readonly StartRecord[],
  axis: Vector3,
  angle: number,
  pivot: Vector3,
  local = false,
): void {
  for (const { object, startPosition, startOrientation, inverseParentMatrix: toParent } of records) {
    if (local) {
      setPluginOrientation(
        object,
        new Quaternion().setFromAxisAngle(axis, angle).premultiply(startOrientation),
      );
      continue;
    }
    const center = pivot.clone().applyMatrix4(toParent);
    const localAxis = axis.clone().transformDirection(new Matrix4().extractRotation(toParent));
    // A mirror reverses the sense of a turn.
    const turn = new Quaternion().setFromAxisAngle(localAxis, toParent.determinant() < 0 ? -angle : angle);
    object.setPosition(startPosition.clone().sub(center).applyQuaternion(turn).add(center));
    setPluginOrientation(object, turn.multiply(startOrientation));
  }
}

/** Euler angles don't wrap at half a turn. */
export function setPluginOrientation(object: Plugin, orientation: Quaternion): void {
  if (object.getOrientationType() === RotationType.QUATERNION) object.setQuaternion(orientation);
  else object.setEuler(quaternionToContinuousEuler(orientation, object.getEuler()));
}

/** The start orientation, tilted so that the object's z axis is the normal of a face or of the grid. */
export function orientToSnappedSurface(
  element: unknown,
  objectMatrix: Matrix4,
  { startOrientation, inverseParentMatrix }: StartRecord,
  snappedType: string | null,
): Quaternion {
  const isFace = element instanceof Face;
  if (snappedType === "smart guides" || !(isFace || snappedType === "grid")) return startOrientation.clone();
  const normal = new Vector3(0, 0, 1);
  if (isFace) normal.copy(element.getNormal()).applyNormalMatrix(new Matrix3().getNormalMatrix(objectMatrix));
  normal.transformDirection(inverseParentMatrix);
  const up = new Vector3(0, 0, 1).applyQuaternion(startOrientation);
  return new Quaternion().setFromUnitVectors(up, normal).multiply(startOrientation);
}

// Decals: a plane is flat while it is dragged, and is projected again afterwards.

export interface DecalPlaneRecord {
  readonly plane: PrimitiveSquarePlane;
  readonly startDecal: Decal | null;
}

/** Leaves out the planes whose target moves with them: their decals stay as they are. */
export function captureDecalPlanes(moved: ReadonlySet<Plugin>): DecalPlaneRecord[] {
  return [...moved]
    .filter((object) => object instanceof PrimitiveSquarePlane)
    .filter(({ decal }) => !(decal?.object && moved.has(decal.object)))
    .map((plane) => ({ plane, startDecal: plane.decal }));
}

export function releaseMovedDecals(records: readonly DecalPlaneRecord[]): void {
  for (const { plane } of records) plane.decal = null;
}

/** Projects onto a surface, or with "keepTarget" onto what each plane lay on before. Null leaves the planes flat. */
export async function reprojectDecalsAfterMove(
  records: readonly DecalPlaneRecord[],
  surface: SnappedData | "keepTarget" | null,
  undoredo: Recorder = null,
): Promise<void> {
  await Promise.all(
    records.map(({ plane, startDecal }) =>
      plane.onDecalTransformEnd(surface === "keepTarget" ? startDecal : surface, startDecal, undoredo),
    ),
  );
}
