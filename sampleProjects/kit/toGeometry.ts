/*
 * Turns grids of points into a triangle buffer with normals and texture coordinates. Points are
 * first welded to ids; then each triangle corner gets its own entry in the arrays, so corners can
 * share an id and a normal but differ in UVs. The normals are computed last from the finished
 * positions, summed for each id and spread out to the corners again.
 */
import { Vector3 } from "../../engine/core/math";
import { UV_TYPE } from "../../engine/geometry/geometry";
import { QeltBufferGeometry } from "../../engine/geometry/triangleArrays/bufferGeometry";
import { measure } from "./curves";
import type { Surface } from "./surfaces";

/** The length that a texture covers once. */
const UV_LENGTH = 100;

/** Coarser numbers make for smaller files. Adding 0 turns -0 into 0. */
const snap = (value: number, stepsPerUnit: number) => Math.round(value * stepsPerUnit) / stepsPerUnit + 0;

/** Of several `measure` results, that of the longest curve. */
const longest = (measures: readonly number[][]) =>
  measures.reduce((a, b) => (b[b.length - 1] > a[a.length - 1] ? b : a));

/** Welds the grids, shades them smoothly, and lays out UVs at true size. */
export function toGeometry(surface: Surface): QeltBufferGeometry {
  const ids = new Map<string, number>();
  const positions: Vector3[] = [];
  const weld = (point: Vector3): number => {
    const snapped = point.toArray().map((value) => snap(value, 1024));
    // `push` returns the new length, so one less is the index. `??` rather than `||` keeps id 0
    // valid.
    const id = ids.get(snapped.join()) ?? positions.push(new Vector3(...snapped)) - 1;
    ids.set(snapped.join(), id);
    return id;
  };

  const corners = surface.flatMap((grid) => {
    // One scale for the whole grid keeps texture lines straight, and a row shrunk to a point, as
    // at a pole, still gets the spread of the longest row.
    const us = longest(grid.map(measure));
    const vs = longest(grid[0].map((_, column) => measure(grid.map((row) => row[column]))));
    const points = grid.map((row, j) => row.map((point, i) => ({ id: weld(point), uv: [us[i], vs[j]] })));
    return points.slice(1).flatMap((upper, j) =>
      upper.slice(1).flatMap((c, i) => {
        // Because of `slice(1)`, `upper` is row j + 1 and `c` is column i + 1. From the front, a,
        // b, c, d run counterclockwise from the lower left.
        const [a, b, d] = [points[j][i], points[j][i + 1], upper[i]];
        const triangles = [
          [a, b, c],
          [a, c, d],
        ];
        // Drops triangles with welded corners, which have no area. At a pole where a and b
        // coincide, a, c, d remains.
        return triangles.filter((triangle) => new Set(triangle.map(({ id }) => id)).size === 3).flat();
      }),
    );
  });

  // These are weld ids, one for each corner, not places in `vertices`, where positions are
  // repeated.
  const vertexIndices = Uint32Array.from(corners, ({ id }) => id);
  const geometry = new QeltBufferGeometry();
  geometry.vertices = new Float32Array(corners.flatMap(({ id }) => positions[id].toArray()));
  geometry.vertexIndices = vertexIndices;
  geometry.normals = computeNormals(geometry.vertices, vertexIndices);
  const uvs = corners.flatMap(({ uv }) => uv.map((length) => snap(length / UV_LENGTH, 8192)));
  geometry.uvs.set(UV_TYPE.TEXCOORD0, new Float32Array(uvs));
  return geometry;
}

/** Weighted by area and corner angle: flat faces stay flat beside their narrow roundings. */
function computeNormals(vertices: Float32Array, vertexIndices: Uint32Array): Float32Array {
  const sums: Vector3[] = [];
  for (const [corner, id] of vertexIndices.entries()) {
    const first = corner - (corner % 3);
    // Stays within the triangle: corner 4 reads corners 4, 5 and 3.
    const [own, next, previous] = [0, 1, 2].map((k) =>
      new Vector3().fromArray(vertices, 3 * (first + ((corner + k) % 3))),
    );
    // Must come before `cross`, which overwrites `next`. The cross product's length is twice the
    // area, which gives the weight by area.
    const angle = next.sub(own).angleTo(previous.sub(own));
    sums[id] = next
      .cross(previous)
      .multiplyScalar(angle)
      .add(sums[id] ?? new Vector3());
  }
  const normals = sums.map((sum) => sum.normalize().toArray());
  return new Float32Array([...vertexIndices].flatMap((id) => normals[id].map((value) => snap(value, 4096))));
}
