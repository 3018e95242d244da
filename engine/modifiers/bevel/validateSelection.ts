/*
 * Sorts selected edges into valid and invalid ones, first by the edge alone and then by the
 * vertices at its ends, and builds the new selection from what is left. The given selection is
 * only read.
 */
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { Selection } from "../../scene/selection/selection";

export interface ValidatedSelection {
  readonly processedSelection: Selection;
  readonly invalidVertices: Vertex[];
  readonly invalidEdges: Edge[];
}

/** Returns a copy of the selection without what can't be beveled, and with the ends of its edges. */
export function validateSelection(selection: Selection): ValidatedSelection {
  const edges = [...selection.getEdges()];
  const valid = new Set(edges.filter((edge) => edge.isManifold()));
  const invalidEdges = edges.filter((edge) => !valid.has(edge));
  // The ends are collected before any edge is deleted. One pass is enough: a vertex that passed
  // still passes when it loses valid edges, as `here` can only shrink.
  for (const vertex of getEnds(valid)) {
    const here = vertex.edges.filter((edge) => valid.has(edge));
    if (vertex.edges.length >= 3 && (here.length <= 1 || vertex.isManifold())) continue;
    for (const edge of here) {
      valid.delete(edge);
      invalidEdges.push(edge);
    }
  }

  const processedSelection = selection.clone();
  processedSelection.clearEdges();
  processedSelection.addEdges([...valid]);
  processedSelection.addVertices([...getEnds(valid)]);
  const vertices = [...processedSelection.getVertices()];
  processedSelection.clearVertices();
  // This drops directly selected vertices with at most one edge. Ends of valid edges have at least
  // three by now.
  processedSelection.addVertices(vertices.filter((vertex) => vertex.edges.length > 1));
  const invalidVertices = vertices.filter((vertex) => vertex.edges.length <= 1);
  return { processedSelection, invalidVertices, invalidEdges };
}

/** Adds the ends of the edges to a set. */
export function getEnds(edges: Iterable<Edge>, ends = new Set<Vertex>()): Set<Vertex> {
  for (const { start, end } of edges) ends.add(start).add(end);
  return ends;
}
