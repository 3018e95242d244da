/*
 * Computes the local matrix of an FBX model and the matrix from the file's axes to the scene's.
 * `getTransformData` reads the properties into a plain record, `generateFbxTransform` turns that
 * into six factor matrices, and `multiplyFactors` multiplies them in the order of `FBX_FACTORS`.
 * The factors stay separate so that a part of the product can be formed as well, which the
 * handling of inherit types relies on.
 */
import { ErrorImport } from "../../core/errors";
import { Euler, type EulerOrder, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { avoidZeroScale, toRad } from "../../core/math/mathHelpers";
import { FBX_EULER_ORDERS } from "../../formats/fbx/constants";
import { LEAST_SCALE } from "../model/importAnimation";
import type { FbxElement } from "./fbxDocument";

/**
 * Stands in for an order number without an entry, and is the order of pre- and post-rotation.
 */
const [DEFAULT_EULER_ORDER] = FBX_EULER_ORDERS;

/** Rotations are in degrees. */
export interface FbxTransformData {
  readonly inheritType: number;
  readonly eulerOrder: EulerOrder;
  /**
   * A vector that the model lacks is undefined. It counts as zero, or as 1 on each axis for the
   * scale.
   */
  readonly translation?: Vector3;
  readonly preRotation?: Vector3;
  readonly rotation?: Vector3;
  readonly postRotation?: Vector3;
  readonly scale?: Vector3;
  readonly scalingOffset?: Vector3;
  readonly scalingPivot?: Vector3;
  readonly rotationOffset?: Vector3;
  readonly rotationPivot?: Vector3;
}

/** The factors of a local matrix, from left to right. */
export const FBX_FACTORS = [
  "translation",
  "translationAfterR",
  "rotation",
  "translationAfterS",
  "scale",
  "translationBeforeS",
] as const;
export type FbxFactor = (typeof FBX_FACTORS)[number];
export type FbxTransform = Readonly<Record<FbxFactor, Matrix4>>;

function getModes(model: FbxElement) {
  return {
    inheritType: model.getNumber("InheritType") ?? 0,
    eulerOrder: FBX_EULER_ORDERS[model.getNumber("RotationOrder") ?? 0] ?? DEFAULT_EULER_ORDER,
  };
}

export function getTransformData(model: FbxElement): FbxTransformData {
  return {
    ...getModes(model),
    translation: model.getVector("Lcl Translation"),
    preRotation: model.getVector("PreRotation"),
    rotation: model.getVector("Lcl Rotation"),
    postRotation: model.getVector("PostRotation"),
    scale: model.getVector("Lcl Scaling"),
    scalingOffset: model.getVector("ScalingOffset"),
    scalingPivot: model.getVector("ScalingPivot"),
    rotationOffset: model.getVector("RotationOffset"),
    rotationPivot: model.getVector("RotationPivot"),
  };
}

/** What moves a model's geometry, but not its children. */
export function getGeometricMatrix(model: FbxElement): Matrix4 {
  // Pivots and offsets are not given and count as zero. For inherit types 0 and 1 the product is
  // thus translation, rotation, scale.
  return multiplyFactors(
    generateFbxTransform({
      ...getModes(model),
      translation: model.getVector("GeometricTranslation"),
      rotation: model.getVector("GeometricRotation"),
      scale: model.getVector("GeometricScaling"),
    }),
  );
}

function toQuaternion({ x, y, z }: Vector3 = new Vector3(), order = DEFAULT_EULER_ORDER): Quaternion {
  return new Quaternion().setFromEuler(new Euler(toRad(x), toRad(y), toRad(z), order));
}

/** Returns a node's whole rotation for its angles. The rotation order doesn't apply to pre- and post-rotation. */
export function createRotationFunction(data: FbxTransformData): (degrees?: Vector3) => Quaternion {
  // Both are computed once and reused by the returned function, which forms pre × angles × inverse
  // post. Without angles it returns just the fixed part.
  const pre = toQuaternion(data.preRotation);
  const postInverse = toQuaternion(data.postRotation).invert();
  return (degrees) => toQuaternion(degrees, data.eulerOrder).premultiply(pre).multiply(postInverse);
}

export function generateFbxTransform(data: FbxTransformData): FbxTransform {
  const zero = new Vector3();
  const {
    translation = zero,
    rotationOffset = zero,
    rotationPivot = zero,
    scalingOffset = zero,
    scalingPivot = zero,
  } = data;
  const move = (offset: Vector3) => new Matrix4().makeTranslation(offset);
  // Neighboring moves are merged into one factor. With a rotation pivot of (5, 0, 0) and no other
  // offsets, the move before the rotation is -5 and the one after it is +5, so the point at x = 5
  // stays in place. The vectors are cloned because `add`, `sub` and `negate` would change the
  // data. The scale is kept from zero, since a singular matrix couldn't be inverted below.
  const factors = {
    translation: move(translation),
    translationAfterR: move(rotationOffset.clone().add(rotationPivot)),
    rotation: new Matrix4().makeRotationFromQuaternion(createRotationFunction(data)(data.rotation)),
    translationAfterS: move(scalingOffset.clone().add(scalingPivot).sub(rotationPivot)),
    scale: new Matrix4().scale(avoidZeroScale(data.scale ?? new Vector3(1, 1, 1), LEAST_SCALE)),
    translationBeforeS: move(scalingPivot.clone().negate()),
  };
  if (data.inheritType === 0 || data.inheritType === 1) return factors;
  // The other inherit types leave the node's own scaling out, and the first factor makes up for that.
  const local = factors.rotation.clone().copyPosition(multiplyFactors(factors));
  // `local` has the rotation and the position of the full product, but no scale. Multiplying it by
  // the inverse of the other five factors makes the product of all six come out as `local` again.
  // For these types the first factor is therefore more than a move.
  return { ...factors, translation: local.multiply(multiplyFactors(factors, FBX_FACTORS.slice(1)).invert()) };
}

export function multiplyFactors(
  transform: FbxTransform,
  factors: readonly FbxFactor[] = FBX_FACTORS,
): Matrix4 {
  // Starts from a new identity matrix, so the factors themselves are not changed.
  return factors.reduce((product, factor) => product.multiply(transform[factor]), new Matrix4());
}

/** From the axes of the file to those of the scene. */
export function getSceneOrientation(settings: FbxElement | undefined): Matrix4 {
  if (!settings) return new Matrix4();
  const getAxis = (name: string, fallback: number) => {
    const axis = settings.getNumber(name) ?? fallback;
    const sign = settings.getNumber(`${name}Sign`) ?? 1;
    return new Vector3().fromArray([0, 1, 2].map((i) => (i === axis ? sign : 0)));
  };
  // The columns are the scene's axes as seen in the file, and the inverse leads back. With signs
  // of 1, CoordAxis 0, FrontAxis 2 and UpAxis 1 give the columns (1, 0, 0), (0, 0, -1) and (0, 1,
  // 0), so the file's Y axis becomes the scene's Z axis.
  const basis = new Matrix4().makeBasis(
    getAxis("CoordAxis", 0),
    getAxis("FrontAxis", 1).negate(),
    getAxis("UpAxis", 2),
  );
  // Happens if two settings name the same axis, or if one is outside 0 to 2 and leaves a column of
  // zeros.
  if (basis.determinant() === 0) throw new ErrorImport("The basis vectors have to be linearly independent.");
  return basis.invert();
}
