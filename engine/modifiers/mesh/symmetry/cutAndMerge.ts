import type { BakedShape } from "../../../core/geometryBake";
import { Box3, type Matrix4, type Plane, Vector3 } from "../../../core/math";
import { sliceByPlane } from "../../../geometry/edits/slice";
import type { Edge } from "../../../geometry/polygonMesh/edge";
import { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../../geometry/polygonMesh/vertex";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { copyAsSurface, copyAsTriangles } from "../polygonCopies";

export interface Mirror {
  readonly plane: Plane;
  readonly reflection: Matrix4;
}

/** What lies behind the plane is kept, and what is no further than this in front of it. */
const KEPT_DISTANCE = 0.001;

/**
 * Returns the part of a mesh behind the plane together with its mirror image, or null when there is none. The matrix
 * places the mesh, and the result, in the plane's space.
 */
export function cutAndMerge(geometry: BakedShape, matrix: Matrix4, mirror: Mirror): BakedShape | null {
  const box = geometry.getBoundaryBox(new Box3(), matrix);
  const isCut = box.intersectsPlane(mirror.plane);
  if (!isCut && !(mirror.plane.distanceToPoint(box.max) < KEPT_DISTANCE)) return null;
  const copy = isCut ? copyAsSurface(geometry) : copyAsTriangles(geometry);
  copy.applyMatrix(matrix);
  const result = copy instanceof StructuredGeometry ? weldHalves(copy, mirror) : addMirrorImage(copy, mirror);
  result.applyMatrix(matrix.clone().invert());
  return result;
}

function addMirrorImage(geometry: QeltBufferGeometry, { reflection }: Mirror): QeltBufferGeometry {
  const image = geometry.clone();
  image.applyMatrix(reflection);
  const merged = new QeltBufferGeometry();
  merged.mergeGeometries([geometry, image]);
  return merged;
}

function weldHalves(mesh: StructuredGeometry, { plane, reflection }: Mirror): StructuredGeometry {
  const outCutVertices: Vertex[] = [];
  sliceByPlane(mesh, null, {
    origin: plane.coplanarPoint(new Vector3()),
    normal: plane.normal,
    outCutVertices,
  });
  for (const vertex of [...mesh.verticesSet]) {
    if (!(plane.distanceToPoint(vertex) < KEPT_DISTANCE)) mesh.removeVertex(null, vertex);
  }
  const seam = new Set(outCutVertices);
  removeInnerWalls(mesh, seam);

  const image = new StructuredGeometry();
  const toImage = image.cloneAndMergeGeometry(null, mesh).elements.vertexMap;
  const toMesh = mesh.cloneAndMergeGeometry(null, image.applyMatrix(reflection)).elements.vertexMap;
  for (const vertex of seam) {
    const twin = toMesh.get(toImage.get(vertex) as Vertex);
    if (twin) mesh.collapseTwoVerts(null, vertex, twin);
  }
  return mesh;
}

/** Where a solid lies against the plane with a flat side, that side would end up inside, and keep it from being closed. */
function removeInnerWalls(mesh: StructuredGeometry, seam: ReadonlySet<Vertex>): void {
  const walls = [...mesh.facesSet].filter(
    ({ vertices, edges }) =>
      vertices.every((vertex) => seam.has(vertex)) && edges.every((edge) => edge.isManifold()),
  );
  for (const wall of walls) mesh.removeFace(null, wall);
  const isLoose = (edge: Edge) => edge.faces.length === 0;
  for (const edge of walls.flatMap(({ edges }) => edges).filter(isLoose)) mesh.removeEdge(null, edge);
}
