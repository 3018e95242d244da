import type { Edge } from "../polygonMesh/edge";
import type { Vertex } from "../polygonMesh/vertex";

/** The paths through a net of edges multiply at every fork, so the search gives up after this many more than edges. */
const MAX_EXTRA_PATHS = 100_000;

/** The end of a path of the search. */
interface LoopPoint {
  readonly vertex: Vertex;
  readonly previous: LoopPoint | null;
}

/**
 * Whether vertices form a closed loop that no edge cuts across. With `isCheckForVertexLoop`, edges between two faces may.
 */
export function isSimpleCircle(vertices: readonly Vertex[], isCheckForVertexLoop = false): boolean {
  if (vertices.length <= 3) return true;
  const last = vertices.length - 1;
  const places = new Map(vertices.map((vertex, i) => [vertex, i]));
  const hasChord = vertices.some((vertex, i) =>
    vertex.edges.some((edge) => {
      const distance = (places.get(edge.getOtherVertex(vertex)) ?? i) - i;
      return distance >= 2 && distance < last && !(isCheckForVertexLoop && edge.faces.length >= 2);
    }),
  );
  return !hasChord && vertices[0].getEdgeTo(vertices[last]) !== null;
}

/** Returns the shortest simple loop along the edges that begins with the first one; empty when there is none. */
export function getVertexLoopFromEdges(edges: readonly Edge[]): Vertex[] {
  const loop = edges.length > 0 ? getLoopVertices(new Set(edges), edges[0]) : [];
  return loop.length >= 3 && isSimpleCircle(loop, true) ? loop : [];
}

/** Follows all paths from the end of an edge, level by level, until one is back at its start or meets a dead end. */
function getLoopVertices(edges: ReadonlySet<Edge>, { start, end }: Edge): Vertex[] {
  const reached = new Set([start, end]);
  let frontier: LoopPoint[] = [{ vertex: end, previous: { vertex: start, previous: null } }];
  let closing: LoopPoint | null = null;
  for (let budget = edges.size + MAX_EXTRA_PATHS; !closing && frontier.length > 0 && budget > 0; ) {
    const next: LoopPoint[] = [];
    for (const point of frontier) {
      const ways = point.vertex.edges.filter((edge) => edges.has(edge));
      if (ways.length === 1) return getPath(closing);
      for (const edge of ways) {
        const vertex = edge.getOtherVertex(point.vertex);
        if (vertex === point.previous?.vertex) continue;
        if (vertex === start) closing = point;
        else if (!reached.has(vertex) || !isOnPath(vertex, point)) next.push({ vertex, previous: point });
        reached.add(vertex);
      }
    }
    frontier = next;
    budget -= next.length;
  }
  return getPath(closing);
}

function isOnPath(vertex: Vertex, end: LoopPoint): boolean {
  let point: LoopPoint | null = end;
  while (point && point.vertex !== vertex) point = point.previous;
  return point !== null;
}

function getPath(end: LoopPoint | null): Vertex[] {
  const path: Vertex[] = [];
  for (let point = end; point; point = point.previous) path.push(point.vertex);
  return path.reverse();
}
