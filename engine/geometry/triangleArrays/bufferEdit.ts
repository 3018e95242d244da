/*
 * Removes, extracts and merges triangles of geometries that have no index buffer. Removal and
 * extraction first list the old triangles to keep, with a table from old to new triangle numbers;
 * the list drives the copying of the per-corner arrays and the table rewrites the polygon groups.
 * Merging first completes the attributes of its inputs, then joins the arrays end to end and
 * shifts ids and group members so that the parts stay separate.
 */
import { UV_TYPE } from "../geometry";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { type CornerArray, gatherElements, mapCornerArrays } from "./cornerArrays";
import { createValidArrayOfIndices } from "./cornerIndices";

/**
 * Marks a triangle without a new number. It has to be negative, since 0 is a valid triangle
 * number.
 */
const NONE = -1;

/** Gives `target` the per-corner values that `source` has at some triangles, in the order of the triangles. */
function takeTriangles(
  source: QeltBufferGeometry,
  target: QeltBufferGeometry,
  triangles: ArrayLike<number>,
): void {
  mapCornerArrays(source, target, <A extends CornerArray>(array: A, width: number) => {
    // The slice only provides an array of the same type and the right length; its values are
    // overwritten. It is long enough because no triangle is listed twice, so there are never more
    // than the source has.
    const values = array.slice(0, 3 * width * triangles.length) as A;
    // An empty array stands for an absent attribute and has nothing to gather from, so it stays
    // empty.
    return array.length === 0 ? values : gatherElements(array, triangles, 3 * width, values);
  });
}

/** Vertex and UV ids keep their values, so some may no longer occur. */
export function removeFaces(
  geometry: QeltBufferGeometry,
  faceIndices: readonly number[] | null | undefined,
): void {
  if (!faceIndices?.length) return;
  // The table is sized by the old triangle count, so it must be made before the arrays shrink.
  // Naming a triangle twice merely marks it twice.
  const newIndices = new Int32Array(geometry.getFacesLength());
  for (const triangle of faceIndices) newIndices[triangle] = NONE;
  const kept: number[] = [];
  for (let triangle = 0; triangle < newIndices.length; triangle++) {
    // `push` returns the new length, so one less is the new number. With 2, 3 and 4 removed,
    // triangle 5 becomes 2.
    if (newIndices[triangle] !== NONE) newIndices[triangle] = kept.push(triangle) - 1;
  }
  takeTriangles(geometry, geometry, kept);
  if (geometry.triangulations) {
    const groups = geometry.triangulations
      .map((group) => group.map((triangle) => newIndices[triangle]).filter((triangle) => triangle !== NONE))
      .filter((group) => group.length > 0);
    // Groups only matter where at least one joins several triangles, as a triangle in no group is
    // a polygon anyway.
    geometry.triangulations = groups.some((group) => group.length > 1) ? groups : null;
  }
  geometry.markTransformed();
}

/** Fills the new geometry `target` with the polygon groups that `faces` names. */
export function createSubgeometryFromFaces(
  geometry: QeltBufferGeometry,
  faces: ReadonlySet<number>,
  target: QeltBufferGeometry,
): QeltBufferGeometry {
  const newIndices = new Int32Array(geometry.getFacesLength()).fill(NONE);
  const triangles: number[] = [];
  // `faces` holds positions in `triangulations`, not triangle numbers. Filtering keeps the order
  // of the groups, whatever the order of the set.
  const groups = (geometry.triangulations ?? []).filter((_, face) => faces.has(face));
  target.triangulations = groups.map((group) =>
    group.map((triangle) => {
      // Triangles are numbered as the groups mention them; one that is mentioned again keeps its
      // first number and is copied once.
      if (newIndices[triangle] === NONE) newIndices[triangle] = triangles.push(triangle) - 1;
      return newIndices[triangle];
    }),
  );
  takeTriangles(geometry, target, triangles);
  // The copied ids are still those of the whole geometry, so they are renumbered for the new one.
  if (target.vertexIndices) target.vertexIndices = createValidArrayOfIndices(target.vertexIndices);
  for (const [type, indices] of target.uvIndices)
    target.uvIndices.set(type, createValidArrayOfIndices(indices));
  // Default weights belong to morph targets, not corners, so the copying of corner arrays doesn't
  // cover them. Spreading them gives the target a list of its own.
  target.morphWeights = [...geometry.morphWeights];
  return target;
}

