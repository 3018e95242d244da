import type { Recorder } from "../../core/undoRedo";
import { getContinuousComponents } from "../polygonMesh/connectedComponents";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { getVerticesCenter } from "../polygonMesh/getVerticesCenter";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { ReplacedFaces } from "../polygonMesh/structuredGeometryTemplate";
import { Vertex } from "../polygonMesh/vertex";
import { getWeldDistance, weld } from "../polygonMesh/welding/weld";
import { getPositionKey } from "./cleanUp";
import type { ElementPoints } from "./elementPoints";

// The steps before and after a pass of subdivision over part of a mesh, which make its borders come out right.

/** The elements that a pass works on: all edges of its faces, and all ends of its edges, are among them. */
export interface Region {
  readonly vertices: Iterable<Vertex>;
  readonly edges: ReadonlySet<Edge>;
  readonly faces: ReadonlySet<Face>;
}

export interface PreparedRegion extends Region {
  /** The neighbours, which go with the edges that they share and are then made anew. */
  readonly facesToReconstruct: ReadonlySet<Face>;
  /** The copies of the vertices that were split. They don't move. */
  readonly verticesToWeld: ReadonlySet<Vertex>;
  /** The outer vertices of the temporary quads along open borders. */
  readonly mirrors: ReadonlySet<Vertex>;
}

/**
 * Splits the vertices at which separate fans of faces meet, and puts a temporary quad outside every open border edge. With
 * those, the rule for open vertices smooths a border along itself and leaves its corners in place.
 */
export function preprocess(geometry: StructuredGeometry, undoredo: Recorder, region: Region): PreparedRegion {
  const edges = new Set(region.edges);
  const faces = new Set(region.faces);
  const verticesToWeld = new Set<Vertex>();
  for (const vertex of region.vertices) {
    if (vertex.edges.filter((edge) => edge.faces.length === 1).length <= 2) continue;
    const split = splitVertexOnCornerConnection(vertex, geometry, undoredo);
    for (const [edge, old] of split.newToOldEdgeMap) if (edges.delete(old)) edges.add(edge);
    for (const [face, old] of split.newToOldFaceMap) if (faces.delete(old)) faces.add(face);
    for (const copy of split.newVertices) verticesToWeld.add(copy);
    // Edges without faces went with the vertex.
    for (const edge of split.lostEdges) edges.delete(edge);
  }

  const facesToReconstruct = new Set<Face>();
  const borderQuads: Vertex[][] = [];
  const getMirror = createMirrorFinder();
  for (const edge of edges) {
    for (const face of edge.faces) if (!faces.has(face)) facesToReconstruct.add(face);
    if (edge.faces.length !== 1 || !faces.has(edge.faces[0])) continue;
    borderQuads.push([edge.start, edge.end, getMirror(edge.end, edge), getMirror(edge.start, edge)]);
  }
  for (const corners of borderQuads) geometry.addFaceFromVertices(undoredo, corners);
  const mirrors = new Set(borderQuads.flatMap((corners) => corners.slice(2)));
  return { vertices: region.vertices, edges, faces, facesToReconstruct, verticesToWeld, mirrors };
}

/** Returns a function that gives the point outside a border vertex, opposite to its neighbours inside. */
function createMirrorFinder(): (vertex: Vertex, border: Edge) => Vertex {
  const shared = new Map<Vertex, Vertex>();
  return (vertex, border) => {
    const reflect = (edges: readonly Edge[]) => {
      const inside = getVerticesCenter(edges.map((edge) => edge.getOtherVertex(vertex)));
      return new Vertex().addScaledVector(vertex, 2).sub(inside);
    };
    const innerEdges = vertex.edges.filter((edge) => edge.faces.length > 1);
    // A corner gets one mirror for each of its two borders.
    if (innerEdges.length === 0) return reflect([border.faces[0].getOtherEdge(vertex, border) ?? border]);
    if (!shared.has(vertex)) shared.set(vertex, reflect(innerEdges));
    return shared.get(vertex)!;
  };
}

export interface VertexSplit {
  readonly newVertices: Vertex[];
  readonly newToOldEdgeMap: Map<Edge, Edge>;
  readonly newToOldFaceMap: Map<Face, Face>;
  readonly lostEdges: readonly Edge[];
}

/** Replaces a vertex by one for each fan of its faces. These lose their normals and UVs. */
export function splitVertexOnCornerConnection(
  vertex: Vertex,
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
): VertexSplit {
  const lostEdges = vertex.edges.filter((edge) => edge.faces.length === 0);
  const split: VertexSplit = {
    newVertices: [],
    newToOldEdgeMap: new Map(),
    newToOldFaceMap: new Map(),
    lostEdges,
  };
  for (const fan of getContinuousComponents(vertex.faces, (face) => face.getNeighbours())) {
    const edges = new Set(
      fan.flatMap(({ vertices, edges }) => {
        const corner = vertices.indexOf(vertex);
        return [edges[corner], edges.at(corner - 1)!];
      }),
    );
    for (const edge of edges) geometry.removeEdge(undoredo, edge);
    const copy = vertex.clone();
    geometry.addVertex(undoredo, copy);
    split.newVertices.push(copy);
    for (const face of fan) {
      const corners = face.vertices.map((corner) => (corner === vertex ? copy : corner));
      split.newToOldFaceMap.set(geometry.addFaceFromVertices(undoredo, corners)!, face);
    }
    for (const edge of edges) split.newToOldEdgeMap.set(copy.getEdgeTo(edge.getOtherVertex(vertex))!, edge);
  }
  geometry.removeVertex(undoredo, vertex);
  return split;
}

/**
 * Removes the temporary quads, makes the neighbours anew around the points on their edges, and joins the split vertices
 * again. Returns the faces that this last step replaced.
 */
export function postprocess(
  { mirrors, facesToReconstruct, verticesToWeld }: PreparedRegion,
  geometry: StructuredGeometry,
  undoredo: Recorder,
  edgePoints: ElementPoints<Edge>,
): ReplacedFaces {
  for (const mirror of mirrors) geometry.removeVertex(undoredo, mirror);

  // An edge that lies exactly on a split one is split too.
  const getKey = ({ start, end }: Edge) => [getPositionKey(start), getPositionKey(end)].sort().join();
  const pointsByPlace = new Map<string, Vertex>();
  if (facesToReconstruct.size > 0) {
    edgePoints.forEach((edge, point) => {
      pointsByPlace.set(getKey(edge), point);
    });
  }
  for (const { vertices, edges } of facesToReconstruct) {
    const corners = vertices.flatMap((vertex, i) => {
      const point = edgePoints.get(edges[i]) ?? pointsByPlace.get(getKey(edges[i]));
      return point ? [vertex, point] : [vertex];
    });
    // The point on the closing edge comes before the first corner.
    if (corners.at(-1) !== vertices.at(-1)) corners.unshift(corners.pop()!);
    geometry.addFaceFromVertices(undoredo, corners);
  }

  const replacedFaces: ReplacedFaces = new Map();
  weld(
    geometry,
    undoredo,
    verticesToWeld,
    getWeldDistance(geometry.getBoundaryBox()),
    undefined,
    undefined,
    replacedFaces,
  );
  return replacedFaces;
}
