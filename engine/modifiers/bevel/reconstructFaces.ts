/*
 * Rewires the mesh around the move nodes: one pass joins their new vertices to the far ends of the
 * incident edges, the other adds a new face for each face that has nodes. Both look vertices up in
 * `vertexToEdgeCornerMap` to tell those being replaced from those that stay, and both change the
 * geometry through `undoredo`.
 */
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BevelRun } from "./bevelAlgorithm";
import type { BevelMoveNode } from "./bevelMoveNode";
import type { EdgeStructures } from "./edgeStructures";
import { getNodesAt, type MoveNodes } from "./moveNodes";

/** Adds again the edges that ended at a beveled vertex and are not beveled themselves. */
export function connectMoveNodes(
  { workingGeometry, undoredo }: BevelRun,
  { moveNodes, moveNodesPerVertex }: MoveNodes,
  { vertexToEdgeCornerMap }: EdgeStructures,
): void {
  for (const node of moveNodes) {
    for (const farEnd of node.incidentEdgesVertices) {
      const ends = [...(moveNodesPerVertex.get(farEnd) ?? [])]
        .filter(({ incidentEdgesVertices }) => incidentEdgesVertices.includes(node.start))
        .map(({ newVertex }) => newVertex);
      // A far end that is being replaced and has no matching node gets no edge at all.
      if (ends.length === 0 && !vertexToEdgeCornerMap.has(farEnd)) ends.push(farEnd);
      for (const end of ends) workingGeometry.addEdgeFromVertices(undoredo, node.newVertex, end);
    }
  }
}

/** Adds again the faces around the beveled vertices, through the nodes that replace these. */
export function reconstructFaces(
  { workingGeometry, undoredo }: BevelRun,
  nodes: MoveNodes,
  { vertexToEdgeCornerMap }: EdgeStructures,
): void {
  for (const face of nodes.moveNodesPerFace.keys()) {
    const loop = face.vertices.flatMap((vertex, i): (Vertex | null)[] => {
      const corner = vertexToEdgeCornerMap.get(vertex);
      if (!corner) return [vertex];
      const here = sortNodes(getNodesAt(nodes, face, vertex), face, i);
      // With no node, the corner drops out of the loop.
      if (here.length !== 2) return here.map(({ newVertex }) => newVertex);
      const [first, second] = here;
      return [first.newVertex, ...corner.getVerticesBetweenNodes(first, second), second.newVertex];
    });
    const rebuilt = workingGeometry.addFaceFromVertices(undoredo, loop);
    if (!rebuilt) throw new Error("Beveler: a face can't be rebuilt");
    rebuilt.flipNormalAccordingToNeighbour();
  }
}

/** Brings the nodes at one corner of a face into the order of its loop. */
function sortNodes(nodes: BevelMoveNode[], face: Face, corner: number): BevelMoveNode[] {
  if (nodes.length < 2) return nodes;
  // At corner 0, `at(-1)` wraps round to the last edge.
  const sides: (Edge | null | undefined)[] = [face.edges.at(corner - 1), face.edges[corner]];
  const getSide = ({ sourceEdge }: BevelMoveNode) => sides.indexOf(sourceEdge);
  // The side of the previous vertex gets the lower key. In a unit square that runs
  // counterclockwise about its normal, the corner (0, 0) gives -0.5 for the direction (0, 1),
  // which leads back, and 0.5 for (1, 0).
  const getKey = ({ start, direction }: BevelMoveNode) =>
    -face.getNormal().dot(face.getCenter().sub(start).cross(direction));
  return nodes.sort((a, b) =>
    getSide(a) >= 0 && getSide(b) >= 0 ? getSide(a) - getSide(b) : getKey(a) - getKey(b),
  );
}
