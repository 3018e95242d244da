import type { Vector3, Vector3Like } from "../../core/math";

/**
 * The normals of a face as x, y, z for each corner, or once for all corners. They take a third of the memory of
 * vectors, and are never modified, so faces can share them.
 */
export type PackedNormals = readonly number[];

/** All faces of UV meshes have one of these. */
const UP: PackedNormals = [0, 0, 1];
const DOWN: PackedNormals = [0, 0, -1];

export function packNormal({ x, y, z }: Vector3Like): PackedNormals {
  if (x === 0 && y === 0 && Math.abs(z) === 1) return z > 0 ? UP : DOWN;
  return [x, y, z];
}

export function packNormals(normals: readonly Vector3Like[]): PackedNormals {
  const packed = new Array<number>(3 * normals.length); // `push` would over-allocate
  for (let corner = 0; corner < normals.length; corner++) {
    const { x, y, z } = normals[corner];
    packed[3 * corner] = x;
    packed[3 * corner + 1] = y;
    packed[3 * corner + 2] = z;
  }
  return packed;
}

export function unpackNormal(packed: PackedNormals, corner: number, target: Vector3): Vector3 {
  return target.fromArray(packed, packed.length === 3 ? 0 : 3 * corner);
}
