import { Vector3 } from "../../core/math";
import { gatherElements } from "../../geometry/triangleArrays/cornerArrays";
import { type FailedTries, getTriangulatedIndices } from "../../geometry/triangulation";

/** Polygons as files list them: their corners one after another, each naming a point. */
export interface Polygons {
  /** x, y, z of each point. */
  readonly positions: ArrayLike<number>;
  /** The point of each corner. */
  readonly points: ArrayLike<number>;
  /** The corners of polygon p are those from `starts[p]` up to `starts[p + 1]`. */
  readonly starts: ArrayLike<number>;
  /** Of all polygons of the file. */
  readonly failedTries: FailedTries;
}

export interface TriangulatedPolygons {
  /** For each triangle corner, the polygon corner that it is. */
  readonly corners: Uint32Array;
  /** The triangles of each polygon that has any. */
  readonly triangulations: number[][];
}

const quad = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];

export function getPolygonPositions(
  { positions, points, starts }: Polygons,
  polygon: number,
  target?: Vector3[],
): Vector3[] {
  const start = starts[polygon];
  const result = target ?? Array.from({ length: starts[polygon + 1] - start }, () => new Vector3());
  for (let i = 0; i < result.length; i++) result[i].fromArray(positions, 3 * points[start + i]);
  return result;
}

/** Cuts the listed polygons into triangles. All per-corner data is then gathered through `corners`. */
export function triangulatePolygons(polygons: Polygons, listed: readonly number[]): TriangulatedPolygons {
  const { starts } = polygons;
  let triangleCount = 0;
  for (const polygon of listed) triangleCount += Math.max(starts[polygon + 1] - starts[polygon] - 2, 0);

  const corners = new Uint32Array(3 * triangleCount);
  const triangulations: number[][] = [];
  let next = 0;
  for (const polygon of listed) {
    const start = starts[polygon];
    const size = starts[polygon + 1] - start;
    if (size === 3) {
      for (let i = 0; i < 3; i++) corners[3 * next + i] = start + i;
      triangulations.push([next++]);
    } else if (size > 3) {
      const triples = getTriangulatedIndices(
        getPolygonPositions(polygons, polygon, size === 4 ? quad : undefined),
        polygons.failedTries,
      );
      const triangles = new Array<number>(triples.length);
      for (let k = 0; k < triples.length; k++) {
        for (let i = 0; i < 3; i++) corners[3 * next + i] = start + triples[k][i];
        triangles[k] = next++;
      }
      triangulations.push(triangles);
    }
  }
  return { corners, triangulations };
}

/** `values[indices[i]]` for every i. */
export function gatherIndices(values: ArrayLike<number>, indices: Uint32Array): Uint32Array {
  const result = new Uint32Array(indices.length);
  for (let i = 0; i < result.length; i++) result[i] = values[indices[i]];
  return result;
}

/** The items of `width` numbers at the indices. Those that don't exist are NaN, which `checkValues` repairs. */
export function gatherFloats(values: ArrayLike<number>, indices: Uint32Array, width: number): Float32Array {
  return gatherElements(values, indices, width, new Float32Array(width * indices.length));
}
