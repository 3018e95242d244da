import type { Edge } from "./edge";
import type { Face } from "./face";
import type { Vertex } from "./vertex";

// Every element is listed by all its vertices. The shortest list is searched: at the hub of a fan it is long.

/** The edge that joins two vertices, in either direction. */
export function getEdgeByVertices(start: Vertex, end: Vertex): Edge | null {
  const from = start.edgeIncidences.length <= end.edgeIncidences.length ? start : end;
  const to = from === start ? end : start;
  const list = from.edgeIncidences;
  if (!Array.isArray(list)) return findAtHub(from, to);
  // Runs for every side of every new face, so it allocates no closure.
  for (const edge of list as Edge[]) if (edge.getOtherVertex(from) === to) return edge;
  return null;
}

function findAtHub(hub: Vertex, to: Vertex): Edge | null {
  return hub.edgeIncidences.find((edge) => edge.getOtherVertex(hub) === to) ?? null;
}

/** The face on a loop of vertices, from any vertex on and in either direction. */
export function getFaceByVertices(vertices: readonly Vertex[]): Face | null {
  const { faceIncidences } = vertices.reduce((a, b) =>
    b.faceIncidences.length < a.faceIncidences.length ? b : a,
  );
  return faceIncidences.find((face) => face.isDuplicate(vertices)) ?? null;
}
