import { Vector2, type Vector3Like } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import type { Selection } from "../../scene/selection/selection";
import type { Edge } from "../polygonMesh/edge";
import { getFaceByVertices } from "../polygonMesh/elementLookup";
import type { Face } from "../polygonMesh/face";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { Vertex } from "../polygonMesh/vertex";
import { growFull } from "../tools/growFull";
import { getEdgesFromFaces } from "../tools/impliedElements";
import { getVertexLoopFromEdges } from "../tools/vertexLoops";
import {
  createJitter,
  getNormal,
  getProjectionsAlongNormal,
  type IndexTriple,
  triangulateOutline,
} from "../triangulation";
import { quadify } from "./quadify";

const MAX_TRIES = 42;

export interface PolygonToFill {
  /** The outer loop. */
  readonly vertices: readonly Vertex[];
  readonly holesVertices?: readonly (readonly Vertex[])[];
  /** Where the faces point; by default as the outer loop runs. */
  readonly optionalNormal?: Vector3Like | null;
  /** Gives each hole a filling of its own. */
  readonly triangulateHoles?: boolean;
  /** Where there are holes, only their fillings are returned. */
  readonly selectOnlyHoles?: boolean;
}

/**
 * Fills a loop with quads and triangles, in place of a face on it, and returns them. Returns null, and changes nothing, when
 * the loop is too short or can't be triangulated.
 */
export function insertTriangulatedPolygon(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  { vertices, holesVertices = [], optionalNormal, triangulateHoles, selectOnlyHoles }: PolygonToFill,
): Set<Face> | null {
  if (vertices.length < 3) return null;
  const holes = holesVertices.filter((hole) => hole.length > 2);
  const loops = [vertices, ...holes];
  const triangles = triangulateLoops(loops, optionalNormal ?? getNormal(vertices));
  if (triangles === null) return null;

  for (const face of vertices[0].faces) if (face.isDuplicate(vertices)) geometry.removeFace(undoredo, face);
  const corners = loops.flat();
  const faces = new Set<Face>();
  for (const triangle of triangles) {
    const face = geometry.addFaceFromVertices(undoredo, [
      ...new Set(triangle.map((corner) => corners[corner])),
    ]);
    if (face) faces.add(face);
  }
  const innerEdges = [...getEdgesFromFaces(faces)].filter(
    (edge) => edge.faces.filter((face) => faces.has(face)).length === 2,
  );
  const filling = quadify(geometry, undoredo, faces, new Set(innerEdges));

  if (selectOnlyHoles && holes.length > 0) filling.clear();
  for (const hole of triangulateHoles ? holes : []) {
    for (const face of insertTriangulatedPolygon(geometry, undoredo, { vertices: hole, optionalNormal }) ??
      [])
      filling.add(face);
  }
  return filling;
}

function triangulateLoops(loops: readonly (readonly Vertex[])[], normal: Vector3Like): IndexTriple[] | null {
  const flatLoops = loops.map((loop) => getProjectionsAlongNormal(loop, normal, loops[0][0]));
  const jitter = createJitter(flatLoops[0]);
  for (let attempt = 0; attempt < MAX_TRIES; attempt++) {
    const [outline, ...holes] = flatLoops.map((loop) =>
      loop.map(({ x, y }) => new Vector2(x + jitter(attempt), y + jitter(attempt))),
    );
    const triangles = triangulateOutline(outline, holes);
    if (triangles !== null) return triangles;
  }
  console.error(`Triangulation was not able to finish with ${MAX_TRIES} tries`);
  return null;
}

/**
 * Returns whether the selected edges, and those of the selected faces, form only loops that nothing else is attached to. When
 * they are one such loop without a face, it is filled, and the filling joins the selection.
 */
export function triangulateSelectionIfSimpleLoop(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  selection: Selection,
): boolean {
  let keptEdges: Iterable<Edge> = [...selection.getEdges()];
  const covered = [...new Set([...keptEdges, ...selection.getEdgesFromFaces()])];
  const isSimpleLoop = covered.every(({ start, end }) => start.edges.length === 2 && end.edges.length === 2);
  const vertices = isSimpleLoop ? getVertexLoopFromEdges(covered) : [];
  if (vertices.length > 0 && vertices.length === covered.length && !getFaceByVertices(vertices)) {
    selection.addFaces(insertTriangulatedPolygon(geometry, undoredo, { vertices }) ?? []);
    keptEdges = growFull(keptEdges);
  }
  selection.clearEdges();
  selection.addEdges(keptEdges);
  return isSimpleLoop;
}
