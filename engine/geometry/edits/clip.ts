import { Vector3, type Vector3Like } from "../../core/math";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { Vertex } from "../polygonMesh/vertex";

/**
 * Cuts away the faces on the side of a plane that its normal points to; their vertices and edges stay. Faces that cross the
 * plane lose their UVs, and each gets vertices of its own on the cut. It can't be undone.
 */
export function clipGeometry(geometry: StructuredGeometry, origin: Vector3Like, normal: Vector3Like): void {
  const offset = new Vector3();
  for (const face of [...geometry.facesSet]) {
    const heights = face.vertices.map((vertex) => offset.subVectors(vertex, origin).dot(normal));
    if (heights.every((height) => height < 0)) continue;
    const start = heights.findLastIndex((height) => height < 0);
    const vertices: Vertex[] = [];
    const normals: Vector3[] = [];
    for (let step = 0; start >= 0 && step < heights.length; step++) {
      const i = (start + step) % heights.length;
      const j = (i + 1) % heights.length;
      if (heights[i] < 0) {
        vertices.push(face.vertices[i]);
        normals.push(face.normals[i]);
      }
      if (heights[i] < 0 !== heights[j] < 0) {
        const t = heights[i] / (heights[i] - heights[j]);
        vertices.push(new Vertex().lerpVectors(face.vertices[i], face.vertices[j], t));
        normals.push(new Vector3().lerpVectors(face.normals[i], face.normals[j], t).normalize());
      }
    }
    geometry.removeFace(null, face);
    geometry.addFaceFromVertices(null, vertices, normals, false);
  }
}
