/*
 * Builds one strip for each selected edge and one corner for each vertex that is selected or ends
 * a selected edge, then links them both ways. Edges that share a vertex get the same corner
 * object, so the corner gathers all their strips.
 */
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BevelRun } from "./bevelAlgorithm";
import { BeveledEdge } from "./beveledEdge";
import { BeveledEdgeCorner } from "./beveledEdgeCorner";

/** The strips and corners by the edges and vertices that they replace, in the order of the selection. */
export interface EdgeStructures {
  readonly edgeToBevelEdgeMap: ReadonlyMap<Edge, BeveledEdge>;
  readonly vertexToEdgeCornerMap: ReadonlyMap<Vertex, BeveledEdgeCorner>;
}

export function createEdgeStructures({ workingGeometry, selection, settings }: BevelRun): EdgeStructures {
  const edgeToBevelEdgeMap = new Map<Edge, BeveledEdge>();
  const vertexToEdgeCornerMap = new Map<Vertex, BeveledEdgeCorner>();
  const getCorner = (vertex: Vertex) => {
    const corner =
      vertexToEdgeCornerMap.get(vertex) ?? new BeveledEdgeCorner(vertex, workingGeometry, settings);
    // Setting a key again keeps its place in the map, so order follows first use.
    vertexToEdgeCornerMap.set(vertex, corner);
    return corner;
  };
  // Selected vertices come first, so they have corners even where no selected edge ends.
  for (const vertex of selection.getVertices()) getCorner(vertex);
  for (const edge of selection.getEdges()) {
    const strip = new BeveledEdge(edge, workingGeometry, settings);
    edgeToBevelEdgeMap.set(edge, strip);
    strip.startCorner = getCorner(edge.start);
    strip.endCorner = getCorner(edge.end);
    strip.startCorner.addEdge(strip);
    strip.endCorner.addEdge(strip);
  }
  return { edgeToBevelEdgeMap, vertexToEdgeCornerMap };
}
