/*
 * Stands in for a strip at a corner, with no edge or faces of its own. The constructor fills just
 * the left pair of nodes, so there is one row of vertices, at the start, and no quads. Placing it
 * adds that row to the mesh, where the corner later welds its patch to it.
 */
import type { Vector3 } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { BeveledEdge, type BevelShape } from "./beveledEdge";
import { type GapSide, getGapProfiles } from "./profiles";

/** A profile without a strip. It fills a concave gap between two strips, so that the corner has a profile on every side. */
export class BeveledEdgeFake extends BeveledEdge {
  readonly direction: Vector3;

  constructor(
    readonly top: GapSide,
    readonly bottom: GapSide,
    geometry: StructuredGeometry,
    shape: BevelShape,
  ) {
    super(null, geometry, shape);
    this.leftTopMoveNode = top.node;
    this.leftBottomMoveNode = bottom.node;
    this.direction = top.node.direction.clone().add(bottom.node.direction).normalize();
  }

  override getDirectionFromVertex(): Vector3 {
    return this.direction.clone();
  }

  override updatePositions(undoredo: Recorder, amount: number, margin: number): void {
    const { top, bottom } = this;
    // The end function gets no vertices, but `CornerPatch` needs it as the far profile, from which
    // it takes the direction into the corner.
    [this.startEdgeFunction, this.endEdgeFunction] = getGapProfiles(top, bottom, amount, margin);
    this.startEdgeVertices = this.createVertices(
      this.startEdgeFunction,
      [top.node, bottom.node],
      amount,
      margin,
    );
    this.connectVertices(undoredo);
  }
}
