import type { Matrix4 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

/** A copy of a mesh that is deformed again and again, each time from the shape of its source. */
export class DeformedMesh {
  readonly geometry: QeltBufferGeometry;
  private readonly sourceRevision: number;
  /** Set by whoever changes more of the copy than its shape, as UV projections do. */
  needsFullCopy = false;

  constructor(private readonly source: QeltBufferGeometry) {
    this.geometry = source.clone();
    this.sourceRevision = source.getRevision();
  }

  isCopyOf(source: QeltBufferGeometry): boolean {
    return source === this.source && source.getRevision() === this.sourceRevision;
  }

  /** Deforms in the space that the matrix leads to. There is no way back from a flat one, so the mesh then stays as it is. */
  deform(matrix: Matrix4, deform: (geometry: QeltBufferGeometry) => void): void {
    const { geometry } = this;
    this.restore();
    if (matrix.determinant() !== 0) {
      geometry.applyMatrix(matrix);
      deform(geometry);
      geometry.applyMatrix(matrix.clone().invert());
    }
    geometry.markTransformed();
  }

  /** Copies only the arrays that deforming changes: the polygon groups alone would take longer than the deformation. */
  private restore(): void {
    const { geometry, source } = this;
    if (
      this.needsFullCopy ||
      source.hasMorphTargets() ||
      geometry.normals?.length !== source.normals?.length
    ) {
      geometry.copy(source);
      this.needsFullCopy = false;
      return;
    }
    geometry.vertices.set(source.vertices);
    if (source.normals) geometry.normals?.set(source.normals);
    // The renderer may have computed tangents for either of the two.
    if (source.tangents && geometry.tangents?.length === source.tangents.length)
      geometry.tangents.set(source.tangents);
    else geometry.tangents = source.tangents?.slice() ?? null;
  }
}
