import { Box3, type Matrix4, type Plane, Vector3 } from "../../../core/math";
import type { BakedShape } from "../../../core/model/geometryBake";
import { sliceByPlane } from "../../../geometry/edits/slice";
import { splitFaceBySimplePath } from "../../../geometry/edits/split";
import type { Edge } from "../../../geometry/polygonMesh/edge";
import type { Face } from "../../../geometry/polygonMesh/face";
import { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../../geometry/polygonMesh/vertex";
import { getWeldDistance } from "../../../geometry/polygonMesh/welding/weld";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { copyAsSurface, copyAsTriangles } from "../polygonCopies";

export interface Mirror {
  readonly plane: Plane;
  readonly reflection: Matrix4;
}

/**
 * Returns the part of a mesh behind the plane together with its mirror image, or null when there is none. What is close
 * enough to the plane to be welded counts as behind it. The matrix places the mesh, and the result, in the plane's space.
 */
export function cutAndMerge(geometry: BakedShape, matrix: Matrix4, mirror: Mirror): BakedShape | null {
  const box = geometry.getBoundaryBox(new Box3(), matrix);
  const tolerance = getWeldDistance(box);
  const isCut = box.intersectsPlane(mirror.plane);
  if (!isCut && !(mirror.plane.distanceToPoint(box.max) < tolerance)) return null;
  const copy = isCut
    ? copyAsSurface(withoutFront(geometry, matrix, mirror.plane, tolerance), geometry.getBoundaryBox())
    : copyAsTriangles(geometry);
  copy.applyMatrix(matrix);
  const result =
    copy instanceof StructuredGeometry ? weldHalves(copy, mirror, tolerance) : addMirrorImage(copy, mirror);
  result.applyMatrix(matrix.clone().invert());
  return result;
}

/** Drops the polygons in front of the plane that don't touch it: far more than cutting, it takes time to copy polygons. */
function withoutFront(geometry: BakedShape, matrix: Matrix4, plane: Plane, tolerance: number): BakedShape {
  if (geometry instanceof StructuredGeometry) return geometry;
  const point = new Vector3();
  const isInFront = (triangle: number) =>
    [0, 3, 6].every(
      (i) =>
        plane.distanceToPoint(point.fromArray(geometry.vertices, 9 * triangle + i).applyMatrix4(matrix)) >
        tolerance,
    );
  const part = geometry.clone();
  part.removeFaces(
    geometry
      .getFullTriangulations(false)
      .filter((polygon) => polygon.every(isInFront))
      .flat(),
  );
  return part;
}

function addMirrorImage(geometry: QeltBufferGeometry, { reflection }: Mirror): QeltBufferGeometry {
  const image = geometry.clone();
  image.applyMatrix(reflection);
  const merged = new QeltBufferGeometry();
  merged.mergeGeometries([geometry, image]);
  return merged;
}

function weldHalves(
  mesh: StructuredGeometry,
  { plane, reflection }: Mirror,
  tolerance: number,
): StructuredGeometry {
  const seam = slice(mesh, plane, tolerance);
  const walls = findInnerWalls(mesh, seam);
  for (const vertex of [...mesh.verticesSet]) {
    if (!(plane.distanceToPoint(vertex) < tolerance)) mesh.removeVertex(null, vertex);
  }
  removeWalls(mesh, walls);

  const image = new StructuredGeometry();
  const toImage = image.cloneAndMergeGeometry(null, mesh).elements.vertexMap;
  const toMesh = mesh.cloneAndMergeGeometry(null, image.applyMatrix(reflection)).elements.vertexMap;
  for (const vertex of seam) {
    const twin = toMesh.get(toImage.get(vertex) as Vertex);
    if (twin) mesh.collapseTwoVerts(null, vertex, twin);
  }
  return mesh;
}

/** Returns the vertices on the cut. */
function slice(mesh: StructuredGeometry, plane: Plane, tolerance: number): Set<Vertex> {
  const outCutVertices: Vertex[] = [];
  const options = { origin: plane.coplanarPoint(new Vector3()), normal: plane.normal, outCutVertices };
  sliceByPlane(mesh, null, options);
  // A concave face with a side in the plane stays whole, and would leave a hole. Its triangles can be cut.
  const uncut = [...mesh.facesSet].filter(({ vertices }) =>
    [-1, 1].every((side) => vertices.some((vertex) => side * plane.distanceToPoint(vertex) >= tolerance)),
  );
  for (const face of uncut) {
    const triangles = face.getTriangulatedIndices().map((corners) => corners.map((i) => face.vertices[i]));
    for (const [a, b, c] of triangles) {
      for (const side of [
        [a, b],
        [b, c],
        [c, a],
      ])
        splitFaceBySimplePath(mesh, null, side);
    }
  }
  if (uncut.length > 0) sliceByPlane(mesh, null, options);
  return new Set(outCutVertices);
}

/**
 * The faces of a solid that lie in the plane. They would end up inside, and keep it from being closed. A sheet that lies
 * in the plane is recognised by its border, and stays.
 */
function findInnerWalls(mesh: StructuredGeometry, seam: ReadonlySet<Vertex>): Face[] {
  const flat = [...mesh.facesSet].filter(({ vertices }) => vertices.every((vertex) => seam.has(vertex)));
  return flat.every(({ edges }) => edges.every((edge) => edge.isManifold())) ? flat : [];
}

function removeWalls(mesh: StructuredGeometry, walls: readonly Face[]): void {
  for (const wall of walls) mesh.removeFace(null, wall);
  const isLoose = (edge: Edge) => edge.faces.length === 0;
  for (const edge of walls.flatMap(({ edges }) => edges).filter(isLoose)) mesh.removeEdge(null, edge);
}
