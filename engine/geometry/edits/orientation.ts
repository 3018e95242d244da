import { Command, type Recorder, runStep } from "../../core/undoRedo";
import type { Face } from "../polygonMesh/face";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { Vertex } from "../polygonMesh/vertex";
import { getVerticesFromFaces } from "../tools/impliedElements";

type Faces = ReadonlySet<Face> | null;

/** Turns faces around: all of them when the set is missing or empty, none when one of it isn't in the mesh. */
export function flipNormals(
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
  faces: Faces = null,
): void {
  flipFaces(geometry, undoredo, [...(faces?.size ? faces : geometry.facesSet)]);
}

function flipFaces(geometry: StructuredGeometry, undoredo: Recorder, faces: readonly Face[]): void {
  const flip = new Command(geometry, geometry.flipNormals, [faces], geometry.flipNormals, [faces]);
  runStep(undoredo, flip);
}

/** Winds each connected piece that has one of the faces, by default every piece, one way, and turns it outward. */
export function unifyNormals(
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
  faces: Faces = null,
): void {
  const visited = new Set<Face>();
  for (const seed of faces?.size ? faces : geometry.facesSet) {
    if (visited.has(seed)) continue;
    visited.add(seed);
    const piece = [seed];
    for (const current of piece) {
      for (const { face, edge } of current.getNeighboursWithEdge()) {
        if (visited.has(face)) continue;
        visited.add(face);
        piece.push(face);
        const { start, end } = edge;
        if (face.areAdjacentVerticesInOrder(start, end) === current.areAdjacentVerticesInOrder(start, end)) {
          flipFaces(geometry, undoredo, [face]);
        }
      }
    }
    if (facesInward([...getVerticesFromFaces(piece)])) flipFaces(geometry, undoredo, piece);
    geometry.markTransformed();
  }
}

/** Decided by the outermost vertices that lie inside the surface or, when it has none, by the topmost one. */
function facesInward(vertices: readonly Vertex[]): boolean {
  const pointsInward = (candidates: readonly Vertex[], axis: "x" | "y" | "z", sign: number) => {
    const extreme = candidates.reduce((a, b) => (sign * b[axis] > sign * a[axis] ? b : a));
    return sign * extreme.getSurfaceNormal()[axis] < 0;
  };
  const manifold = vertices.filter((vertex) => vertex.isManifold());
  if (manifold.length === 0) return pointsInward(vertices, "z", 1);
  const votes = (["x", "y", "z"] as const).flatMap((axis) =>
    [1, -1].map((sign) => pointsInward(manifold, axis, sign)),
  );
  return votes.filter(Boolean).length > votes.length / 2;
}
