import { Matrix3, Matrix4, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { DeformFrame } from "./deformFrame";

// The loops of all deformers. They hand each corner to a kind in the coordinates of its frame and store what it made of
// them. A corner that extreme settings send to infinity stays where it was.

const point = new Vector3();
const normal = new Vector3();

export function deformPositions(
  { vertices }: QeltBufferGeometry,
  frame: DeformFrame,
  deform: (point: Vector3) => void,
): void {
  const { origin } = frame;
  const { toFrame, fromFrame } = getRotations(frame);
  for (let i = 0; i < vertices.length; i += 3) {
    deform(point.fromArray(vertices, i).sub(origin).applyMatrix3(toFrame));
    if (isFinitePoint(point)) point.applyMatrix3(fromFrame).add(origin).toArray(vertices, i);
  }
}

/** A geometry without normals has zero vectors in their place. */
export function deformPositionsAndNormals(
  { vertices, normals }: QeltBufferGeometry,
  frame: DeformFrame,
  deform: (point: Vector3, normal: Vector3) => void,
): void {
  const { origin } = frame;
  const { toFrame, fromFrame } = getRotations(frame);
  for (let i = 0; i < vertices.length; i += 3) {
    const hasNormal = normals !== null && i < normals.length;
    if (hasNormal) normal.fromArray(normals, i).applyMatrix3(toFrame);
    else normal.set(0, 0, 0);
    deform(point.fromArray(vertices, i).sub(origin).applyMatrix3(toFrame), normal);
    if (!isFinitePoint(point)) continue;
    point.applyMatrix3(fromFrame).add(origin).toArray(vertices, i);
    if (hasNormal) normal.applyMatrix3(fromFrame).toArray(normals, i);
  }
}

function getRotations({ orientation }: DeformFrame) {
  const fromFrame = new Matrix3().setFromMatrix4(new Matrix4().makeRotationFromQuaternion(orientation));
  return { fromFrame, toFrame: fromFrame.clone().transpose() };
}

/** Whether 32-bit floats can hold the point. */
function isFinitePoint(point: Vector3): boolean {
  return point.manhattanLength() < 1e38;
}
