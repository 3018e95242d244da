import { Box3, type Matrix3, Vector3, type Vector3Like } from "../core/math";
import {
  type Cells,
  fileInCells,
  getBinCoordinateForPosition,
  getCellRange,
  getReach,
  getVertexBinIndex,
} from "./spatialBins";

/**
 * Tells which vertices a vertex can be welded with: those whose surroundings, before the weld, touched the cell that
 * it is in. So a vertex that moves from merge to merge can't wander through the whole mesh.
 */
export class WeldCandidates {
  private readonly box = new Box3();
  /** The lowest and the highest cell that each vertex touched, x, y and z. */
  private readonly ranges: Int32Array;
  /**
   * A flat mesh is thinner than the threshold reaches, so that its vertices touch dozens of cells. Filed by blocks of
   * cells, a vertex is in two at most on every axis.
   */
  private readonly blockSize: Vector3;
  private readonly blocks: Cells<number> = new Map();

  constructor(
    vertices: readonly Vector3Like[],
    threshold: number,
    private readonly bins: number,
    private readonly matrix: Matrix3,
  ) {
    const { min, max } = this.box;
    const position = new Vector3();
    for (const vertex of vertices) this.box.expandByPoint(position.copy(vertex).applyMatrix3(matrix));
    max.addScalar(2 * threshold);
    this.blockSize = getReach(threshold, bins, min, max)
      .multiplyScalar(2)
      .ceil()
      .max(new Vector3(1, 1, 1));
    this.ranges = new Int32Array(6 * vertices.length);
    vertices.forEach((vertex, number) => {
      const [low, high] = getCellRange(position.copy(vertex).applyMatrix3(matrix), bins, min, max, threshold);
      low.toArray(this.ranges, 6 * number);
      high.toArray(this.ranges, 6 * number + 3);
      fileInCells(this.blocks, number, this.getBlock(low), this.getBlock(high), bins);
    });
  }

  /** The candidates' numbers in the list of vertices, ascending. */
  getFor(vertex: Vector3Like): number[] {
    const { bins, ranges } = this;
    const position = new Vector3().copy(vertex).applyMatrix3(this.matrix);
    const cell = getBinCoordinateForPosition(position, bins, this.box.min, this.box.max);
    const block = this.getBlock(cell);
    const numbers = this.blocks.get(getVertexBinIndex(block.x, block.y, block.z, bins)) ?? [];
    const touches = (number: number, axis: number, place: number) =>
      ranges[6 * number + axis] <= place && place <= ranges[6 * number + 3 + axis];
    return numbers.filter(
      (number) => touches(number, 0, cell.x) && touches(number, 1, cell.y) && touches(number, 2, cell.z),
    );
  }

  private getBlock(cell: Vector3): Vector3 {
    return new Vector3().copy(cell).divide(this.blockSize).floor();
  }
}
