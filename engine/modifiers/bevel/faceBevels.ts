import type { Vector3 } from "../../core/math";
import { duplicateSelection, extrudeFacesUngrouped } from "../../geometry/edits/extrude";
import type { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import { Selection } from "../../scene/selection/selection";
import type { BevelAlgorithm } from "./bevelAlgorithm";
import { BevelMoveNode } from "./bevelMoveNode";
import { subtract } from "./profiles";
import { getEnds } from "./validateSelection";

/** Duplicates the selected faces that touch nothing beveled, gives their border nodes, and returns the new faces. */
export function createFaceBevels(bevel: BevelAlgorithm): Set<Face> {
  const { selection, undoredo } = bevel;
  bevel.faceMoveNodes = [];
  bevel.faceVertices = [];
  bevel.offsetFaces.clear();
  const used = getEnds(selection.getEdges(), new Set(selection.getVertices()));
  const faces = [...selection.getFaces()].filter(
    ({ vertices }) => !vertices.some((vertex) => used.has(vertex)),
  );
  if (faces.length === 0) return new Set();

  const region = new Selection();
  region.object = selection.object;
  region.addFaces(faces);
  const duplicate = bevel.settings.groupFaces
    ? duplicateSelection(bevel.workingGeometry, undoredo, region).selection
    : extrudeFacesUngrouped(undoredo, region);
  const newFaces = new Set(duplicate.getFaces());
  const vertices = new Set([...newFaces].flatMap((face) => face.vertices));

  for (const vertex of vertices) {
    const direction = getInsetDirection(vertex, newFaces);
    if (!direction) continue;
    const toSource = vertex.edges.findLast((edge) => !vertices.has(edge.getOtherVertex(vertex)));
    if (!toSource) throw new Error("no source vertex for vertex of beveled face. unexpected situation");
    const start = toSource.getOtherVertex(vertex);
    bevel.faceMoveNodes.push(new BevelMoveNode({ start, direction, minLength: -Infinity }));
    bevel.faceVertices.push(vertex);
    for (const face of toSource.faces) bevel.offsetFaces.add(face);
  }
  return newFaces;
}

/** The move that takes both border edges at the vertex one unit into the faces; null unless there are just two. */
function getInsetDirection(vertex: Vertex, faces: ReadonlySet<Face>): Vector3 | null {
  const normals = vertex.edges.flatMap((edge) => {
    const inner = edge.faces.filter((face) => faces.has(face));
    if (!edge.isManifold() || inner.length !== 1) return [];
    const farEnd = edge.getOtherVertex(vertex);
    const along = subtract(farEnd, vertex);
    if (!inner[0].areAdjacentVerticesInOrder(vertex, farEnd)) along.negate();
    return inner[0].getNormal().cross(along).normalize();
  });
  if (normals.length !== 2) return null;
  const angle = normals[0].angleTo(normals[1]);
  return normals[0]
    .add(normals[1])
    .normalize()
    .divideScalar(Math.cos(angle / 2));
}
