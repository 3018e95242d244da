import type { Edge } from "./edge";
import type { Face } from "./face";
import type { Vertex } from "./vertex";

// Every element is listed by all its vertices. The shortest list is searched: at the hub of a fan it is long.

/** The edge that joins two vertices, in either direction. */
export function getEdgeByVertices(start: Vertex, end: Vertex): Edge | null {
  const [from, to] = start.edges.length <= end.edges.length ? [start, end] : [end, start];
  return from.edges.find((edge) => edge.getOtherVertex(from) === to) ?? null;
}

/** The face on a loop of vertices, from any vertex on and in either direction. */
export function getFaceByVertices(vertices: readonly Vertex[]): Face | null {
  const corner = vertices.reduce((a, b) => (b.faces.length < a.faces.length ? b : a));
  return corner.faces.find((face) => face.isDuplicate(vertices)) ?? null;
}
