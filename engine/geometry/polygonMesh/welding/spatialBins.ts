import { Matrix3, Vector3, type Vector3Like } from "../../../core/math";
import type { Vertex } from "../vertex";

// A grid over a box, with `bins` cells per axis, that finds vertices by position.

/** The vertices in each cell, by the cell's key; empty cells are absent. */
export type VertexBins = Map<number, Vertex[]>;

/** Where a position lies in the grid, in cells. */
export function getUnflooredBinCoordinateForPosition(
  position: Vector3Like,
  bins: number,
  min: Vector3Like,
  max: Vector3Like,
): Vector3 {
  return new Vector3(
    ((position.x - min.x) / (max.x - min.x)) * bins,
    ((position.y - min.y) / (max.y - min.y)) * bins,
    ((position.z - min.z) / (max.z - min.z)) * bins,
  );
}

export function getBinCoordinateForPosition(
  position: Vector3Like,
  bins: number,
  min: Vector3Like,
  max: Vector3Like,
): Vector3 {
  return getUnflooredBinCoordinateForPosition(position, bins, min, max).floor();
}

export function getVertexBinIndex(x: number, y: number, z: number, bins: number): number {
  return x + y * bins + z * bins ** 2;
}

/** The lowest and the highest cell within the threshold of a position. None lies below the grid. */
export function getCellRange(
  position: Vector3Like,
  bins: number,
  min: Vector3Like,
  max: Vector3Like,
  threshold: number,
): [low: Vector3, high: Vector3] {
  const place = getUnflooredBinCoordinateForPosition(position, bins, min, max);
  const cellSize = new Vector3().subVectors(max, min).divideScalar(bins);
  const reach = new Vector3(threshold, threshold, threshold).divide(cellSize);
  const low = new Vector3().subVectors(place, reach).floor();
  return [low.max(new Vector3()), place.add(reach).floor()];
}

/** Inserts a vertex into every cell within the threshold of it, so that a look-up needs one cell only. */
export function insertToBins(
  vertexBins: VertexBins,
  vertex: Vertex,
  bins: number,
  min: Vector3Like,
  max: Vector3Like,
  threshold: number,
  matrix = new Matrix3(),
): void {
  const position = new Vector3().copy(vertex).applyMatrix3(matrix);
  const [low, high] = getCellRange(position, bins, min, max, threshold);
  for (let i = low.x; i <= high.x; i++) {
    for (let j = low.y; j <= high.y; j++) {
      for (let k = low.z; k <= high.z; k++) {
        const key = getVertexBinIndex(i, j, k, bins);
        const cell = vertexBins.get(key);
        if (cell) cell.push(vertex);
        else vertexBins.set(key, [vertex]);
      }
    }
  }
}
