/*
 * Turns two triangle meshes into polygons over shared points, has computeBoolean cut them, and
 * fans the polygons that remain back into triangles. Which corners belong together is told by the
 * identity of the Vector3 objects: createMeshSet makes one per vertex id, and createFromMeshSet
 * numbers the objects that come back.
 */
import { Matrix4, Vector3 } from "../../../core/math";
import { UV_TYPE } from "../../../geometry/geometry";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { BOOL_OPS } from "../boolean/boolOps";
import { computeBoolean, type MeshSet } from "./meshSet";

/**
 * Combines two meshes in A's space. Either may be a flat sheet. With an empty operand, the result is one of the operands
 * itself; otherwise both gain vertex ids.
 */
export function getBooleanedGeometry(
  a: QeltBufferGeometry,
  b: QeltBufferGeometry,
  operation: BOOL_OPS,
  matrixA = new Matrix4(),
  matrixB = new Matrix4(),
): QeltBufferGeometry {
  if (a.isEmpty() || b.isEmpty()) {
    if (operation === BOOL_OPS.UNION) return a.isEmpty() ? b : a;
    if (operation === BOOL_OPS.INTERSECTION) return a.isEmpty() ? a : b;
    return operation === BOOL_OPS.A_MINUS_B ? a : b;
  }
  const bToA = matrixA.clone().invert().multiply(matrixB);
  return createFromMeshSet(computeBoolean(createMeshSet(a), createMeshSet(b, bToA), operation));
}

/** One polygon a triangle, since polygon groups need be neither flat nor convex. */
function createMeshSet(geometry: QeltBufferGeometry, matrix = new Matrix4()): MeshSet {
  if (!geometry.vertices.every(Number.isFinite)) throw new Error("invalid vertex data");
  geometry.createVertexIndices();
  const [positions, ids] = QeltBufferGeometry.reduceArrayUsingIndices(
    geometry.vertexIndices ?? [],
    geometry.vertices,
    3,
  );
  const points = Array.from({ length: positions.length / 3 }, (_, id) =>
    new Vector3().fromArray(positions, 3 * id).applyMatrix4(matrix),
  );
  // A mirroring matrix, such as a scale of (-1, 1, 1) with determinant -1, would turn the faces
  // inside out, so their corners are then taken in reverse.
  const order = matrix.determinant() < 0 ? [2, 1, 0] : [0, 1, 2];
  return Array.from({ length: ids.length / 3 }, (_, triangle) =>
    order.map((corner) => points[ids[3 * triangle + corner]]),
  );
}

function createFromMeshSet(polygons: MeshSet): QeltBufferGeometry {
  const corners: Vector3[] = [];
  const geometry = new QeltBufferGeometry();
  geometry.triangulations = [];
  for (const polygon of polygons) {
    // push returns the new length, so a third of it less 1 is the index of the triangle just
    // added. A first polygon of four points gives the triangles 0-1-2 and 0-2-3 and the group [0,
    // 1].
    const group = polygon.slice(2).map((point, i) => corners.push(polygon[0], polygon[i + 1], point) / 3 - 1);
    geometry.triangulations.push(group);
  }
  // Ids go by object, not by coordinates.
  const ids = new Map(Array.from(new Set(corners), (point, id) => [point, id]));
  geometry.vertices = Float32Array.from(corners.flatMap((point) => point.toArray()));
  geometry.vertexIndices = Uint32Array.from(corners, (point) => ids.get(point) as number);
  geometry.computeNormals();
  geometry.computeDefaultUvs(UV_TYPE.TEXCOORD0);
  return geometry;
}
