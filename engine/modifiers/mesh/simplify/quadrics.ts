import { type Box3, type Matrix4, Vector3, Vector4 } from "../../../core/math";
import { addMatrices, createZeroMatrix } from "../../../core/math/mathHelpers";
import type { Vertex } from "../../../geometry/polygonMesh/vertex";

const point = new Vector4();
const product = new Vector4();

/** A point with a quadric, which sums the squared distances to a set of planes. */
export class VertexWithMatrix<Point extends Vector3 = Vertex> {
  error: number;

  constructor(
    readonly v: Point,
    public q: Matrix4,
  ) {
    this.error = VertexWithMatrix.evaluateError(v, q);
  }

  /** The quadric of the planes of a vertex's faces, all of equal weight. */
  static createMatrix(vertex: Vertex): Matrix4 {
    const quadric = createZeroMatrix();
    for (const face of vertex.faces) {
      const normal = face.getNormal();
      const plane = [normal.x, normal.y, normal.z, -normal.dot(face.vertices[0])];
      for (let i = 0; i < 16; i++) quadric.elements[i] += plane[i >> 2] * plane[i & 3];
    }
    return quadric;
  }

  static evaluateError({ x, y, z }: Vector3, quadric: Matrix4): number {
    return product
      .copy(point.set(x, y, z, 1))
      .applyMatrix4(quadric)
      .dot(point);
  }
}

/** A candidate for a collapse, in which the first vertex stays. */
export class VertexPair {
  readonly pair: readonly [kept: VertexWithMatrix, removed: VertexWithMatrix];
  readonly contractionPoint: VertexWithMatrix<Vector3>;
  binHeapIndex = -1;

  constructor(kept: VertexWithMatrix, removed: VertexWithMatrix, bbox?: Box3) {
    this.pair = [kept, removed];
    this.contractionPoint = VertexPair.getOptimalContractionPoint(kept, removed, bbox);
  }

  /** Where the sum of both quadrics is least, if there is one such point and it lies in the box. */
  static getOptimalContractionPoint(
    a: VertexWithMatrix,
    b: VertexWithMatrix,
    bbox?: Box3,
  ): VertexWithMatrix<Vector3> {
    const quadric = addMatrices(a.q.clone(), b.q);
    const system = quadric.clone();
    const { elements } = system;
    elements[3] = elements[7] = elements[11] = 0;
    elements[15] = 1;
    // The inverse of a singular matrix is all zeros.
    const position = new Vector3().setFromMatrixPosition(system.invert());
    if (elements[15] === 0 || (bbox && !bbox.containsPoint(position))) {
      VertexPair.getOptimalContractionPointFallback(a.v, b.v, position, quadric);
    }
    return new VertexWithMatrix(position, quadric);
  }

  /** The best of the midpoint and the two ends; on a tie, the first of them. */
  static getOptimalContractionPointFallback(a: Vector3, b: Vector3, result: Vector3, quadric: Matrix4): void {
    const { evaluateError } = VertexWithMatrix;
    result.addVectors(a, b).multiplyScalar(0.5);
    for (const end of [a, b])
      if (evaluateError(end, quadric) < evaluateError(result, quadric)) result.copy(end);
  }
}
