/*
 * Changes a geometry's corner arrays in place: by one matrix for the whole mesh, by a blend of
 * joint matrices for each corner, or by weighted morph offsets. Positions take the full matrix,
 * tangents its linear part, and normals the inverse transpose. Morph targets have to be applied
 * before joint transforms, which don't turn the offsets. The functions that take a whole geometry
 * mark it as transformed once its arrays are changed.
 */
import { type Matrix3, Matrix4, Vector3 } from "../../core/math";
import { getSubMatrix3, isIdentity } from "../../core/math/mathHelpers";
import type { QeltBufferGeometry } from "./bufferGeometry";

/**
 * Scratch object shared by the functions below. Each use reads, changes and writes back in one
 * chain, so no value may be expected to survive a call.
 */
const vector = new Vector3();

export function applyMatrix(geometry: QeltBufferGeometry, matrix: Matrix4): void {
  // Leaves early, without marking the geometry as transformed.
  if (isIdentity(matrix)) return;
  const linear = getSubMatrix3(matrix);
  const normalMatrix = getNormalMatrix(matrix);
  const { vertices, normals, tangents } = geometry;
  transformPoints(vertices, matrix);
  if (normals) transformUnitVectors(normals, 3, normalMatrix);
  if (tangents) transformUnitVectors(tangents, 4, linear);
  // Morph targets hold offsets, not places: translation must not touch them, and their length
  // matters, so they aren't normalized.
  for (const target of geometry.morphTargets) {
    transformVectors(target.positions, 3, linear);
    if (target.normals) transformVectors(target.normals, 3, normalMatrix);
    if (target.tangents) transformVectors(target.tangents, 4, linear);
  }
  // A mirroring matrix, such as a scale by (-1, 1, 1) with determinant -1, reverses the winding of
  // the triangles; flipping makes up for it.
  if (matrix.determinant() < 0) geometry.flipFaceOrientation();
  geometry.markTransformed();
}

/** Uses plain numbers, since vector objects take several times as long. */
export function transformPoints(points: Float32Array, { elements: m }: Matrix4): void {
  for (let i = 0; i < points.length; i += 3) {
    const x = points[i];
    const y = points[i + 1];
    const z = points[i + 2];
    // The elements are stored by column, with the translation in 12 to 14. For an affine matrix
    // the divisor is 1; only a projection makes it vary.
    const w = 1 / (m[3] * x + m[7] * y + m[11] * z + m[15]);
    points[i] = (m[0] * x + m[4] * y + m[8] * z + m[12]) * w;
    points[i + 1] = (m[1] * x + m[5] * y + m[9] * z + m[13]) * w;
    points[i + 2] = (m[2] * x + m[6] * y + m[10] * z + m[14]) * w;
  }
}

function transformVectors(values: Float32Array, width: number, matrix: Matrix3): void {
  for (let i = 0; i < values.length; i += width) {
    vector.fromArray(values, i).applyMatrix3(matrix).toArray(values, i);
  }
}

/**
 * With width 4 only the first three numbers of each entry are turned and normalized; the fourth, a
 * tangent's sign, stays as it is.
 */
export function transformUnitVectors(values: Float32Array, width: number, matrix: Matrix3): void {
  for (let i = 0; i < values.length; i += width) transformUnitVector(values, i, matrix);
}

function transformUnitVector(values: Float32Array, i: number, matrix: Matrix3): void {
  vector.fromArray(values, i).applyMatrix3(matrix).normalize().toArray(values, i);
}

/**
 * Keeps normals perpendicular under uneven scaling. A scale by (2, 1, 1) turns the surface
 * direction (1, -1, 0) into (2, -1, 0) and the normal (1, 1, 0) into (0.5, 1, 0), whose dot
 * product is still 0. The clone protects the caller's matrix from the inversion.
 */
function getNormalMatrix(matrix: Matrix4): Matrix3 {
  return getSubMatrix3(matrix.clone().invert()).transpose();
}

/** The corner's joint matrices, each times its weight, added up. */
export function getJointMatrix(
  { joints, jointWeights }: QeltBufferGeometry,
  jointMatrices: readonly Matrix4[],
  corner: number,
  target = new Matrix4(),
): Matrix4 {
  // `sum` is the target's own array, so a reused target is cleared first, and without joint data
  // the result is all zeros.
  const sum = target.elements.fill(0);
  if (!joints || !jointWeights) return target;
  for (let i = 4 * corner; i < 4 * corner + 4; i++) {
    const matrix = jointMatrices[joints[i]];
    if (!matrix) continue; // a damaged skin, which must not keep the scene from being drawn
    // Weights 0.75 and 0.25 with x translations 4 and 8 give 0.75 * 4 + 0.25 * 8 = 5.
    for (let k = 0; k < 16; k++) sum[k] += jointWeights[i] * matrix.elements[k];
  }
  return target;
}

/** What moves a corner when it is drawn: its joint matrix or, without any weight, that of its first joint. */
export function getSkinMatrix(
  geometry: QeltBufferGeometry,
  jointMatrices: readonly Matrix4[],
  corner: number,
  target = new Matrix4(),
): Matrix4 {
  getJointMatrix(geometry, jointMatrices, corner, target);
  if (target.elements[15] !== 0) return target; // joint matrices are affine, so this is the sum of the weights
  // Without joints matrix 0 is used, and without any matrix the corner stays where it is.
  const first = jointMatrices[geometry.joints?.[4 * corner] ?? 0];
  return first ? target.copy(first) : target.identity();
}

export function applyJointTransforms(geometry: QeltBufferGeometry, jointMatrices: readonly Matrix4[]): void {
  if (!geometry.hasJointData()) {
    console.error("Trying to apply joint transforms on geometry without joint indices or weights");
    return;
  }
  // Checked for all corners before the first one moves, so that a refused call leaves the geometry
  // unchanged.
  if (geometry.joints?.some((joint) => joint >= jointMatrices.length)) {
    console.error("Joint index higher than count of provided matrices, aborting apply joint transform");
    return;
  }
  const { vertices, normals, tangents } = geometry;
  const matrix = new Matrix4();
  for (let corner = 0; corner < geometry.getVerticesLength(); corner++) {
    getSkinMatrix(geometry, jointMatrices, corner, matrix);
    const i = 3 * corner;
    vector.fromArray(vertices, i).applyMatrix4(matrix).toArray(vertices, i);
    // The matrix can differ from corner to corner, so the normal matrix is derived anew each time.
    if (normals?.length) transformUnitVector(normals, i, getNormalMatrix(matrix));
    if (tangents?.length) transformUnitVector(tangents, 4 * corner, getSubMatrix3(matrix));
  }
  geometry.markTransformed();
}

/** Moves the corners by the weighted targets, which are gone then. */
export function applyMorphTargets(geometry: QeltBufferGeometry, weights: readonly number[]): void {
  const { vertices, normals, morphTargets } = geometry;
  for (const [target, { positions, normals: turns }] of morphTargets.entries()) {
    // A target without a weight counts as 0 and moves nothing.
    const weight = weights[target] ?? 0;
    for (let i = 0; i < positions.length; i++) vertices[i] += weight * positions[i];
    if (normals?.length && turns) for (let i = 0; i < turns.length; i++) normals[i] += weight * turns[i];
  }
  // Adding offsets changes the length of normals, so they are normalized once, after the last
  // target.
  if (normals)
    for (let i = 0; i < normals.length; i += 3) vector.fromArray(normals, i).normalize().toArray(normals, i);
  geometry.morphTargets = [];
  geometry.morphWeights = [];
  geometry.markTransformed();
}
