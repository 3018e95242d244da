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
  for (let corner = 0; corner < 3; corner++) corners[corner].fromArray(vertices, i + 3 * corner);
}

export function computeTangents(geometry: QeltBufferGeometry, markTransformed: boolean): void {
  const { vertices, normals } = geometry;
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0);
  if (!normals?.length || !uvs?.length) return;
  const size = 4 * geometry.getVerticesLength();
  if (geometry.tangents?.length !== size) geometry.tangents = new Float32Array(size);
  const { tangents } = geometry;
  for (let triangle = 0; triangle < geometry.getFacesLength(); triangle++) {
    readCorners(vertices, 9 * triangle);
    for (let j = 0; j < 3; j++) cornerUvs[j].fromArray(uvs, 6 * triangle + 2 * j);
    for (let j = 0; j < 3; j++) {
      const [k, l] = [(j + 1) % 3, (j + 2) % 3];
      normal.fromArray(normals, 9 * triangle + 3 * j);
      getTangentAtTriangleVertex(
        corners[j],
        corners[k],
        corners[l],
        normal,
        cornerUvs[j],
        cornerUvs[k],
        cornerUvs[l],
        tangent,
      ).toArray(tangents, 12 * triangle + 4 * j);
    }
  }
  if (markTransformed) geometry.markTransformed();
}
