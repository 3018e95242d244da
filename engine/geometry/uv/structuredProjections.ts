import { type Quaternion, Vector2, Vector3, type Vector3Like } from "../../core/math";
import { getLookQuaternion } from "../../core/math/mathHelpers";
import { equalsFloat } from "../../core/math/scalars";
import { UV_TYPE } from "../geometry";
import { getContinuousComponents } from "../polygonMesh/connectedComponents";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { getVerticesCenter } from "../polygonMesh/getVerticesCenter";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { Vertex } from "../polygonMesh/vertex";
import { findBoxSide, getBoxSides } from "./boxSides";
import { FULL_TURN, type GetUVCoords, getCylinderCoords, getSphereCoords } from "./curvilinearCoords";
import { createPlaneProjection } from "./planeProjection";

// These projections give faces new UV faces in a UV set that has to exist. Nothing of it is recorded.

const AXIS = new Vector3(0, 0, 1);
const NO_SEAMS: ReadonlySet<Edge> = new Set();

/**
 * Projects from an axis outward, into the first UV set. The first corner of a face places it, and the others follow
 * within half a turn, so that a face across the seam stays whole. Corners at one vertex share a UV vertex when their
 * UVs agree.
 */
export function curvilinearProjectStructured(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  center: Vector3Like,
  orientation: Quaternion,
  getCoords: GetUVCoords,
  cylinderHalfHeight = 1,
): void {
  const textureGeometry = geometry.getTextureGeometry(UV_TYPE.TEXCOORD0)!; // the caller adds it
  const toProjection = orientation.clone().conjugate();
  const uvVertices = new Map<Vertex, Vertex>();
  const point = new Vector3();
  const uv = new Vector2();
  for (const face of faces) {
    let turn: number | null = null; // of the face's first corner, in u
    const corners = face.vertices.map((vertex) => {
      point.subVectors(vertex, center).applyQuaternion(toProjection);
      if (turn !== null) point.applyAxisAngle(AXIS, -turn * FULL_TURN);
      getCoords(point, turn === null, cylinderHalfHeight, uv);
      if (turn === null) turn = uv.x;
      else uv.x += turn;
      const known = uvVertices.get(vertex);
      if (known && equalsFloat(known.x, uv.x) && equalsFloat(known.y, uv.y)) return known;
      const uvVertex = new Vertex(uv.x, uv.y);
      if (!known) uvVertices.set(vertex, uvVertex);
      return uvVertex;
    });
    geometry.disassociateFaces(null, face, UV_TYPE.TEXCOORD0);
    const uvFace = textureGeometry.addFaceFromVertices(null, corners);
    geometry.associateFaces(null, face, uvFace, UV_TYPE.TEXCOORD0);
  }
}

export function sphericalProjectStructured(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  center: Vector3Like,
  orientation: Quaternion,
): void {
  curvilinearProjectStructured(geometry, faces, center, orientation, getSphereCoords);
}

export function cylindricalProjectStructured(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  center: Vector3Like,
  orientation: Quaternion,
  halfHeight: number,
): void {
  curvilinearProjectStructured(geometry, faces, center, orientation, getCylinderCoords, halfHeight);
}

/**
 * Projects along a plane on which one texture is as wide as `left`, as high as `up` and centred on the origin. Faces
 * that aren't connected share no UV vertices, unless they keep the UV faces that they have.
 */
export function planarProjectStructured(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  origin: Vector3Like,
  left: Vector3,
  up: Vector3,
  uvType: UV_TYPE,
  reuseAssociation = false,
): void {
  if (!reuseAssociation) associateFacesToGroups(geometry, faces, uvType);
  const project = createPlaneProjection(origin, left, up);
  for (const face of faces) {
    const uvVertices = face.getAssociatedFace(uvType)!.vertices;
    face.vertices.forEach((vertex, i) => {
      project(vertex, uvVertices[i]);
      uvVertices[i].z = 0;
    });
  }
}

