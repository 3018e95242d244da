/*
 * Insets selected faces by duplicating them and sliding the border vertices of the duplicates
 * inwards. createFaceBevels changes the mesh once and records a node for each border vertex;
 * updateFacesWithAmount can then run for any amount, since it only writes positions. The nodes
 * start at the source vertices, which stay behind on the former outline.
 */
import type { Vector3 } from "../../core/math";
import { duplicateSelection, extrudeFacesUngrouped } from "../../geometry/edits/extrude";
import type { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import { Selection } from "../../scene/selection/selection";
import type { BevelRun } from "./bevelAlgorithm";
import { BevelMoveNode } from "./bevelMoveNode";
import { subtract } from "./profiles";
import { getEnds } from "./validateSelection";

export interface FaceBevels {
  /** The inset faces. */
  readonly newFaces: Set<Face>;
  /** Each node moves the vertex at the same index. */
  readonly faceMoveNodes: readonly BevelMoveNode[];
  readonly faceVertices: readonly Vertex[];
  /** The faces between the inset ones and their former outline. */
  readonly offsetFaces: ReadonlySet<Face>;
}

/** Duplicates the selected faces that touch nothing beveled, and gives their border nodes. */
export function createFaceBevels({ workingGeometry, selection, settings, undoredo }: BevelRun): FaceBevels {
  const faceMoveNodes: BevelMoveNode[] = [];
  const faceVertices: Vertex[] = [];
  const offsetFaces = new Set<Face>();
  const used = getEnds(selection.getEdges(), new Set(selection.getVertices()));
  // One vertex shared with a beveled edge or vertex is enough to leave a face out.
  const faces = [...selection.getFaces()].filter(
    ({ vertices }) => !vertices.some((vertex) => used.has(vertex)),
  );
  if (faces.length === 0) return { newFaces: new Set(), faceMoveNodes, faceVertices, offsetFaces };

  const region = new Selection();
  region.object = selection.object;
  region.addFaces(faces);
  const duplicate = settings.groupFaces
    ? duplicateSelection(workingGeometry, undoredo, region).selection
    : extrudeFacesUngrouped(undoredo, region);
  const newFaces = new Set(duplicate.getFaces());
  const vertices = new Set([...newFaces].flatMap((face) => face.vertices));

  for (const vertex of vertices) {
    const direction = getInsetDirection(vertex, newFaces);
    // Vertices without a direction, such as those inside a group of faces, get no node and stay
    // where the duplication put them.
    if (!direction) continue;
    // The edge that leaves the new faces leads back to the vertex this one was duplicated from.
    const toSource = vertex.edges.findLast((edge) => !vertices.has(edge.getOtherVertex(vertex)));
    if (!toSource) throw new Error("no source vertex for vertex of beveled face. unexpected situation");
    const start = toSource.getOtherVertex(vertex);
    faceMoveNodes.push(new BevelMoveNode({ start, direction, minLength: -Infinity }));
    faceVertices.push(vertex);
    // Neighbouring border vertices share a side face, which the set keeps once.
    for (const face of toSource.faces) offsetFaces.add(face);
  }
  return { newFaces, faceMoveNodes, faceVertices, offsetFaces };
}

export function updateFacesWithAmount(
  { faceMoveNodes, faceVertices }: FaceBevels,
  amount: number,
  margin: number,
): void {
  for (const [i, node] of faceMoveNodes.entries()) faceVertices[i].copy(node.getPosition(amount, margin));
}

/** The move that takes both border edges at the vertex one unit into the faces; null unless there are just two. */
function getInsetDirection(vertex: Vertex, faces: ReadonlySet<Face>): Vector3 | null {
  const normals = vertex.edges.flatMap((edge) => {
    const inner = edge.faces.filter((face) => faces.has(face));
    // A border edge has one face inside the set and one outside.
    if (!edge.isManifold() || inner.length !== 1) return [];
    const farEnd = edge.getOtherVertex(vertex);
    const along = subtract(farEnd, vertex);
    // The cross product points into the face only if the edge runs in the face's winding order.
    if (!inner[0].areAdjacentVerticesInOrder(vertex, farEnd)) along.negate();
    return inner[0].getNormal().cross(along).normalize();
  });
  if (normals.length !== 2) return null;
  // The angle has to be read before add() overwrites the first normal.
  const angle = normals[0].angleTo(normals[1]);
  // At a square corner the normals (1, 0) and (0, 1) give a unit diagonal, which divided by cos
  // 45° becomes (1, 1): one unit from both edges.
  return normals[0]
    .add(normals[1])
    .normalize()
    .divideScalar(Math.cos(angle / 2));
}
