import { getContinuousComponents } from "./connectedComponents";
import type { Edge } from "./edge";
import type { Face } from "./face";
import type { Vertex } from "./vertex";

/**
 * The loops of vertices around a group of faces and around its holes. Loops that touch each other count as one
 * boundary, which gives one loop at most.
 */
export function getFaceGroupBoundaries(faces: ReadonlySet<Face>): Vertex[][] {
  const boundary = new Set<Edge>();
  for (const face of faces) {
    for (const edge of face.edges) {
      const [first, second] = edge.faces;
      if (edge.faces.length === 1 || !faces.has(first) || !faces.has(second)) boundary.add(edge);
    }
  }
  const isPassed = new Set<Vertex>();
  const getNeighbours = ({ start, end }: Edge) =>
    [start, end].flatMap((vertex) => {
      if (isPassed.has(vertex)) return [];
      isPassed.add(vertex);
      return vertex.edges;
    });
  return getContinuousComponents(boundary, getNeighbours)
    .map(getClosedWalk)
    .filter((loop) => loop !== null);
}

/** Walks along connected edges from the first one; null when the walk meets itself elsewhere than at its start. */
function getClosedWalk(edges: readonly Edge[]): Vertex[] | null {
  const left = new Set(edges);
  const loop = new Set([edges[0].start]);
  let [edge] = edges;
  let vertex = edge.start;
  for (;;) {
    left.delete(edge);
    vertex = edge.getOtherVertex(vertex);
    if (loop.has(vertex)) return vertex === edges[0].start ? [...loop] : null;
    loop.add(vertex);
    edge = vertex.edges.find((next) => left.has(next)) ?? edge;
  }
}
