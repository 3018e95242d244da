import type { Recorder } from "../../core/undoRedo";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../conversions";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { Vertex } from "../polygonMesh/vertex";
import { removeFacesWithZeroSurfaceAreaFromStructuredGeometry } from "../polygonMesh/welding/weld";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";

/** A key that only exactly equal positions share; 0 and -0 are equal. */
export const getPositionKey = ({ x, y, z }: Vertex) => `${x} ${y} ${z}`;

/** Merges every vertex into the first one at exactly its position. */
export function weldPointsOnTheSamePosition(geometry: StructuredGeometry, undoredo: Recorder = null): void {
  const keptVertices = new Map<string, Vertex>();
  for (const vertex of geometry.verticesSet) {
    const key = getPositionKey(vertex);
    const kept = keptVertices.get(key);
    if (kept) geometry.collapseTwoVerts(undoredo, kept, vertex);
    else keptVertices.set(key, vertex);
  }
}

/** Also welds the geometry, and gives it flat normals and new tangents. */
export function removeFacesWithZeroSurfaceAreaFromBufferGeometry(geometry: QeltBufferGeometry): void {
  const mesh = bufferGeometryToStructured(geometry);
  removeFacesWithZeroSurfaceAreaFromStructuredGeometry(mesh);
  const cleaned = structuredGeometryToBuffer(mesh);
  cleaned.computeNormals();
  cleaned.computeTangents();
  geometry.copy(cleaned);
}