type Geometries = readonly QeltBufferGeometry[];

/**
 * Writes into the input geometries too, where they lack normals, UVs or tangents. Joints and morph
 * targets of the inputs are not carried over.
 */
export function mergeGeometries(result: QeltBufferGeometry, geometries: Geometries): void {
  const uvTypes: UV_TYPE[] = [UV_TYPE.TEXCOORD0];
  // One part with second UVs is enough to give them to all, since a merged array needs values for
  // every corner.
  if (geometries.some((geometry) => geometry.hasUVs(UV_TYPE.TEXCOORD1))) uvTypes.push(UV_TYPE.TEXCOORD1);
  for (const geometry of geometries) {
    if (!geometry.hasNormals()) geometry.computeNormals();
    for (const type of uvTypes) if (!geometry.hasUVs(type)) geometry.computeDefaultUvs(type);
    // Tangents depend on normals and UVs, so they come last.
    if (!geometry.hasTangents()) geometry.computeTangents();
  }

  result.vertices = mergeValues(geometries, 3, (geometry) => geometry.vertices);
  result.normals = mergeValues(geometries, 3, (geometry) => geometry.normals);
  result.tangents = mergeValues(geometries, 4, (geometry) => geometry.tangents);
  result.vertexIndices = mergeIds(geometries, (geometry) => geometry.vertexIndices);
  for (const type of uvTypes) {
    result.uvs.set(
      type,
      mergeValues(geometries, 2, (geometry) => geometry.uvs.get(type)),
    );
    result.uvIndices.set(
      type,
      mergeIds(geometries, (geometry) => geometry.uvIndices.get(type)),
    );
  }
  let firstTriangle = 0;
  result.triangulations = [];
  for (const geometry of geometries) {
    for (const group of geometry.triangulations ?? [])
      result.triangulations.push(group.map((triangle) => triangle + firstTriangle));
    // Group members are triangle numbers within their own geometry, so they move up by the
    // triangles of all earlier ones.
    firstTriangle += geometry.getFacesLength();
  }
}

type Getter<A> = (geometry: QeltBufferGeometry) => A | null | undefined;

function countCorners(geometries: Geometries): number {
  return geometries.reduce((count, geometry) => count + geometry.getVerticesLength(), 0);
}

function mergeValues(geometries: Geometries, width: number, getValues: Getter<Float32Array>): Float32Array {
  const merged = new Float32Array(width * countCorners(geometries));
  let corner = 0;
  for (const geometry of geometries) {
    // The offset follows the corner count rather than the length of the values, so a part without
    // values leaves zeros and later parts stay aligned.
    merged.set(getValues(geometry) ?? [], width * corner);
    corner += geometry.getVerticesLength();
  }
  return merged;
}

/**
 * Joins ids and keeps those of different geometries apart. A geometry's ids can lie above its number of corners, as
 * after a removal of triangles, so its successor's begin above all that were used so far.
 */
function mergeIds(geometries: Geometries, getIds: Getter<Uint32Array>): Uint32Array {
  const merged = new Uint32Array(countCorners(geometries));
  let corner = 0;
  let nextId = 0;
  for (const geometry of geometries) {
    const ids = getIds(geometry);
    // The shift is at least the number of corners before this part and lies above every id in use.
    // After 3 corners with the ids 3, 4 and 5 it is 6, not 3.
    const shift = Math.max(corner, nextId);
    const count = geometry.getVerticesLength();
    for (let i = 0; i < count; i++) {
      // Without ids, each corner becomes a vertex of its own.
      const id = (ids?.length ? ids[i] : i) + shift;
      merged[corner + i] = id;
      if (id >= nextId) nextId = id + 1;
    }
    corner += count;
  }
  return merged;
}
