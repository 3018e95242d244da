import type { Box3 } from "../../core/math";
import type { BakedShape } from "../../core/model/geometryBake";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { getPositionKey } from "../../geometry/edits/cleanUp";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import { getRoundingError, weld } from "../../geometry/polygonMesh/welding/weld";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

/** The most faces that a modifier makes of one mesh. Polygons are objects, so far more would exhaust the memory. */
export const MAX_RESULT_FACES = 300_000;

/** The most polygons that a modifier copies or makes in all, since the page stops meanwhile. */
export const MAX_COPIED_POLYGONS = 600_000;

export function assertFaceCount(count: number): void {
  if (count > MAX_RESULT_FACES)
    throw new RangeError(`The result would have more than ${MAX_RESULT_FACES} faces`);
}

/** Whether a mesh can be copied as polygons without stopping the page for long. */
export function canCopyAsPolygons(geometry: BakedShape): boolean {
  return countPolygons(geometry).polygons <= MAX_RESULT_FACES;
}

/** The polygons that a copy of a mesh has, with their corners. Triangles in no group are polygons too. */
export function countPolygons(geometry: BakedShape): { readonly polygons: number; readonly corners: number } {
  if (geometry instanceof StructuredGeometry) {
    let corners = 0;
    for (const { vertices } of geometry.facesSet) corners += vertices.length;
    return { polygons: geometry.facesSet.size, corners };
  }
  const groups = geometry.triangulations ?? [];
  const grouped = groups.reduce((count, { length }) => count + length, 0);
  const single = Math.max(0, geometry.getFacesLength() - grouped);
  return { polygons: groups.length + single, corners: grouped + 2 * groups.length + 3 * single };
}

export function copyAsPolygons(geometry: BakedShape): StructuredGeometry {
  return geometry instanceof StructuredGeometry ? geometry.clone() : bufferGeometryToStructured(geometry);
}

/**
 * As `copyAsPolygons`, without the cracks that rounding leaves in files that store triangles by their positions: a corner
 * at 1e-16 and its neighbour's at 0 are one vertex. A mesh that was split on purpose, at equal positions, stays split.
 * Part of a mesh needs the box of the whole, which rounding depends on.
 */
export function copyAsSurface(geometry: BakedShape, box?: Box3): StructuredGeometry {
  const mesh = copyAsPolygons(geometry);
  const border = new Set<Vertex>();
  for (const { start, end, faces } of mesh.edgesSet) if (faces.length === 1) border.add(start).add(end);
  if (border.size === 0 || new Set(Array.from(border, getPositionKey)).size < border.size) return mesh;
  const threshold = getRoundingError(box ?? mesh.getBoundaryBox());
  if (threshold > 0) weld(mesh, null, border, threshold);
  return mesh;
}

export function copyAsTriangles(geometry: BakedShape): QeltBufferGeometry {
  return geometry instanceof StructuredGeometry ? structuredGeometryToBuffer(geometry) : geometry.clone();
}
