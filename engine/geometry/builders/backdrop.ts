import { Vector3 } from "../../core/math";
import { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { MeshDraft } from "./meshDraft";
import { limitSegments, ratio, type ShapeOptions, toCount, toSize } from "./shapeParameters";

export interface BackdropOptions extends ShapeOptions {
  /** Of the floor, along x, up to where its line meets the wall's. */
  readonly width: number;
  /** Along y. */
  readonly length: number;
  /** Of the wall, beyond the curve. */
  readonly height: number;
  /** How much of the floor, and of the wall's line, the curve replaces. */
  readonly offset: number;
  /** Between floor and wall, in radians. */
  readonly angle: number;
  readonly segments: number;
}

/** A floor that curves into a wall at its +x end, with UVs unless they are turned off. */
export function createBackdropPlanes(options: BackdropOptions): QeltBufferGeometry {
  const [width, length, height] = [options.width, options.length, options.height].map(toSize);
  const offset = toSize(Math.max(options.offset, 0));
  const angle = Number.isFinite(options.angle) ? options.angle : Math.PI / 2;
  const [segments] = limitSegments([offset > 0 ? toCount(options.segments) : 0], (count) => 2 * (count + 2));

  const fold = new Vector3(width / 2, 0, 0);
  const floor = new Vector3(1, 0, 0);
  const wall = new Vector3(-Math.cos(angle), 0, Math.sin(angle));
  /** A cubic Bézier curve whose control points lie `offset` and half of that before and after the fold. */
  const curve = Array.from({ length: segments + 1 }, (_, i) => {
    const t = ratio(i, segments);
    const s = 1 - t;
    const position = fold
      .clone()
      .addScaledVector(floor, -offset * (s ** 3 + 1.5 * s * s * t))
      .addScaledVector(wall, offset * (1.5 * s * t * t + t ** 3));
    const tangent = floor.clone().multiplyScalar(s * s + 2 * s * t);
    return { position, normal: getNormal(tangent.addScaledVector(wall, 2 * s * t + t * t)) };
  });
  const curveLength = curve.reduce(
    (sum, { position }, i) => sum + position.distanceTo(curve[Math.max(i - 1, 0)].position),
    0,
  );

  const draft = new MeshDraft(2 * (segments + 3), 2 * (segments + 2));
  const addStation = (position: Vector3, normal: Vector3, v: number) => {
    const near = draft.addPoint(position.setY(-length / 2), normal, 1, v);
    const far = draft.addPoint(position.setY(length / 2), normal, 0, v);
    if (near > 0) draft.addTrianglePair([near - 2, far, far - 2], [near - 2, near, far]);
  };
  addStation(new Vector3(-width / 2, 0, 0), getNormal(floor), 0);
  curve.forEach(({ position, normal }, i) => {
    const along = width - offset + curveLength * ratio(i, segments);
    addStation(position, normal, ratio(along, width - offset + curveLength + height));
  });
  const wallNormal = getNormal(wall);
  addStation(curve[segments].position.addScaledVector(wall, height), wallNormal, 1);

  const geometry = draft.createGeometry({ normals: "own", uvIds: "raw" }, options.createUVs ?? true);
  // Without a curve the wall shares its lower corners with the floor, but not their normal.
  const normals = geometry.normals!;
  for (let i = normals.length - 18; i < normals.length; i += 3) wallNormal.toArray(normals, i);
  return geometry;
}

function getNormal(tangent: Vector3): Vector3 {
  return new Vector3(-tangent.z, 0, tangent.x).normalize();
}

// biome-ignore format: one point per row
const PYRAMID_POINTS = [
  0.5, 0.5, 0,
  -0.5, 0.5, 0,
  -0.5, -0.5, 0,
  0.5, -0.5, 0,
  0, 0, 1,
];
const PYRAMID_CORNERS = [0, 1, 2, 0, 2, 3, 2, 3, 4, 3, 0, 4, 0, 1, 4, 1, 2, 4];

/** Despite its name a square pyramid, of unit size, on the plane z = 0. Its base faces the apex. */
export function createTetrahedron(): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  geometry.setFromIndexedBuffers(PYRAMID_POINTS, PYRAMID_CORNERS, null, new Map());
  geometry.triangulations = [[0, 1], [2], [3], [4], [5]];
  geometry.computeNormals();
  return geometry;
}
