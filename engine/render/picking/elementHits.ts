/*
 * Turns the number that picking reads for a face or an edge back into that element, and adds it to
 * a selection in the space of its object. Structured geometries look the number up in their sets,
 * while triangle arrays build the element from raw corners. In both, an edge gives way to its
 * nearer end if vertices are wanted and that end is close to the pointer. The outcome tells the
 * caller whether to go on to pixels further out.
 */
import { constants } from "../../core/constants";
import type { Matrix4 } from "../../core/math";
import { isIdentity } from "../../core/math/mathHelpers";
import type { Geometry } from "../../geometry/geometry";
import { Edge } from "../../geometry/polygonMesh/edge";
import { Face } from "../../geometry/polygonMesh/face";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { getSkinMatrix } from "../../geometry/triangleArrays/bufferTransforms";
import { MeshObject } from "../../scene/meshes/meshObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";
import type { SelectionMask } from "../../scene/selection/selectionMask";
import type { Pointer } from "./hitQuery";

/** A geometry as it was drawn for picking. */
export interface DrawnMesh {
  readonly object: Plugin;
  readonly geometry: Geometry;
  readonly matrix: Matrix4;
}

interface ElementQuery extends Pointer {
  readonly mask: SelectionMask;
  readonly excluded?: Selection | null;
}

/** Whether the pixels further from the pointer are still of interest. */
type Outcome = "done" | "continue";

/** Returns the element itself where both spaces are the same, and else a copy that belongs to no mesh. */
export function bakeElementToObjectSpace<Element extends Vertex | Edge | Face>(
  element: Element,
  itemMatrix: Matrix4,
  objectMatrix: Matrix4,
): Element {
  // Goes from the item's space to the world and on into the object's. With an item at x = 10 and
  // its object at x = 4, a corner at x = 1 is baked to 7.
  const matrix = objectMatrix.clone().invert().multiply(itemMatrix);
  if (isIdentity(matrix)) return element;
  const bake = (vertex: Vertex) => vertex.clone().applyMatrix4(matrix);
  if (element instanceof Face) return new Face(element.vertices.map(bake)) as Element;
  return (
    element instanceof Edge ? new Edge(bake(element.start), bake(element.end)) : bake(element)
  ) as Element;
}

/** Adds what an element index stands for, in the object's space. The indices of edges follow those of the faces. */
export function addElements(hit: Selection, mesh: DrawnMesh, index: number, query: ElementQuery): Outcome {
  const { geometry } = mesh;
  if (geometry instanceof StructuredGeometry) return addPolygonElement(hit, mesh, geometry, index, query);
  if (geometry instanceof QeltBufferGeometry) return addTriangleElement(hit, mesh, geometry, index, query);
  return "continue";
}

function addPolygonElement(
  hit: Selection,
  mesh: DrawnMesh,
  { facesSet, edgesSet }: StructuredGeometry,
  index: number,
  query: ElementQuery,
): Outcome {
  const { mask, excluded } = query;
  // With 6 faces, index 5 is the last face and index 8 the third edge. An index past both sets
  // gives null, which passes none of the checks below and ends in "continue".
  const element = index < facesSet.size ? getAt(facesSet, index) : getAt(edgesSet, index - facesSet.size);
  const bake = <T extends Vertex | Edge | Face>(part: T) =>
    bakeElementToObjectSpace(part, mesh.matrix, mesh.object.getMatrix());
  const accept = <T extends Vertex | Edge | Face>(part: T) =>
    excluded?.isInSelection(part) ? null : bake(part);

  // Measured on a baked copy, as findNearEnd projects from the object's space. The vertex added
  // below comes from the element itself, so that it can be looked up among the excluded ones.
  const end = mask.vertex && element instanceof Edge ? findNearEnd(bake(element), mesh.object, query) : null;
  if (end && element instanceof Edge) hit.addVertex(accept(element[end]));
  else if (mask.edge && element instanceof Edge) hit.addEdge(accept(element));
  else if (mask.face && element instanceof Face) hit.addFace(accept(element));
  else return "continue";
  // Also reached for an excluded element, which adds null but still ends the search.
  return "done";
}

/** Triangle arrays have no elements, so these are made anew and can't be among the excluded ones. */
function addTriangleElement(
  hit: Selection,
  mesh: DrawnMesh,
  geometry: QeltBufferGeometry,
  index: number,
  query: ElementQuery,
): Outcome {
  const { mask } = query;
  const { object } = mesh;
  const joints = object instanceof MeshObject && object.isUsingJoints() ? object.getJointMatrices() : null;
  const getCorner = (corner: number) => {
    // Joints move each corner differently, so a skinned mesh has no single matrix that fits them
    // all.
    const toWorld = joints ? getSkinMatrix(geometry, joints, corner) : mesh.matrix;
    return bakeElementToObjectSpace(
      new Vertex().fromArray(geometry.vertices, 3 * corner),
      toWorld,
      object.getMatrix(),
    );
  };

  const edgeIndex = index - geometry.getFacesLength();
  if (edgeIndex < 0) {
    if (mask.face) hit.addFace(new Face([0, 1, 2].map((i) => getCorner(3 * index + i))));
    // The search goes on, so a pointer near the line between two triangles can collect both.
    return "continue";
  }
  const corners = geometry.getEdgeArray();
  // Eight entries make four edges, so an edge index of 4 is already out of range.
  if (2 * edgeIndex >= corners.length) return "continue";
  const edge = new Edge(getCorner(corners[2 * edgeIndex]), getCorner(corners[2 * edgeIndex + 1]));
  const end = mask.vertex ? findNearEnd(edge, object, query) : null;
  if (end) hit.addVertex(edge[end]);
  else if (mask.edge) hit.addEdge(edge);
  return end ? "done" : "continue";
}

/** The end that is nearer to the pointer, if it lies within the snap distance. */
function findNearEnd(edge: Edge, object: Plugin, { x, y, viewport }: Pointer): "start" | "end" | null {
  const [start, end] = viewport.camera
    .projectTo2D(viewport, [edge.start, edge.end], object.getMatrix())
    .map((point) => Math.hypot(point.x - x, point.y - y));
  if (Math.min(start, end) > constants.SELECTOR.SNAP_DISTANCE) return null;
  // Distances of 3 and 7 give the start, and two equal ones the end.
  return start < end ? "start" : "end";
}

/**
 * Counts in iteration order, so an index holds only while the set keeps the order it was drawn in.
 */
function getAt<T>(elements: Iterable<T>, index: number): T | null {
  let place = 0;
  for (const element of elements) if (place++ === index) return element;
  return null;
}
