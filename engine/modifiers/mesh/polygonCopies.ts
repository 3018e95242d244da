import type { BakedShape } from "../../core/geometryBake";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

/** The most faces that a modifier makes of one mesh. Polygons are objects: far more would end the page for lack of memory. */
export const MAX_RESULT_FACES = 600_000;

export function assertFaceCount(count: number): void {
  if (count > MAX_RESULT_FACES)
    throw new RangeError(`The result would have more than ${MAX_RESULT_FACES} faces`);
}

export function copyAsPolygons(geometry: BakedShape): StructuredGeometry {
  return geometry instanceof StructuredGeometry ? geometry.clone() : bufferGeometryToStructured(geometry);
}

export function copyAsTriangles(geometry: BakedShape): QeltBufferGeometry {
  return geometry instanceof StructuredGeometry ? structuredGeometryToBuffer(geometry) : geometry.clone();
}