/** Projects every face from the side of a box that it faces most, and returns the faces of each side. */
export function boxProjectStructured(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  origin: Vector3Like,
  orientation: Quaternion,
  uvType: UV_TYPE,
  scale: Vector3,
): Set<Face>[] {
  const sides = getBoxSides(orientation, scale);
  const facesOfSides = sides.map(() => new Set<Face>());
  for (const face of faces) facesOfSides[findBoxSide(sides, face.getNormal())].add(face);
  facesOfSides.forEach((sideFaces, i) => {
    planarProjectStructured(geometry, sideFaces, origin, sides[i].left, sides[i].up, uvType);
  });
  return facesOfSides;
}

/** Projects along the mean direction of the faces, centred and as large as fits into one texture. */
export function quickPlanarProject(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  uvType: UV_TYPE,
  reuseAssociation = false,
): void {
  const normal = new Vector3();
  const vertices = new Set<Vertex>();
  for (const face of faces) {
    normal.add(face.getNormal());
    for (const vertex of face.vertices) vertices.add(vertex);
  }
  const center = getVerticesCenter(vertices);
  const rotation = getLookQuaternion(normal, AXIS);
  const left = new Vector3(0, 1, 0).applyQuaternion(rotation);
  const up = new Vector3(0, 0, 1).applyQuaternion(rotation);
  const size = Math.max(getExtent(vertices, left) || 1, getExtent(vertices, up) || 1);
  left.multiplyScalar(size);
  up.multiplyScalar(size);
  planarProjectStructured(geometry, faces, center, left, up, uvType, reuseAssociation);
}

function getExtent(points: Iterable<Vector3>, direction: Vector3): number {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const point of points) {
    const distance = point.dot(direction);
    min = Math.min(min, distance);
    max = Math.max(max, distance);
  }
  return max - min;
}

/** Makes a chart of every group of faces that is connected through edges, and returns the groups. */
export function associateFacesToGroups(
  geometry: StructuredGeometry,
  faces: ReadonlySet<Face>,
  uvType: UV_TYPE,
): Set<Face>[] {
  const rest = new Set(faces);
  const groups: Set<Face>[] = [];
  for (const seed of rest) {
    const group = new Set<Face>();
    const stack = [seed];
    rest.delete(seed);
    for (let face = stack.pop(); face; face = stack.pop()) {
      group.add(face);
      for (const neighbour of face.getNeighbours()) if (rest.delete(neighbour)) stack.push(neighbour);
    }
    associateChart(geometry, group, uvType);
    groups.push(group);
  }
  return groups;
}

/**
 * Gives the faces of a chart new UV faces, which share their UV vertices except across seams, and lays them out as
 * seen from the front. Returns the UV faces.
 */
export function associateChart(
  geometry: StructuredGeometry,
  chart: ReadonlySet<Face>,
  uvType: UV_TYPE,
  seams: ReadonlySet<Edge> = NO_SEAMS,
): Set<Face> {
  const textureGeometry = geometry.getTextureGeometry(uvType)!; // the caller adds it
  for (const face of chart) geometry.disassociateFaces(null, face, uvType);

  const fans = getFansAtSeams(seams);
  const uvVertices = new Map<Vertex | Face[], Vertex>();
  const uvFaces = new Set<Face>();
  for (const face of chart) {
    const corners = face.vertices.map((vertex) => {
      const place = fans.get(vertex)?.find((fan) => fan.includes(face)) ?? vertex;
      const uvVertex = uvVertices.get(place) ?? new Vertex();
      uvVertices.set(place, uvVertex);
      return uvVertex;
    });
    const uvFace = textureGeometry.addFaceFromVertices(null, corners)!; // faces have three corners or more
    geometry.associateFaces(null, face, uvFace, uvType);
    uvFaces.add(uvFace);
  }
  quickPlanarProject(geometry, chart, uvType, true);
  return uvFaces;
}

/** The faces at every vertex of a seam, in groups that the seams separate. */
function getFansAtSeams(seams: ReadonlySet<Edge>): Map<Vertex, Face[][]> {
  const fans = new Map<Vertex, Face[][]>();
  const getUnpartedNeighbours = (face: Face) =>
    face.edges.flatMap((edge) => (seams.has(edge) ? [] : edge.faces));
  for (const { start, end } of seams) {
    for (const vertex of [start, end]) {
      if (!fans.has(vertex)) fans.set(vertex, getContinuousComponents(vertex.faces, getUnpartedNeighbours));
    }
  }
  return fans;
}
