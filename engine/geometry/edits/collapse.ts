import type { Recorder } from "../../core/undoRedo";
import type { Selection } from "../../scene/selection/selection";
import type { Edge } from "../polygonMesh/edge";
import { getVerticesCenter } from "../polygonMesh/getVerticesCenter";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { Vertex } from "../polygonMesh/vertex";

/** Removes the selected faces, edges and vertices, each with what it can't exist without. */
export function removeSelection(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  selection: Selection,
): void {
  for (const face of selection.getFaces()) geometry.removeFace(undoredo, face);
  for (const edge of selection.getEdges()) geometry.removeEdge(undoredo, edge);
  for (const vertex of selection.getVertices()) geometry.removeVertex(undoredo, vertex);
}

/** Removes those of the vertices that have no edge. */
export function removeIsolatedVertices(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  candidates: Iterable<Vertex>,
): void {
  for (const vertex of candidates) if (vertex.edges.length === 0) geometry.removeVertex(undoredo, vertex);
}

/**
 * Replaces an edge by a new vertex in its middle, and returns that; it stays in the mesh only when it has edges. The faces
 * around it lose their normals and UVs.
 */
export function collapseEdge(geometry: StructuredGeometry, undoredo: Recorder, edge: Edge): Vertex {
  const { start, end } = edge;
  const middle = new Vertex().lerpVectors(start, end, 0.5);
  const faces = [...start.faces, ...end.faces];
  const neighbours = [...start.getNeighbours(), ...end.getNeighbours()];
  geometry.removeVertex(undoredo, start);
  geometry.removeVertex(undoredo, end);
  geometry.addVertex(undoredo, middle);
  for (const face of faces) {
    const corners = [...new Set(face.vertices.map((vertex) => (edge.hasVertex(vertex) ? middle : vertex)))];
    const isPinched = corners.length < face.vertices.length && !face.edges.includes(edge);
    if (!isPinched) geometry.addFaceFromVertices(undoredo, corners);
  }
  for (const vertex of neighbours)
    if (!edge.hasVertex(vertex)) geometry.addEdgeFromVertices(undoredo, vertex, middle);
  removeIsolatedVertices(geometry, undoredo, [middle]);
  return middle;
}

/** Merges vertices into the first, which moves to their centre or to the last one. Returns it, or null without any. */
export function collapseVertices(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  vertices: readonly Vertex[],
  retainLastPosition = false,
): Vertex | null {
  if (vertices.length === 0) return null;
  const position = getVerticesCenter(retainLastPosition ? vertices.slice(-1) : vertices);
  const [survivor, ...others] = new Set(vertices);
  for (const vertex of others) geometry.collapseTwoVerts(undoredo, survivor, vertex);
  geometry.positionVertices(undoredo, [{ vertex: survivor, position }]);
  geometry.markTransformed();
  return survivor;
}
