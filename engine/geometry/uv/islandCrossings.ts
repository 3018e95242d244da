import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { getFaceGroupBoundaries } from "../polygonMesh/faceGroupBoundaries";
import type { Vertex } from "../polygonMesh/vertex";
import { isPointInPolygon, isPointLoopSelfIntersecting, linesIntersect } from "../tools/predicates";

// Charts have many edges, so only those are compared that are side by side in u.

/** Finds the pairs of edges that cross, by their indices. */
function* findCrossings(edges: readonly Edge[]): Generator<readonly [number, number]> {
  const starts = edges.map(({ start, end }) => Math.min(start.x, end.x));
  const ends = edges.map(({ start, end }) => Math.max(start.x, end.x));
  const order = edges.map((_, i) => i).sort((a, b) => starts[a] - starts[b]);
  for (let i = 0; i < order.length; i++) {
    const edge = edges[order[i]];
    for (let j = i + 1; j < order.length && starts[order[j]] < ends[order[i]]; j++) {
      const other = edges[order[j]];
      // Edges with a common vertex only touch there.
      if (linesIntersect(edge.start, edge.end, other.start, other.end)) yield [order[i], order[j]];
    }
  }
}

export function hasEdgeIntersection(edges: Iterable<Edge>): boolean {
  return !findCrossings([...edges]).next().done;
}

/** The faces at edges that cross others. Their edges leave the set, and count for no further crossing. */
export function takeCrossingFaces(edges: Set<Edge>): Set<Face> {
  const list = [...edges];
  const crossings: [edge: number, other: number][] = [];
  for (const [i, j] of findCrossings(list)) crossings.push([i, j], [j, i]);
  const crossingFaces = new Set<Face>();
  for (const [i, j] of crossings.sort((a, b) => a[0] - b[0] || a[1] - b[1])) {
    if (!edges.has(list[i]) || !edges.has(list[j])) continue;
    for (const face of list[j].faces) {
      crossingFaces.add(face);
      for (const edge of face.edges) edges.delete(edge);
    }
  }
  return crossingFaces;
}

/** Whether a border of the faces crosses itself. */
export function hasCrossingBorder(faces: ReadonlySet<Face>): boolean {
  return getFaceGroupBoundaries(faces).some(isPointLoopSelfIntersecting);
}

/** Whether a vertex lies in a face that it is no corner of. */
export function hasVertexInFace(vertices: readonly Vertex[], faces: ReadonlySet<Face>): boolean {
  const sorted = vertices.toSorted((a, b) => a.x - b.x);
  for (const face of faces) {
    const min = Math.min(...face.vertices.map(({ x }) => x));
    const max = Math.max(...face.vertices.map(({ x }) => x));
    for (let i = findFirst(sorted, min); i < sorted.length && sorted[i].x <= max; i++) {
      if (!face.vertices.includes(sorted[i]) && isPointInPolygon(sorted[i], face.vertices)) return true;
    }
  }
  return false;
}

/** The index of the first vertex that isn't before x. */
function findFirst(sorted: readonly Vertex[], x: number): number {
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (sorted[middle].x < x) low = middle + 1;
    else high = middle;
  }
  return low;
}
