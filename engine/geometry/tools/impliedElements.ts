import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import type { Vertex } from "../polygonMesh/vertex";

// The elements of a mesh that others imply, each once and in the order in which they are met.

export function getVerticesFromEdges(edges: Iterable<Edge>): Set<Vertex> {
  return new Set(Array.from(edges, ({ start, end }) => [start, end]).flat());
}

export function getVerticesFromFaces(faces: Iterable<Face>): Set<Vertex> {
  return new Set(Array.from(faces, ({ vertices }) => vertices).flat());
}

export function getEdgesFromFaces(faces: Iterable<Face>): Set<Edge> {
  return new Set(Array.from(faces, ({ edges }) => edges).flat());
}

/** The edges with both ends in the set. */
export function getEdgesFromVertices(vertices: ReadonlySet<Vertex>): Set<Edge> {
  const edges = Array.from(vertices, (vertex) => vertex.edges).flat();
  return new Set(edges.filter(({ start, end }) => vertices.has(start) && vertices.has(end)));
}

/** The faces with all corners in the set. */
export function getFacesFromVertices(vertices: ReadonlySet<Vertex>): Set<Face> {
  const faces = Array.from(vertices, (vertex) => vertex.faces).flat();
  return new Set(faces.filter((face) => face.vertices.every((vertex) => vertices.has(vertex))));
}

/** The faces with all edges in the set. */
export function getFacesFromEdges(edges: ReadonlySet<Edge>): Set<Face> {
  const faces = Array.from(edges, (edge) => edge.faces).flat();
  return new Set(faces.filter((face) => face.edges.every((edge) => edges.has(edge))));
}
