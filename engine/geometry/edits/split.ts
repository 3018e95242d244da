import type { Vector3, Vector3Like } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { Vertex } from "../polygonMesh/vertex";
import { isPointInPolygon } from "../tools/predicates";
import { getBarycentricCoordinates } from "../tools/triangles";
import { getProjectionsAlongNormal, getTriangulatedIndices, type IndexTriple } from "../triangulation";
import { mapFaceUvs } from "./faceUvs";

// Faces that are rebuilt here keep their UVs and get flat normals.

/**
 * Inserts a vertex into an edge and its faces, and returns it. `param` runs from 0 at the edge's start to 1 at its end; it
 * places the vertex unless one is given, and interpolates the UVs.
 */
export function splitEdge(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  edge: Edge,
  param?: number | null,
  vertex?: Vertex | null,
): Vertex {
  const { start, end } = edge;
  const share = param ?? (vertex ? findInterpolationFactor(start, end, vertex) : 0.5);
  const cut = vertex ?? new Vertex().lerpVectors(start, end, share);
  const newFaces = edge.faces.map((face) => {
    const i = face.edges.indexOf(edge);
    const t = face.vertices[i] === start ? share : 1 - share;
    return {
      vertices: face.vertices.toSpliced(i + 1, 0, cut),
      uvs: mapFaceUvs(face, (uvs) =>
        uvs.toSpliced(i + 1, 0, new Vertex().lerpVectors(uvs[i], uvs[(i + 1) % uvs.length], t)),
      ),
    };
  });
  geometry.addEdgeFromVertices(undoredo, start, cut);
  geometry.addEdgeFromVertices(undoredo, end, cut);
  geometry.removeEdge(undoredo, edge);
  for (const face of newFaces) geometry.createAddAndAssociateFaces(undoredo, face);
  return cut;
}

/** Splits the face that a path crosses from one of its corners to another. Does nothing when there is no such face. */
export function splitFaceBySimplePath(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  path: readonly Vertex[],
): void {
  if (path.length < 2) return;
  const face = path[0].faces.find((face) => isCrossedBy(face, path));
  if (!face) return;
  const [first, last] = [path[0], path[path.length - 1]].map((vertex) => face.vertices.indexOf(vertex));
  const factors = findInterpolationFactors(face.vertices, path.slice(1, -1));
  // Both halves share the UV vertices along the path. A vertex outside the face takes the UVs of the path's start.
  const pathUvs = mapFaceUvs(face, (uvs) => [
    uvs[first].clone(),
    ...factors.map((factor) => (factor ? interpolate(uvs, factor) : uvs[first].clone())),
    uvs[last].clone(),
  ]);
  const getHalf = (from: number, to: number, order: (path: readonly Vertex[]) => readonly Vertex[]) => {
    const getCorners = (corners: readonly Vertex[], cut: readonly Vertex[]) => [
      ...(from < to ? corners.slice(from + 1, to) : [...corners.slice(from + 1), ...corners.slice(0, to)]),
      ...order(cut),
    ];
    const uvs = Array.from(
      pathUvs,
      ([type, cut]) => [type, getCorners(face.getAssociatedFace(type)!.vertices, cut)] as const,
    );
    return { vertices: getCorners(face.vertices, path), uvs: new Map(uvs) };
  };
  const halves = [getHalf(first, last, (cut) => cut.toReversed()), getHalf(last, first, (cut) => cut)];
  geometry.removeFace(undoredo, face);
  for (const half of halves) geometry.createAddAndAssociateFaces(undoredo, half);
}

const ORIGIN = { x: 0, y: 0 };

function isCrossedBy(face: Face, path: readonly Vertex[]): boolean {
  if (!face.vertices.includes(path[path.length - 1])) return false;
  if (path.length === 2 && face.areVerticesAdjacent(path[0], path[1])) return false;
  const normal = face.getNormal();
  return path.slice(1).every((vertex, i) => {
    const middle = vertex.clone().lerp(path[i], 0.5);
    return isPointInPolygon(ORIGIN, getProjectionsAlongNormal(face.vertices, normal, middle));
  });
}

/** Where a point lies in a polygon: three of its corners and their weights. */
export interface InterpolationFactors {
  readonly indices: IndexTriple;
  readonly baryCoords: Vector3;
}

/** Points on the side between two triangles must not fall through by rounding. */
const WEIGHT_TOLERANCE = 1e-9;

/** Returns the factors of each point; null for one outside the polygon. */
export function findInterpolationFactors(
  polygon: readonly Vector3Like[],
  points: readonly Vector3Like[],
): (InterpolationFactors | null)[] {
  const triangles = points.length > 0 ? getTriangulatedIndices(polygon) : [];
  return points.map((point) => {
    for (const indices of triangles) {
      const [a, b, c] = indices;
      const baryCoords = getBarycentricCoordinates(point, polygon[a], polygon[b], polygon[c]);
      if (Math.min(...baryCoords) >= -WEIGHT_TOLERANCE) return { indices, baryCoords };
    }
    return null;
  });
}

function interpolate(corners: readonly Vertex[], { indices, baryCoords }: InterpolationFactors): Vertex {
  return indices.reduce(
    (sum, corner, i) => sum.addScaledVector(corners[corner], baryCoords.getComponent(i)),
    new Vertex(),
  );
}

/** Returns how far a point is from the start of a segment, in lengths of the segment. */
export function findInterpolationFactor(start: Vector3, end: Vector3Like, point: Vector3Like): number {
  return start.distanceTo(point) / start.distanceTo(end) || 0;
}
