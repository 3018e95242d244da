import type { BakedShape, FlattenedGeometryBake, GeometryBake } from "../../../core/model/geometryBake";
import { weldPointsOnTheSamePosition } from "../../../geometry/edits/cleanUp";
import type { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import { createPiece, getLeafGeometry, type Piece } from "../../piece";
import { copyAsSurface } from "../polygonCopies";
import { MeshSimplificator } from "./meshSimplificator";
import { type RemovedPoint, revertVerts } from "./removedPoint";
import type { SimplifySettings } from "./simplify";
import { SimplifyImpl } from "./simplifyImpl";

interface Parameters {
  readonly original: GeometryBake<BakedShape>;
  readonly simplifiedGeometry: StructuredGeometry;
  /** Made when it is needed, and again after collapses were undone. */
  simplificator: MeshSimplificator | null;
  /** The collapses so far, oldest first. */
  removedPoints: RemovedPoint[];
}

/** The incremental simplifier: each mesh keeps its collapses, and gains or undoes some when its target changes. */
export class OldSimplifyImpl extends SimplifyImpl<Parameters> {
  protected prepare(leaf: FlattenedGeometryBake<BakedShape>, { weldPoints }: SimplifySettings): Parameters {
    const mesh = copyAsSurface(getLeafGeometry(leaf));
    if (weldPoints) weldPointsOnTheSamePosition(mesh);
    mesh.applyMatrix(leaf.matrix);
    return { original: leaf.original, simplifiedGeometry: mesh, simplificator: null, removedPoints: [] };
  }

  /** The fraction is of all vertices but three. */
  protected simplifySource(source: Parameters, fraction: number): Piece {
    const { simplifiedGeometry: mesh, removedPoints } = source;
    const done = removedPoints.length;
    const more = Math.round(fraction * (done + mesh.verticesSet.size - 3)) - done;
    if (more > 0) {
      source.simplificator ??= new MeshSimplificator(mesh);
      source.removedPoints = removedPoints.concat(source.simplificator.simplifyMesh(more));
    } else if (more < 0) {
      revertVerts(mesh, removedPoints, -more);
      source.removedPoints = removedPoints.slice(0, more);
      source.simplificator = null;
    }
    return createPiece(source.original, mesh);
  }
}
