import { Vector3 } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { Vertex } from "../polygonMesh/vertex";
import { getNormal } from "../triangulation";

// The faces that are made here have flat normals and no UVs.

/** The least dot product of the normals of two triangles that are flipped: about 5 degrees. */
const FLIP_DOT = 0.996;
/** That of two triangles that become a quad lies above this: about 26 degrees. */
const MERGE_DOT = 0.9;

export interface FlipResult {
  readonly edge: Edge;
  readonly face1: Face;
  readonly face2: Face;
}

const isTriangle = (face: Face) => face.vertices.length === 3;

/** A triangle's corner opposite one of its edges. */
const getApex = (triangle: Face, edge: Edge) => triangle.getVertexNotOnEdge(edge)!;

/** Replaces the edge between two triangles by their other diagonal. Returns null, and changes nothing, for other edges. */
export function flipEdge(geometry: StructuredGeometry, undoredo: Recorder, edge: Edge): FlipResult | null {
  if (edge.faces.length !== 2 || !edge.faces.every(isTriangle)) return null;
  const [first, second] = edge.faces;
  const [a, b] = [getApex(first, edge), getApex(second, edge)];
  const normal = first.getNormal().add(second.getNormal());
  geometry.removeEdge(undoredo, edge);
  const diagonal = geometry.addEdgeFromVertices(undoredo, a, b)!;
  const [face1, face2] = [edge.start, edge.end].map((end) => {
    const corners = [end, a, b];
    return geometry.addFaceFromVertices(
      undoredo,
      getNormal(corners).dot(normal) < 0 ? corners.reverse() : corners,
    )!;
  });
  return { edge: diagonal, face1, face2 };
}

/** Flips the long diagonals of flat triangle pairs, among the valid edges. Both sets follow the changes. */
export function flipEdges(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  faces: Set<Face>,
  validEdges: Set<Edge>,
): void {
  const isInner = (edge: Edge) => edge.faces.length === 2 && edge.faces.every((face) => faces.has(face));
  // The loop also visits the faces that it adds. It ends, because every flip shortens an edge.
  for (const face of faces) {
    const edge = face.edges.reduce((longest, other) =>
      other.getLengthSquared() > longest.getLengthSquared() && isInner(other) ? other : longest,
    );
    if (!validEdges.has(edge) || !isWorthFlipping(edge)) continue;
    for (const flipped of edge.faces) faces.delete(flipped);
    validEdges.delete(edge);
    const result = flipEdge(geometry, undoredo, edge)!;
    faces.add(result.face1).add(result.face2);
    validEdges.add(result.edge);
  }
}

function isWorthFlipping(edge: Edge): boolean {
  const { start, end, faces } = edge;
  if (faces.length !== 2 || !faces.every(isTriangle)) return false;
  const [a, b] = faces.map((face) => getApex(face, edge));
  const along = edge.delta(new Vector3());
  const isBetweenEnds = (apex: Vertex) =>
    along.dot(subtract(apex, start)) > 0 && along.dot(subtract(apex, end)) < 0;
  return (
    a.distanceToSquared(b) < edge.getLengthSquared() &&
    isBetweenEnds(a) &&
    isBetweenEnds(b) &&
    faces[0].getNormal().dot(faces[1].getNormal()) >= FLIP_DOT
  );
}

const subtract = (a: Vertex, b: Vertex) => new Vector3().subVectors(a, b);

interface QuadCandidate extends FlipResult {
  readonly squareness: number;
}

/**
 * Flips edges and then merges pairs of triangles into quads, the squarest first. Returns the faces of the region; the given
 * set of faces follows only the flips.
 */
export function quadify(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  faces = new Set(geometry.facesSet),
  validEdges = new Set(geometry.edgesSet),
): Set<Face> {
  flipEdges(geometry, undoredo, faces, validEdges);
  const candidates: QuadCandidate[] = [];
  for (const face1 of faces) {
    for (const { face: face2, edge } of isTriangle(face1) ? face1.getNeighboursWithEdge() : []) {
      // Merging across an edge of more than two faces would take the others away.
      if (!faces.has(face2) || !isTriangle(face2) || edge.faces.length > 2) continue;
      if (face1.getNormal().dot(face2.getNormal()) > MERGE_DOT) {
        candidates.push({
          edge,
          face1,
          face2,
          squareness: getSquareness(edge, getApex(face1, edge), getApex(face2, edge)),
        });
      }
    }
  }

  const result = new Set(faces);
  for (const { edge, face1, face2 } of candidates.sort((a, b) => b.squareness - a.squareness)) {
    if (!result.has(face1) || !result.has(face2)) continue;
    const corners = [edge.start, getApex(face1, edge), edge.end, getApex(face2, edge)];
    if (face1.areAdjacentVerticesInOrder(edge.start, edge.end)) corners.reverse();
    validEdges.delete(edge);
    geometry.removeEdge(undoredo, edge);
    result.delete(face1);
    result.delete(face2);
    result.add(geometry.addFaceFromVertices(undoredo, corners)!);
  }
  return result;
}

/** From 1.5 to 3: how parallel two opposite sides of a quad are, and how equal its diagonals. */
function getSquareness(edge: Edge, a: Vertex, b: Vertex): number {
  const cosine = subtract(a, edge.start).normalize().dot(subtract(b, edge.end).normalize());
  const parallelism = 1 - (Math.acos(Math.min(1, Math.abs(cosine))) / Math.PI) * 0.5;
  const [first, second] = [a.distanceTo(b), edge.getLength()];
  return 2 * parallelism + Math.min(first / second, second / first);
}
