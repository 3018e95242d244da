/*
 * Computes the points, texture coordinates and indices of a torus as plain arrays, and turns such
 * arrays into an engine geometry with quads, normals and tangents.
 */
import { UV_TYPE } from "../../engine/geometry/geometry";
import { QeltBufferGeometry } from "../../engine/geometry/triangleArrays/bufferGeometry";

/** A torus of quads in indexed form, with two triangles per quad. */
export function makeTorus(triangleCount: number) {
  const rings = Math.round(Math.sqrt(triangleCount));
  // Rounding makes the count approximate: 20,000 gives 141 rings of 71 sides, which is 20,022
  // triangles.
  const sides = Math.round(triangleCount / 2 / rings);
  const positions: number[] = [];
  const uvs: number[] = [];
  const indices: number[] = [];
  for (let ring = 0; ring < rings; ring++) {
    for (let side = 0; side < sides; side++) {
      const [u, v] = [ring / rings, side / sides];
      const radius = 300 + 100 * Math.cos(2 * Math.PI * v);
      positions.push(radius * Math.cos(2 * Math.PI * u), radius * Math.sin(2 * Math.PI * u));
      positions.push(100 * Math.sin(2 * Math.PI * v));
      uvs.push(u, v);
      // The last ring and side join the first again instead of repeating their points, so the
      // texture coordinates fall back to 0 across those seams.
      const [nextRing, nextSide] = [(ring + 1) % rings, (side + 1) % sides];
      const [a, b] = [ring * sides + side, nextRing * sides + side];
      const [c, d] = [nextRing * sides + nextSide, ring * sides + nextSide];
      indices.push(a, b, c, a, c, d);
    }
  }
  return { positions, uvs, indices };
}

type Torus = ReturnType<typeof makeTorus>;

export function makeGeometry({ positions, uvs, indices }: Torus): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  geometry.setFromIndexedBuffers(positions, indices, null, new Map([[UV_TYPE.TEXCOORD0, uvs]]));
  // A quad has six indices, and its two triangles follow each other: quad 3 consists of triangles
  // 6 and 7.
  geometry.triangulations = Array.from({ length: indices.length / 6 }, (_, quad) => [2 * quad, 2 * quad + 1]);
  geometry.computeNormals();
  geometry.computeTangents();
  return geometry;
}
