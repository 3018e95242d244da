import { Matrix4, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { DeformFrame } from "./deformFrame";

// The loops of all deformers. They hand each corner to a kind in the coordinates of its frame and store what it made of
// them. A corner that extreme settings send to infinity stays where it was.

const ZERO = new Vector3();

const point = new Vector3();
const normal = new Vector3();

export function deformPositions(
  { vertices }: QeltBufferGeometry,
  { origin, orientation }: DeformFrame,
  deform: (point: Vector3) => void,
): void {
  const rotation = new Matrix4().makeRotationFromQuaternion(orientation).elements;
  for (let i = 0; i < vertices.length; i += 3) {
    load(point, vertices, i, rotation, origin);
    deform(point);
    if (isFinitePoint(point)) store(point, vertices, i, rotation, origin);
  }
}

/** A geometry without normals has zero vectors in their place. */
export function deformPositionsAndNormals(
  { vertices, normals }: QeltBufferGeometry,
  { origin, orientation }: DeformFrame,
  deform: (point: Vector3, normal: Vector3) => void,
): void {
  const rotation = new Matrix4().makeRotationFromQuaternion(orientation).elements;
  for (let i = 0; i < vertices.length; i += 3) {
    const hasNormal = normals !== null && i < normals.length;
    if (hasNormal) load(normal, normals, i, rotation, ZERO);
    else normal.set(0, 0, 0);
    load(point, vertices, i, rotation, origin);
    deform(point, normal);
    if (!isFinitePoint(point)) continue;
    store(point, vertices, i, rotation, origin);
    if (hasNormal) store(normal, normals, i, rotation, ZERO);
  }
}

/** Reads a vector into the frame that has the rotation `m`. */
function load(target: Vector3, values: Float32Array, i: number, m: readonly number[], origin: Vector3): void {
  const x = values[i] - origin.x;
  const y = values[i + 1] - origin.y;
  const z = values[i + 2] - origin.z;
  target.x = m[0] * x + m[1] * y + m[2] * z;
  target.y = m[4] * x + m[5] * y + m[6] * z;
  target.z = m[8] * x + m[9] * y + m[10] * z;
}

function store(
  { x, y, z }: Vector3,
  values: Float32Array,
  i: number,
  m: readonly number[],
  origin: Vector3,
): void {
  values[i] = m[0] * x + m[4] * y + m[8] * z + origin.x;
  values[i + 1] = m[1] * x + m[5] * y + m[9] * z + origin.y;
  values[i + 2] = m[2] * x + m[6] * y + m[10] * z + origin.z;
}

/** Whether 32-bit floats can hold the point. */
function isFinitePoint({ x, y, z }: Vector3): boolean {
  return Math.abs(x) + Math.abs(y) + Math.abs(z) < 1e38;
}
