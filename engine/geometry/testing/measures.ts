import { Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";

export function getTriangles({ vertices }: QeltBufferGeometry): Vector3[][] {
  return Array.from({ length: vertices.length / 9 }, (_, triangle) =>
    [0, 3, 6].map((corner) => new Vector3().fromArray(vertices, 9 * triangle + corner)),
  );
}

/** Positive for a closed surface that faces outward. */
export function getVolume(geometry: QeltBufferGeometry): number {
  return getTriangles(geometry).reduce((sum, [a, b, c]) => sum + a.dot(b.cross(c)) / 6, 0);
}

/** The sides of triangles, by vertex ids, that no triangle runs along the other way. */
export function countOpenEdges({ vertexIndices }: QeltBufferGeometry): number {
  const ids = [...vertexIndices!];
  const sides = ids.map((id, corner) => [id, ids[corner % 3 === 2 ? corner - 2 : corner + 1]]);
  const keys = new Set(sides.map(String));
  return sides.filter(([a, b]) => !keys.has(String([b, a]))).length + sides.length - keys.size;
}

export const rounded = (values: Iterable<number>, digits = 3) =>
  Array.from(values, (value) => +value.toFixed(digits) + 0);

/** The lowest and then the highest x, y and z. */
export function getBounds(geometry: Pick<QeltBufferGeometry, "getBoundaryBox">): number[] {
  const { min, max } = geometry.getBoundaryBox();
  return rounded([...min, ...max]);
}

/** The lowest and then the highest u and v. */
export function getUvBounds(geometry: QeltBufferGeometry): number[] {
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0)!;
  const axes = [0, 1].map((axis) => uvs.filter((_, i) => i % 2 === axis).sort());
  return rounded([...axes.map((values) => values[0]), ...axes.map((values) => values.at(-1)!)]);
}

export function isFinitePerCorner({ vertices, normals, uvs }: QeltBufferGeometry): boolean {
  return [vertices, normals ?? [], ...uvs.values()].every((values) => values.every(Number.isFinite));
}
