import { type Matrix4, Vector3, type Vector3Like } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { Face } from "../polygonMesh/face";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import type { IndexTriple } from "../triangulation";
import { getBarycentricCoordinates, getRayTriangleIntersection } from "./triangles";

/** The nearest hit of a ray on a mesh, in the mesh's own space. */
export interface RayCastHit {
  /** The distance from the ray's start, or the largest number when nothing is hit. */
  rayParam: number;
  readonly position: Vector3;
  /** Blended from the corners, so not of unit length. */
  readonly normal: Vector3;
  /** Of the first UV set, in x and y. */
  readonly uv: Vector3;
}

const corners = [new Vector3(), new Vector3(), new Vector3()] as const;

/** Where a ray hits a flat polygon, cut into the given triangles or else into its own; null when it doesn't. */
export function rayCastTriangulatedGeometry(
  start: Vector3Like,
  direction: Vector3Like,
  face: Face,
  triangles: readonly IndexTriple[] = [],
): Vector3 | null {
  const { vertices } = face;
  let hit: number | null = null;
  for (const [a, b, c] of triangles.length > 0 ? triangles : face.getTriangulatedIndices()) {
    const triangle = [vertices[a], vertices[b], vertices[c]] as const;
    hit = getRayTriangleIntersection(start, direction, triangle, 0, Number.MAX_VALUE) ?? hit;
  }
  return hit === null ? null : new Vector3().copy(start).addScaledVector(direction, hit);
}

/** Casts a ray, given in world space, on a mesh; the bounds of the hit are distances in the mesh's own space. */
export function rayCastExportMesh(
  start: Vector3Like,
  direction: Vector3Like,
  geometry: QeltBufferGeometry,
  objectToWorld: Matrix4,
  minParameter: number,
  maxParameter: number,
): RayCastHit {
  const { vertices } = geometry;
  const toObject = objectToWorld.clone().invert();
  const localStart = new Vector3().copy(start).applyMatrix4(toObject);
  const localDirection = new Vector3().copy(direction).transformDirection(toObject);

  const hit: RayCastHit = {
    rayParam: Number.MAX_VALUE,
    position: new Vector3(),
    normal: new Vector3(),
    uv: new Vector3(),
  };
  let nearest = -1;
  for (let triangle = 0; triangle < geometry.getFacesLength(); triangle++) {
    readCorners(vertices, triangle);
    const limit = Math.min(maxParameter, hit.rayParam);
    const parameter = getRayTriangleIntersection(localStart, localDirection, corners, minParameter, limit);
    if (parameter === null || parameter >= hit.rayParam) continue;
    hit.rayParam = parameter;
    nearest = triangle;
  }
  if (nearest < 0) return hit;

  readCorners(vertices, nearest);
  const point = localStart.addScaledVector(localDirection, hit.rayParam);
  const weights = getBarycentricCoordinates(point, ...corners);
  blendCorners(hit.position, vertices, 3, nearest, weights);
  if (geometry.hasNormals()) blendCorners(hit.normal, geometry.normals!, 3, nearest, weights);
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0);
  if (uvs?.length) blendCorners(hit.uv, uvs, 2, nearest, weights);
  return hit;
}

function readCorners(vertices: Float32Array, triangle: number): void {
  for (let i = 0; i < 3; i++) corners[i].fromArray(vertices, 9 * triangle + 3 * i);
}

/** Adds up what an array has at a triangle's corners, by their weights. */
function blendCorners(
  target: Vector3,
  values: Float32Array,
  width: 2 | 3,
  triangle: number,
  weights: Vector3,
): void {
  weights.toArray().forEach((weight, corner) => {
    const i = (3 * triangle + corner) * width;
    target.x += weight * values[i];
    target.y += weight * values[i + 1];
    if (width === 3) target.z += weight * values[i + 2];
  });
}
