import { MeshoptSimplifier } from "meshoptimizer/simplifier";
import type { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import type { SimplifiedMesh } from "../../../scene/qeltWasmModule";
import { expandCorners, indexMesh, VERTEX_SIZE } from "../indexedMesh";

/** How much a change of the normal's three components and of the UV counts, against one of the position. */
const ATTRIBUTE_WEIGHTS = [0.25, 0.25, 0.25, 0.05, 0.05];
/** Relative to the size of the mesh. The target count decides, not the error. */
const MAX_ERROR = 1;
/** Those of a tetrahedron, the least that is still a solid. */
const MIN_TRIANGLES = 4;

export async function createSimplifyModule() {
  await MeshoptSimplifier.ready;
  return { simplifyMesh };
}

/** Removes a fraction of the triangles. The library joins vertices by position, and crosses seams where it has to. */
function simplifyMesh(geometry: QeltBufferGeometry, fraction: number): SimplifiedMesh {
  const { vertices, indices } = indexMesh(geometry);
  const target = 3 * Math.max(MIN_TRIANGLES, Math.round((1 - fraction) * geometry.getFacesLength()));
  if (!(target < indices.length)) return expandCorners(vertices, indices);
  const attributes = new Float32Array(vertices.length);
  attributes.set(vertices.subarray(3));
  const [kept] = MeshoptSimplifier.simplifyWithAttributes(
    indices,
    vertices,
    VERTEX_SIZE,
    attributes,
    VERTEX_SIZE,
    ATTRIBUTE_WEIGHTS,
    null,
    target,
    MAX_ERROR,
    ["Permissive"],
  );
  return expandCorners(vertices, kept);
}
