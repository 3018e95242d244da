/*
 * Computes flat normals and per-corner tangents for arrays in which each triangle has its own
 * three corners. Both read the corners into shared scratch vectors, let a helper write its result
 * into another one, and copy that to the output array. Tangents build on stored normals and the
 * first UV set, so those have to be there beforehand.
 */
import { Vector2, Vector3, Vector4 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { getTangentAtTriangleVertex, getTriangleNormal } from "../triangulation";
import type { QeltBufferGeometry } from "./bufferGeometry";

const corners = [new Vector3(), new Vector3(), new Vector3()] as const;
const cornerUvs = [new Vector2(), new Vector2(), new Vector2()] as const;
const normal = new Vector3();
const tangent = new Vector4();

export function computeNormals(geometry: QeltBufferGeometry): void {
  const { vertices } = geometry;
  // A new array replaces the old one, so whoever holds the previous normals keeps their values.
  const normals = new Float32Array(vertices.length);
  for (let i = 0; i < vertices.length; i += 9) setFlatNormal(vertices, normals, i);
  geometry.normals = normals;
  geometry.markTransformed();
}

/** Puts a triangle's own normal on its corners; `i` is where the triangle's values begin. */
export function setFlatNormal(vertices: Float32Array, normals: Float32Array, i: number): void {
  readCorners(vertices, i);
  getTriangleNormal(corners, normal);
  for (let corner = 0; corner < 9; corner += 3) normal.toArray(normals, i + corner);
}

function readCorners(vertices: Float32Array, i: number): void {
  for (let corner = 0; corner < 3; corner++) readVector(corners[corner], vertices, i + 3 * corner);
}

/** `fromArray` and `toArray` see every kind of array in the engine, which makes them slow in loops like these. */
function readVector(target: Vector3, floats: Float32Array, i: number): void {
  target.set(floats[i], floats[i + 1], floats[i + 2]);
}

export function computeTangents(geometry: QeltBufferGeometry, markTransformed: boolean): void {
  const { vertices, normals } = geometry;
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0);
  // Without normals or UVs the geometry stays as it was, revision included.
  if (!normals?.length || !uvs?.length) return;
  const size = 4 * geometry.getVerticesLength();
  // An array of the right size is filled again in place, so its holders see the new tangents.
  if (geometry.tangents?.length !== size) geometry.tangents = new Float32Array(size);
  const { tangents } = geometry;
  for (let triangle = 0; triangle < geometry.getFacesLength(); triangle++) {
    readCorners(vertices, 9 * triangle);
    for (let j = 0, i = 6 * triangle; j < 3; j++, i += 2) cornerUvs[j].set(uvs[i], uvs[i + 1]);
    for (let j = 0; j < 3; j++) {
      // The other two corners follow in winding order: corner 2 goes with 0 and then 1.
      const k = (j + 1) % 3;
      const l = (j + 2) % 3;
      readVector(normal, normals, 9 * triangle + 3 * j);
      getTangentAtTriangleVertex(
        corners[j],
        corners[k],
        corners[l],
        normal,
        cornerUvs[j],
        cornerUvs[k],
        cornerUvs[l],
        tangent,
      );
      // A tangent takes four floats per corner: corner 1 of triangle 2 begins at 24 + 4 = 28.
      const i = 12 * triangle + 4 * j;
      tangents[i] = tangent.x;
      tangents[i + 1] = tangent.y;
      tangents[i + 2] = tangent.z;
      tangents[i + 3] = tangent.w;
    }
  }
  if (markTransformed) geometry.markTransformed();
}
