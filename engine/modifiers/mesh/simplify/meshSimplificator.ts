import type { Box3 } from "../../../core/math";
import type { Edge } from "../../../geometry/polygonMesh/edge";
import type { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../../geometry/polygonMesh/vertex";
import { BinaryHeapWithUpdate } from "../../../geometry/tools/binaryHeapWithUpdate";
import { VertexPair, VertexWithMatrix } from "./quadrics";
import { RemovedPoint } from "./removedPoint";

/**
 * Collapses the edges of a mesh in place, the one with the least quadric error first. Every edge is a candidate, also on
 * borders and seams. Any other edit of the mesh makes the simplifier stale.
 */
export class MeshSimplificator {
  readonly vertexToVertexWithMatrix = new Map<Vertex, VertexWithMatrix>();
  readonly edgeToVertexPairMap = new Map<Edge, VertexPair>();
  readonly heap = new BinaryHeapWithUpdate<VertexPair>(({ contractionPoint }) => contractionPoint.error);
  /** No merged vertex leaves the box that the mesh had at first. */
  readonly bbox: Box3;

  constructor(readonly geometry: StructuredGeometry) {
    for (const vertex of geometry.verticesSet) {
      this.vertexToVertexWithMatrix.set(
        vertex,
        new VertexWithMatrix(vertex, VertexWithMatrix.createMatrix(vertex)),
      );
    }
    this.bbox = geometry.getBoundaryBox();
    for (const edge of geometry.edgesSet) this.pushEdgeToHeap(edge);
  }

  /** Continues where the last call stopped. It returns fewer records than asked for when no edge is left. */
  simplifyMesh(numOfPointsToRemove: number): RemovedPoint[] {
    const records: RemovedPoint[] = [];
    while (records.length < numOfPointsToRemove) {
      const candidate = this.heap.pop();
      if (!candidate) break;
      const {
        pair: [kept, removed],
        contractionPoint,
      } = candidate;
      const oldEdges = new Set([...kept.v.edges, ...removed.v.edges]);
      records.push(new RemovedPoint(kept.v, removed.v));
      kept.v.copy(contractionPoint.v);
      this.geometry.collapseTwoVerts(null, kept.v, removed.v);
      kept.q = contractionPoint.q;
      kept.error = contractionPoint.error;
      this.updateNewEdgesInHeap(oldEdges, kept);
    }
    return records;
  }

  private updateNewEdgesInHeap(oldEdges: Iterable<Edge>, kept: VertexWithMatrix): void {
    for (const edge of oldEdges) {
      const candidate = this.edgeToVertexPairMap.get(edge);
      if (candidate) this.heap.remove(candidate);
      this.edgeToVertexPairMap.delete(edge);
    }
    for (const edge of kept.v.edges) this.pushEdgeToHeap(edge);
  }

  private pushEdgeToHeap(edge: Edge): void {
    const get = (vertex: Vertex) => this.vertexToVertexWithMatrix.get(vertex) as VertexWithMatrix;
    const candidate = new VertexPair(get(edge.start), get(edge.end), this.bbox);
    this.heap.push(candidate);
    this.edgeToVertexPairMap.set(edge, candidate);
  }
}
