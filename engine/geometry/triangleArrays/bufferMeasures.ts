/*
 * Grows a given box around the corners of a triangle buffer, and adds up the areas of its
 * triangles. Points pass through module-level scratch objects, which are overwritten for the next
 * corner or triangle.
 */
import { type Box3, Matrix4, Triangle, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { getSkinMatrix } from "./bufferTransforms";

const point = new Vector3();
const jointMatrix = new Matrix4();
const triangle = new Triangle();

export function getBoundaryBox(
  geometry: QeltBufferGeometry,
  box: Box3,
  matrix?: Matrix4,
  jointMatrices?: readonly Matrix4[] | null,
): Box3 {
  // An empty geometry counts as the origin, to which `matrix` is not applied.
  if (geometry.isEmpty()) return box.expandByPoint(point.set(0, 0, 0));
  const { vertices } = geometry;
  const skin = jointMatrices && geometry.hasJointData() ? jointMatrices : null;
  for (let corner = 0, i = 0; i < vertices.length; corner++, i += 3) {
    point.fromArray(vertices, i);
    // Skinning comes first, so `matrix` moves the corner that is already posed.
    if (skin) point.applyMatrix4(getSkinMatrix(geometry, skin, corner, jointMatrix));
    if (matrix) point.applyMatrix4(matrix);
    box.expandByPoint(point);
  }
  return box;
}

export function getSurfaceArea({ vertices }: QeltBufferGeometry, matrix?: Matrix4 | null): number {
  let area = 0;
  for (let i = 0; i < vertices.length; i += 9) {
    triangle.a.fromArray(vertices, i);
    triangle.b.fromArray(vertices, i + 3);
    triangle.c.fromArray(vertices, i + 6);
    if (matrix) for (const corner of [triangle.a, triangle.b, triangle.c]) corner.applyMatrix4(matrix);
    area += triangle.getArea();
  }
  return area;
}
