import type { BakedShape } from "../../core/model/geometryBake";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { getPositionKey } from "../../geometry/edits/cleanUp";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import { getRoundingError, weld } from "../../geometry/polygonMesh/welding/weld";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

/** The most faces that a modifier makes of one mesh. Polygons are objects, so far more would exhaust the memory. */
export const MAX_RESULT_FACES = 300_000;

export const TOO_MANY_POLYGONS = `A mesh has more than ${MAX_RESULT_FACES} polygons: it is shown unchanged.`;

export function assertFaceCount(count: number): void {
  if (count > MAX_RESULT_FACES)
    throw new RangeError(`The result would have more than ${MAX_RESULT_FACES} faces`);
}

/** Whether a mesh can be copied as polygons without stopping the page for long. */
export function canCopyAsPolygons(geometry: BakedShape): boolean {
  const count =
    geometry instanceof StructuredGeometry
      ? geometry.facesSet.size
      : (geometry.triangulations?.length ?? geometry.getFacesLength());
  return count <= MAX_RESULT_FACES;
}

export function copyAsPolygons(geometry: BakedShape): StructuredGeometry {
  return geometry instanceof StructuredGeometry ? geometry.clone() : bufferGeometryToStructured(geometry);
}

/**
 * As `copyAsPolygons`, without the cracks that rounding leaves in files that store triangles by their positions: a corner
 * at 1e-16 and its neighbour's at 0 are one vertex. A mesh that was split on purpose, at equal positions, stays split.
 */
export function copyAsSurface(geometry: BakedShape): StructuredGeometry {
  const mesh = copyAsPolygons(geometry);
  const border = new Set<Vertex>();
  for (const { start, end, faces } of mesh.edgesSet) if (faces.length === 1) border.add(start).add(end);
  if (border.size === 0 || new Set(Array.from(border, getPositionKey)).size < border.size) return mesh;
  const threshold = getRoundingError(mesh.getBoundaryBox());
  if (threshold > 0) weld(mesh, null, border, threshold);
  return mesh;
}

export function copyAsTriangles(geometry: BakedShape): QeltBufferGeometry {
  return geometry instanceof StructuredGeometry ? structuredGeometryToBuffer(geometry) : geometry.clone();
}
