import { Box3, type Matrix3, Vector3, type Vector3Like } from "../../../core/math";
import { getBinCoordinateForPosition, getCellRange } from "./spatialBins";

/**
 * Decides which vertices a vertex can be welded with: those whose surroundings, before the weld, touched the cell that
 * it is in. So a vertex that moves from merge to merge can't wander through the whole mesh.
 */
export class WeldCandidates {
  private readonly box = new Box3();
  /** The lowest and the highest cell that each vertex touched, x, y and z. */
  private readonly ranges: Int32Array;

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
    this.ranges = new Int32Array(6 * vertices.length);
    vertices.forEach((vertex, number) => {
      const [low, high] = getCellRange(position.copy(vertex).applyMatrix3(matrix), bins, min, max, threshold);
      low.toArray(this.ranges, 6 * number);
      high.toArray(this.ranges, 6 * number + 3);
    });
  }

  getCell(vertex: Vector3Like): Vector3 {
    const { min, max } = this.box;
    const position = new Vector3().copy(vertex).applyMatrix3(this.matrix);
    return getBinCoordinateForPosition(position, this.bins, min, max);
  }

  /** Whether the vertex with this index touched a cell. */
  touched(number: number, { x, y, z }: Vector3Like): boolean {
    const { ranges } = this;
    const i = 6 * number;
    return (
      ranges[i] <= x &&
      x <= ranges[i + 3] &&
      ranges[i + 1] <= y &&
      y <= ranges[i + 4] &&
      ranges[i + 2] <= z &&
      z <= ranges[i + 5]
    );
  }
}
