import { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { MeshDraft } from "./meshDraft";
import { clampBoxRoundness } from "./roundnessLimits";
import {
  getRoundness,
  limitSegments,
  type RoundedShapeOptions,
  ratio,
  toCount,
  toSize,
} from "./shapeParameters";

export interface BoxOptions extends RoundedShapeOptions {
  /** Along x. */
  readonly width: number;
  /** Along z. */
  readonly height: number;
  /** Along y. */
  readonly depth: number;
  readonly widthSegments?: number;
  readonly heightSegments?: number;
  readonly depthSegments?: number;
}

const [X, Y, Z] = [0, 1, 2];

/** The sides in the order in which their points are numbered. Each reads unmirrored from outside. */
const SIDES = [
  { normalAxis: Z, normalSign: -1, columnAxis: X, columnSign: -1, rowAxis: Y },
  { normalAxis: X, normalSign: -1, columnAxis: Y, columnSign: -1, rowAxis: Z },
  { normalAxis: Y, normalSign: -1, columnAxis: X, columnSign: 1, rowAxis: Z },
  { normalAxis: X, normalSign: 1, columnAxis: Y, columnSign: 1, rowAxis: Z },
  { normalAxis: Y, normalSign: 1, columnAxis: X, columnSign: -1, rowAxis: Z },
  { normalAxis: Z, normalSign: 1, columnAxis: X, columnSign: 1, rowAxis: Y },
] as const;

/** The order of the sides' quads, which stored data refers to. */
const QUAD_ORDER = [0, 1, 2, 4, 3, 5];

/** A grid line across an axis. A point of the box is a point of its inner box plus the roundness times a direction. */
interface GridLine {
  readonly inner: number;
  /** The direction's component on the surface of a cube: 0 along the flat part, -1 and 1 at the borders. */
  readonly direction: number;
  readonly uv: number;
}

/** Maps a point on the surface of the cube from -1 to 1 onto the unit sphere, in place. */
export function cubeToSphere(point: Vector3): Vector3 {
  const [xx, yy, zz] = [point.x * point.x, point.y * point.y, point.z * point.z];
  const shrink = (a: number, b: number) => Math.sqrt(1 - (a + b) / 2 + (a * b) / 3);
  return point.set(point.x * shrink(yy, zz), point.y * shrink(zz, xx), point.z * shrink(xx, yy));
}

/** A box around the origin. Each side is one grid, whose outer rows and columns bend around the rounded edges. */
export function createBox(options: BoxOptions): QeltBufferGeometry {
  const sizes = [options.width, options.depth, options.height].map(toSize);
  const [wanted, arcSegments] = getRoundness(options);
  const roundness = clampBoxRoundness(wanted, sizes[X], sizes[Z], sizes[Y]);
  const getCount = (axis: number, segments?: number) =>
    arcSegments > 0 && sizes[axis] <= 2 * roundness ? 0 : toCount(segments);
  const countTriangles = (a: number, b: number, c: number, k: number) =>
    4 * (a * b + a * c + b * c) + 16 * k * (a + b + c + 3 * k);
  const counts = limitSegments(
    [
      getCount(X, options.widthSegments),
      getCount(Y, options.depthSegments),
      getCount(Z, options.heightSegments),
      arcSegments,
    ],
    countTriangles,
  );
  const lines = sizes.map((size, axis) => getGridLines(size, counts[axis], roundness, counts[3]));
  const [nx, ny, nz] = lines.map(({ length }) => length);
  const draft = new MeshDraft(2 * (nx * ny + nx * nz + ny * nz), countTriangles(...counts));

  const firstPoints = addPoints(draft, lines, roundness);
  for (const side of QUAD_ORDER) {
    const [columns, rows] = [lines[SIDES[side].columnAxis].length, lines[SIDES[side].rowAxis].length];
    for (let row = 0; row < rows - 1; row++) {
      for (let column = 0; column < columns - 1; column++) {
        const point = firstPoints[side] + row * columns + column;
        const above = point + columns;
        draft.addTrianglePair([point, above + 1, above], [point, point + 1, above + 1]);
      }
    }
  }
  return draft.createGeometry({ normals: "own", uvIds: "raw" }, options.createUVs ?? false);
}

function getGridLines(size: number, flatRows: number, roundness: number, arcRows: number): GridLine[] {
  const innerSize = Math.max(size - 2 * roundness, 0);
  const rows = flatRows + 2 * arcRows;
  return Array.from({ length: rows + 1 }, (_, row) => {
    const before = arcRows ? clamp01(row / arcRows) : 1;
    const flat = clamp01(ratio(row - arcRows, flatRows));
    const after = clamp01(ratio(row - arcRows - flatRows, arcRows));
    return {
      inner: flatRows ? innerSize * (flat - 0.5) : 0,
      direction: before - 1 + after,
      uv: arcRows && flatRows ? ((before + after) * roundness + flat * innerSize) / size : row / rows,
    };
  });
}

/** Adds the grids of all sides and joins their borders. Returns the number of each side's first point. */
function addPoints(draft: MeshDraft, lines: readonly GridLine[][], roundness: number): number[] {
  const [nx, ny] = lines.map(({ length }) => length);
  const strides = [1, nx, nx * ny];
  /** By its place in the lattice of all grid lines, the first point that lies there. */
  const borderPoints = new Map<number, number>();
  const [inner, direction] = [new Vector3(), new Vector3()];

  return SIDES.map(({ normalAxis, normalSign, columnAxis, columnSign, rowAxis }) => {
    const firstPoint = draft.nextPoint;
    const [columns, rows] = [lines[columnAxis], lines[rowAxis]];
    const layer = normalSign < 0 ? 0 : lines[normalAxis].length - 1;
    rows.forEach((row, r) => {
      columns.forEach((column, c) => {
        direction.setComponent(normalAxis, normalSign).setComponent(rowAxis, row.direction);
        cubeToSphere(direction.setComponent(columnAxis, columnSign * column.direction));
        inner.setComponent(normalAxis, lines[normalAxis][layer].inner).setComponent(rowAxis, row.inner);
        inner.setComponent(columnAxis, columnSign * column.inner).addScaledVector(direction, roundness);
        const point = draft.addPoint(inner, direction, column.uv, row.uv);

        if (r > 0 && c > 0 && r < rows.length - 1 && c < columns.length - 1) return;
        const across = columnSign < 0 ? columns.length - 1 - c : c;
        const place = layer * strides[normalAxis] + r * strides[rowAxis] + across * strides[columnAxis];
        const kept = borderPoints.get(place);
        if (kept === undefined) borderPoints.set(place, point);
        else draft.mergePoint(point, kept);
      });
    });
    return firstPoint;
  });
}
