import { type Box3, Quaternion, Vector3 } from "../../core/math";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { HelperObjectBaseClass } from "./helperObjectBaseClass";

/** The size of a cage that has nothing to fit. */
const DEFAULT_SIZE = 100;

/** The corners of the four walls of a unit cube, as x, y and z digits. Their outlines are all twelve edges. */
const WALLS = [
  ["000", "100", "101", "001"],
  ["010", "110", "111", "011"],
  ["000", "010", "011", "001"],
  ["100", "110", "111", "101"],
];

let sharedGeometry: QeltBufferGeometry | null = null;

/** The cage of a deformer: a unit cube around its origin, whose transform places and sizes the deformation. */
export class SelectableHelperDeformableBox extends HelperObjectBaseClass {
  /** The segments of each edge, which let it show the deformation. */
  static readonly segments = 30;

  /** All cages share it. */
  getGeometry(): QeltBufferGeometry {
    sharedGeometry ??= createCage(SelectableHelperDeformableBox.segments);
    return sharedGeometry;
  }

  resetToBBox(box: Box3, uniformScale = false): void {
    const size = box.getSize(new Vector3());
    if (size.lengthSq() === 0) {
      this.setScale(size.setScalar(DEFAULT_SIZE));
      return;
    }
    this.setPosition(box.getCenter(new Vector3()));
    this.setOrientation(new Quaternion());
    this.setScale(uniformScale ? size.setScalar(Math.max(size.x, size.y, size.z)) : size);
  }
}

function createCage(segments: number): QeltBufferGeometry {
  const mesh = new StructuredGeometry();
  const vertices = new Map<string, Vertex>();
  /** The coordinates count segments, so that walls find the vertices that they share. */
  const getVertex = (steps: number[]) => {
    const vertex = vertices.get(String(steps)) ?? new Vertex(...steps.map((step) => step / segments - 0.5));
    if (!vertices.has(String(steps))) mesh.addVertex(null, vertex);
    vertices.set(String(steps), vertex);
    return vertex;
  };
  for (const wall of WALLS) {
    const corners = wall.map((digits) => Array.from(digits, Number));
    const outline = corners.flatMap((from, corner) => {
      const to = corners[(corner + 1) % corners.length];
      return Array.from({ length: segments }, (_, i) =>
        getVertex(from.map((start, axis) => start * segments + (to[axis] - start) * (i + 1))),
      );
    });
    mesh.addFaceFromVertices(null, outline);
  }
  return structuredGeometryToBuffer(mesh);
}
