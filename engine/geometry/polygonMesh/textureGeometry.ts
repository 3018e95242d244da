import type { Recorder } from "../../core/undoRedo";
import type { GeometryStats } from "../geometry";
import { TextureGeometryCopyMaps } from "./copyMaps";
import type { Face } from "./face";
import { StructuredGeometryTemplate } from "./structuredGeometryTemplate";

/**
 * One UV set of a polygon mesh, as a flat mesh with u in x and v in y. Each face belongs to a face of the polygon
 * mesh, corner for corner; vertices and edges are shared where the layout is continuous, so seams show as borders.
 */
export class TextureGeometry extends StructuredGeometryTemplate {
  clone(): TextureGeometry {
    const clone = new TextureGeometry();
    clone.copy(this);
    return clone;
  }

  copy(other: TextureGeometry): void {
    this.copyElements(new TextureGeometryCopyMaps(other).elements);
    this.markTransformed();
  }

  /** Removes a face with the edges and vertices that no other face uses. */
  override removeFace(undoredo: Recorder, face: Face): void {
    if (!this.facesSet.has(face)) return;
    super.removeFace(undoredo, face);
    for (const edge of face.edges) if (edge.faces.length === 0) this.removeEdge(undoredo, edge);
  }

  hasUVs(): boolean {
    return false;
  }

  applyUVTransform(): void {}

  /** UV meshes don't count in statistics. */
  getStats(): GeometryStats {
    return { vertexCount: 0, edgeCount: 0, faceCount: 0 };
  }
}
