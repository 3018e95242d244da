import type { Vector3 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { Recorder } from "../../core/undoRedo";
import type { BufferObject } from "../../scene/meshes/bufferObject";
import type { Selection } from "../../scene/selection/selection";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { Vertex } from "../polygonMesh/vertex";
import { removeIsolatedVertices } from "./collapse";
import { triangulateSelectionIfSimpleLoop } from "./fill";

// Copies begin at the place of their sources, for the caller to move away. New faces have no UVs.

export interface ClonedSelection {
  /** Names the copies. */
  readonly selection: Selection;
  readonly oldToNewVertexMap: Map<Vertex, Vertex>;
  readonly oldToNewFaceMap: Map<Face, Face>;
}

export interface Extrusion extends ClonedSelection {
  /** The selection had no neighbours, so its faces stay and close the result. */
  readonly automagicClosing: boolean;
}

/** Extrudes a selection as one group. A free loop of edges is filled first, and the filling joins the selection. */
export function duplicateSelection(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  selection: Selection,
): Extrusion {
  const vertices = [...selection.getAllVertices()];
  const isSimpleLoop = triangulateSelectionIfSimpleLoop(geometry, undoredo, selection);
  const edges = [...new Set([...selection.getEdges(), ...selection.getEdgesFromFaces()])];
  const faces = new Set([...selection.getFaces(), ...selection.getFacesFromEdges()]);
  const isWhole = [...faces].every((face) =>
    face.edges.every((edge) => faces.has(edge.getOtherFace(face) ?? face)),
  );
  const innerEdges = isWhole
    ? []
    : edges.filter((edge) => edge.faces.filter((face) => faces.has(face)).length >= 2);
  const innerVertices = vertices.filter(
    ({ edges }) => edges.length > 0 && edges.every(({ faces: [a, b] }) => faces.has(a) && faces.has(b)),
  );
  const automagicClosing = isSimpleLoop || isWhole;

  const clone = cloneSelection(geometry, undoredo, selection, new Set(innerVertices));
  if (!automagicClosing) for (const face of faces) geometry.removeFace(undoredo, face);
  for (const edge of innerEdges) geometry.removeEdge(undoredo, edge);
  for (const vertex of vertices)
    if (vertex.edges.length === 1) geometry.removeEdge(undoredo, vertex.edges[0]);
  removeIsolatedVertices(geometry, undoredo, vertices);
  return { ...clone, automagicClosing };
}

/** Copies the selected elements, and joins the copy to its source by edges, except at the given vertices, and by walls. */
export function cloneSelection(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  selection: Selection,
  doNotConnectSet: ReadonlySet<Vertex> | null = null,
): ClonedSelection {
  const oldToNewVertexMap = new Map(
    Array.from(selection.getAllVertices(), (vertex) => [vertex, vertex.clone()]),
  );
  const sources = new Map(Array.from(oldToNewVertexMap, ([source, copy]) => [copy, source]));
  // Every vertex below is in the maps, and every loop is long enough for a face.
  const getCopy = (vertex: Vertex) => oldToNewVertexMap.get(vertex)!;
  const getSource = (vertex: Vertex) => sources.get(vertex)!;
  for (const [source, copy] of oldToNewVertexMap) {
    if (!doNotConnectSet?.has(source)) geometry.addEdgeFromVertices(undoredo, source, copy);
  }
  const edgeMap = new Map<Edge, Edge>();
  for (const edge of selection.getEdges()) {
    edgeMap.set(edge, geometry.addEdgeFromVertices(undoredo, getCopy(edge.start), getCopy(edge.end))!);
  }
  const oldToNewFaceMap = new Map<Face, Face>();
  for (const face of selection.getFaces()) {
    oldToNewFaceMap.set(face, geometry.addFaceFromVertices(undoredo, face.vertices.map(getCopy))!);
  }

  const addWallBelow = ({ start, end }: Edge, isReversed: boolean, normal: Vector3) => {
    const corners = [start, end, getSource(end), getSource(start)];
    addWall(geometry, undoredo, isReversed ? corners.reverse() : corners, normal);
  };
  for (const face of oldToNewFaceMap.values()) {
    for (const edge of face.edges) {
      if (edge.faces.length === 1)
        addWallBelow(edge, face.areAdjacentVerticesInOrder(edge.start, edge.end), face.getNormal());
    }
  }
  for (const [source, edge] of edgeMap) {
    if (edge.faces.length > 0) continue;
    const isReversed =
      source.faces.length === 1 && source.faces[0].areAdjacentVerticesInOrder(source.end, source.start);
    addWallBelow(edge, isReversed, source.getSurfaceNormal());
  }

  const copies = createEmptyLike(selection);
  copies.addVertices(Array.from(selection.getVertices(), getCopy));
  copies.addEdges(edgeMap.values());
  copies.addFaces(oldToNewFaceMap.values());
  return { selection: copies, oldToNewVertexMap, oldToNewFaceMap };
}

/** Extrudes every selected face of the selection's object on its own, and returns the selection of the new caps. */
export function extrudeFacesUngrouped(undoredo: Recorder, selection: Selection | null): Selection {
  const object = selection?.object;
  const geometry = object?.getType() === sceneObjects.BUFFER_OBJECT && (object as BufferObject).getGeometry();
  if (!selection || !(geometry instanceof StructuredGeometry)) throw new Error("invalid input");
  const caps = createEmptyLike(selection);
  for (const face of selection.getFaces()) {
    const { vertices } = face;
    const copies = vertices.map((vertex) => vertex.clone());
    for (const [i, copy] of copies.entries()) geometry.addEdgeFromVertices(undoredo, vertices[i], copy);
    caps.addFace(geometry.addFaceFromVertices(undoredo, copies));
    for (let i = 0; i < vertices.length; i++) {
      const next = (i + 1) % vertices.length;
      addWall(geometry, undoredo, [vertices[i], vertices[next], copies[next], copies[i]], face.getNormal());
    }
    geometry.removeFace(undoredo, face);
  }
  return caps;
}

/** A wall has no area yet, and so no normal of its own. */
function addWall(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  corners: readonly Vertex[],
  normal: Vector3,
): void {
  geometry.addFaceFromVertices(undoredo, corners, [normal, normal, normal, normal]);
}

/** Returns an empty selection in the same object. */
function createEmptyLike(selection: Selection): Selection {
  const empty = new (selection.constructor as new () => Selection)();
  empty.object = selection.object;
  return empty;
}
