import { toRad } from "../../core/math/mathHelpers";
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";

/** The edges of two faces at which the solid's interior angle is at most the tolerance. */
export function selectEdgesByAngle(geometry: StructuredGeometry, toleranceInDegrees: number): Edge[] {
  const least = 2 * Math.PI - toRad(toleranceInDegrees);
  return [...geometry.edgesSet].filter((edge) => edge.getAngleBetweenFaces() >= least);
}
