import { Matrix3, type Matrix4 } from "../../core/math";
import { getSubMatrix3, matricesEqual } from "../../core/math/mathHelpers";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { transformPoints, transformUnitVectors } from "../../geometry/triangleArrays/bufferTransforms";
import { toDenseIndices } from "../../geometry/triangleArrays/cornerIndices";

type Deform = (geometry: QeltBufferGeometry) => void;

/**
 * A copy of a mesh that is deformed again and again, each time from the shape of its source and in the space that a matrix
 * leads to. A singular matrix has no inverse: the mesh then keeps its shape.
 */
export class DeformedMesh {
  readonly geometry: QeltBufferGeometry;
  /** Set by whoever changes more of the copy than its shape, as UV projections do. */
  needsFullCopy = false;
  private readonly sourceRevision: number;
  private sharedVertices: SharedVertices | null = null;

  constructor(private readonly source: QeltBufferGeometry) {
    this.geometry = source.clone();
    this.sourceRevision = source.getRevision();
  }

  isCopyOf(source: QeltBufferGeometry): boolean {
    return source === this.source && source.getRevision() === this.sourceRevision;
  }

  /** For deformations of positions and normals. Morph targets and the winding come back as they were. */
  deformCorners(matrix: Matrix4, deform: Deform): void {
    const { geometry, source } = this;
    this.undoOtherChanges();
    geometry.vertices.set(source.vertices);
    if (source.normals?.length) geometry.normals?.set(source.normals);
    if (matrix.determinant() !== 0) {
      const shape = Object.assign(new QeltBufferGeometry(), {
        vertices: geometry.vertices,
        normals: geometry.normals,
      });
      shape.applyMatrix(matrix);
      deform(shape);
      shape.applyMatrix(matrix.clone().invert());
    }
    this.finish();
  }

  /** For deformations of positions alone, which move each vertex once. Normals are smoothed in the matrix's space. */
  deformVertices(matrix: Matrix4, deform: Deform, smoothThreshold: number): void {
    const { geometry, source } = this;
    if (!source.hasVertexIndices() || matrix.determinant() === 0) {
      this.deformCorners(matrix, deform);
      return;
    }
    this.undoOtherChanges();
    this.sharedVertices ??= new SharedVertices(source);
    const points = this.sharedVertices.reset();
    transformPoints(points.vertices, matrix);
    deform(points);
    const isRigid = matricesEqual(
      getSubMatrix3(matrix).transpose().multiply(getSubMatrix3(matrix)),
      new Matrix3(),
    );
    if (!isRigid) this.smoothBeforeReturning(this.sharedVertices, matrix, smoothThreshold);
    transformPoints(points.vertices, matrix.clone().invert());
    this.sharedVertices.writeCorners(geometry);
    if (isRigid) geometry.computeSmoothNormals(smoothThreshold); // its angles and areas are the same in both spaces
    this.finish();
  }

  private finish(): void {
    this.geometry.tangents = null; // those of the former shape; materials that need them have them computed
    this.geometry.markTransformed();
  }

  private smoothBeforeReturning(vertices: SharedVertices, matrix: Matrix4, smoothThreshold: number): void {
    const { geometry } = this;
    vertices.writeCorners(geometry);
    geometry.computeSmoothNormals(smoothThreshold);
    // The winding wasn't reversed on the way through a mirror, so the normals point inward.
    const back = getSubMatrix3(matrix).transpose().multiplyScalar(Math.sign(matrix.determinant()));
    if (geometry.normals) transformUnitVectors(geometry.normals, 3, back);
  }

  /** Otherwise only the shape is rewritten: copying the polygon groups alone takes longer than deforming. */
  private undoOtherChanges(): void {
    const { geometry, source } = this;
    // A source gains vertex ids, without a new revision, when it is first read as polygons.
    if (this.needsFullCopy || geometry.hasVertexIndices() !== source.hasVertexIndices())
      geometry.copy(source);
    this.needsFullCopy = false;
  }
}

/** The positions of a mesh by vertex id. A vertex has about six corners. */
class SharedVertices {
  private readonly points = new QeltBufferGeometry();
  private readonly original: Float32Array;
  private readonly indices: ArrayLike<number>;

  constructor({ vertices, vertexIndices }: QeltBufferGeometry) {
    const { indices, count } = toDenseIndices(vertexIndices ?? []);
    this.indices = indices;
    this.original = new Float32Array(3 * count);
    for (let i = 0; i < 3 * indices.length; i++)
      this.original[3 * indices[(i / 3) | 0] + (i % 3)] = vertices[i];
    this.points.vertices = this.original.slice();
  }

  /** Returns the undeformed positions, to be changed in place. */
  reset(): QeltBufferGeometry {
    this.points.vertices.set(this.original);
    return this.points;
  }

  writeCorners({ vertices }: QeltBufferGeometry): void {
    const { indices } = this;
    const points = this.points.vertices;
    for (let corner = 0, to = 0; corner < indices.length; corner++, to += 3) {
      const from = 3 * indices[corner];
      vertices[to] = points[from];
      vertices[to + 1] = points[from + 1];
      vertices[to + 2] = points[from + 2];
    }
  }
}
