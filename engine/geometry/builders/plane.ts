import { Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { cubeToSphere } from "./box";
import { type CornerRules, MeshDraft, numberUvPairs } from "./meshDraft";
import { clampPlaneRoundness } from "./roundnessLimits";
import {
  getRoundness,
  limitSegments,
  type RoundedShapeOptions,
  type ShapeOptions,
  toCount,
  toRadialCount,
  toSize,
} from "./shapeParameters";

const MIN_SIDE = 0.01;
const MAX_SIDE = 1e6;
const UP = new Vector3(0, 0, 1);
const RULES: CornerRules = { normals: "own", uvIds: "raw" };

export interface PlaneOptions extends RoundedShapeOptions {
  /** Along x. */
  readonly width: number;
  /** Along y. */
  readonly depth: number;
  readonly widthSegments?: number;
  readonly depthSegments?: number;
}

type Pair = readonly [number, number];

/** A grid of points in the square from -1 to 1 that the plane is stretched from. */
interface Region {
  readonly rows: number;
  readonly columns: number;
  readonly isMirrored: boolean;
  getPoint(row: number, column: number): Pair;
}

/** A rectangle around the origin that faces +z, with UVs unless they are turned off. */
export function createPlane(options: PlaneOptions): QeltBufferGeometry {
  const [width, depth] = [options.width, options.depth].map((size) =>
    Math.min(Math.max(toSize(size), MIN_SIDE), MAX_SIDE),
  );
  const [wanted, arcSegments] = getRoundness(options);
  const roundness = clampPlaneRoundness(wanted, width, depth);
  const countTriangles = (a: number, b: number, k: number) => 2 * (12 * k * k + 4 * k * (a + b) + a * b);
  const counts = limitSegments(
    [
      width <= 2 * roundness ? 0 : toCount(options.widthSegments),
      depth <= 2 * roundness ? 0 : toCount(options.depthSegments),
      arcSegments,
    ],
    countTriangles,
  );
  const regions = getRegions(...counts, [(2 * roundness) / width, (2 * roundness) / depth]);
  const pointCount = regions.reduce((sum, { rows, columns }) => sum + (rows + 1) * (columns + 1), 0);
  const draft = new MeshDraft(pointCount, countTriangles(...counts));
  const position = new Vector3();
  for (const { rows, columns, isMirrored, getPoint } of regions) {
    for (let row = 0; row <= rows; row++) {
      for (let column = 0; column <= columns; column++) {
        const [s, t] = getPoint(row, column);
        position.set((width * s) / 2, (depth * t) / 2, 0);
        const point = draft.addPoint(position, UP, (s + 1) / 2, (t + 1) / 2);
        if (row === 0 || column === 0) continue;
        const before = point - columns - 1;
        if (isMirrored) draft.addTrianglePair([point - 1, before - 1, point], [before - 1, before, point]);
        else draft.addQuad(point, before, before - 1, point - 1);
      }
    }
  }

  const geometry = draft.createGeometry(RULES, true);
  // Regions compute the points of a common border alike, so equal UVs are what joins them.
  const ids = numberUvPairs(geometry.uvs.get(UV_TYPE.TEXCOORD0)!);
  geometry.vertexIndices = ids;
  geometry.uvIndices.set(UV_TYPE.TEXCOORD0, ids.slice());
  geometry.tangents = new Float32Array(4 * ids.length);
  for (let i = 0; i < geometry.tangents.length; i += 4) geometry.tangents[i] = geometry.tangents[i + 3] = 1;
  if (options.createUVs === false) {
    geometry.uvs.clear();
    geometry.uvIndices.clear();
  }
  return geometry;
}

/** The inner grid, the strips along the four sides and the three patches of each corner, as far as they have cells. */
function getRegions(widthRows: number, depthRows: number, arcRows: number, [bandS, bandT]: Pair): Region[] {
  const innerS = (i: number) => (1 - bandS) * (-1 + (2 * i) / widthRows);
  const innerT = (i: number) => (1 - bandT) * (-1 + (2 * i) / depthRows);
  const outerS = (share: number) => 1 - bandS + bandS * share;
  const outerT = (share: number) => 1 - bandT + bandT * share;
  /** Where the grid lines cross the band, from 0 to 1: as they do on the straight borders of a corner. */
  const across = (i: number) =>
    i <= arcRows
      ? getCornerPoint(0, 0, i / arcRows)[1]
      : getCornerPoint(1, 0, (2 * arcRows - i) / arcRows)[0];

  const regions: Region[] = [];
  const add = (rows: number, columns: number, isMirrored: boolean, getPoint: Region["getPoint"]) => {
    if (rows > 0 && columns > 0) regions.push({ rows, columns, isMirrored, getPoint });
  };
  add(widthRows, depthRows, false, (i, j) => [innerS(i), innerT(j)]);
  for (const sign of [1, -1])
    add(widthRows, 2 * arcRows, sign < 0, (i, j) => [innerS(i), sign * outerT(across(j))]);
  for (const sign of [1, -1])
    add(2 * arcRows, depthRows, sign < 0, (i, j) => [sign * outerS(across(i)), innerT(j)]);
  for (const [signS, signT] of CORNER_SIGNS) {
    for (let patch = 0; patch < 3; patch++) {
      add(arcRows, arcRows, signS !== signT, (i, j) => {
        const [p, q] = getCornerPoint(patch, i / arcRows, j / arcRows);
        return [signS * outerS(p), signT * outerT(q)];
      });
    }
  }
  return regions;
}

const CORNER_SIGNS: readonly Pair[] = [
  [1, 1],
  [-1, -1],
  [-1, 1],
  [1, -1],
];

const corner = new Vector3();

/** A point of the unit quarter disc, which is the corner of a rounded box, three patches, seen from its pole. */
function getCornerPoint(patch: number, row: number, column: number): Pair {
  corner.setComponent(patch, row).setComponent((patch + 1) % 3, column);
  const { x, y, z } = cubeToSphere(corner.setComponent((patch + 2) % 3, 1));
  const length = Math.hypot(x, y);
  const radius = (2 / Math.PI) * Math.acos(z);
  return length === 0 ? [0, 0] : [(x / length) * radius, (y / length) * radius];
}

export interface CircleOptions extends ShapeOptions {
  readonly radius: number;
  readonly radiusSegments: number;
  /** The rings from the centre to the rim. */
  readonly capSegments?: number;
  readonly singlePolygon?: boolean;
}

/** A disc around the origin that faces +z, with UVs unless they are turned off. */
export function createCircle(options: CircleOptions): QeltBufferGeometry {
  const radius = toSize(options.radius);
  const countTriangles = (spokes: number, rings: number) => spokes * (2 * rings - 1);
  const [spokes, rings] = limitSegments(
    [toRadialCount(options.radiusSegments), toCount(options.capSegments)],
    countTriangles,
  );
  const draft = new MeshDraft(spokes * rings + 1, countTriangles(spokes, rings));
  const position = new Vector3();
  const center = draft.addPoint(position, UP, 0.5, 0.5);
  for (let spoke = 0; spoke < spokes; spoke++) {
    const angle = (2 * Math.PI * spoke) / spokes;
    for (let ring = 1; ring <= rings; ring++) {
      const [x, y] = [(ring / rings) * Math.cos(angle), (ring / rings) * Math.sin(angle)];
      const point = draft.addPoint(position.set(radius * x, radius * y, 0), UP, 0.5 + 0.5 * x, 0.5 + 0.5 * y);
      const next = ((spoke + 1) % spokes) * rings + ring;
      if (ring === 1) draft.addTriangle(center, point, next);
      else draft.addQuad(point - 1, point, next, next - 1);
    }
  }
  const geometry = draft.createGeometry(RULES, options.createUVs ?? true);
  if (options.singlePolygon) geometry.triangulations = [geometry.getFullTriangulations().flat()];
  return geometry;
}
