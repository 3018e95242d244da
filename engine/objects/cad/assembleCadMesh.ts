/*
 * Turns the indexed faces of a CAD mesh into a geometry that stores position, normal and UV for
 * each triangle corner. Normals that stray from their triangle are replaced on the way, then
 * vertex ids and tangents are derived from the filled arrays.
 */
import { Triangle, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { CadMesh } from "./occtModule";

/** A corner's normal that agrees less with its triangle's is replaced by it: about 30 degrees. */
const MIN_NORMAL_DOT = 0.87;

/** Lays the triangles of all faces out one after the other. */
export function assembleCadMesh(mesh: CadMesh): QeltBufferGeometry {
  // A triangle takes nine indices: three of positions, three of normals, three of UVs. Corner 1 of
  // the second triangle (k = 9) reads entries 10, 13 and 16.
  const triangleCount = mesh.indices.reduce((count, face) => count + face.length / 9, 0);
  const vertices = new Float32Array(9 * triangleCount);
  const normals = new Float32Array(9 * triangleCount);
  const uvs = new Float32Array(6 * triangleCount);
  const points = [new Vector3(), new Vector3(), new Vector3()];
  const [faceNormal, normal] = [new Vector3(), new Vector3()];

  let corner = 0;
  for (const face of mesh.indices) {
    for (let k = 0; k < face.length; k += 9) {
      for (let c = 0; c < 3; c++) points[c].fromArray(mesh.positions, 3 * face[k + c]);
      Triangle.getNormal(points[0], points[1], points[2], faceNormal);
      for (let c = 0; c < 3; c++, corner++) {
        points[c].toArray(vertices, 3 * corner);
        normal.fromArray(mesh.normals, 3 * face[k + 3 + c]);
        // A missing normal of zeros has a dot product of 0, so it is replaced too.
        (normal.dot(faceNormal) >= MIN_NORMAL_DOT ? normal : faceNormal).toArray(normals, 3 * corner);
        uvs[2 * corner] = mesh.uvs[2 * face[k + 6 + c]];
        uvs[2 * corner + 1] = mesh.uvs[2 * face[k + 6 + c] + 1];
      }
    }
  }

  const geometry = Object.assign(new QeltBufferGeometry(), { vertices, normals });
  // The UVs have to be set before the tangents are computed.
  geometry.uvs.set(UV_TYPE.TEXCOORD0, uvs);
  geometry.createVertexIndices();
  geometry.computeTangents();
  geometry.correctNormalsToOutward();
  return geometry.checkValues("", [], new Set());
}
