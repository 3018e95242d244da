import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { getArcPoint, Lathe } from "./lathe";
import type { CornerRules } from "./meshDraft";
import { clampCylinderRoundness, clampTubeRoundness } from "./roundnessLimits";
import {
  getRoundness,
  limitSegments,
  type RoundedShapeOptions,
  ratio,
  toCount,
  toRadialCount,
  toSize,
} from "./shapeParameters";

// A rounded rim is a quarter circle. One half of it belongs to the wall, the other to the cap.

const RULES: CornerRules = { normals: "own", uvIds: "compact" };

type Sign = 1 | -1;

interface Body {
  readonly height: number;
  readonly roundness: number;
  /** The rows of half a rim. */
  readonly arcRows: number;
}

export interface CylinderOptions extends RoundedShapeOptions {
  readonly radiusTop: number;
  readonly radiusBottom: number;
  readonly height: number;
  readonly radiusSegments: number;
  readonly heightSegments?: number;
  /** The rings of each cap. */
  readonly capSegments?: number;
  readonly closeEnds: boolean;
}

/** A cylinder that stands on the plane z = 0. */
export function createCylinder(options: CylinderOptions): QeltBufferGeometry {
  const [radiusTop, radiusBottom, height] = [options.radiusTop, options.radiusBottom, options.height].map(
    toSize,
  );
  const [wanted, arcSegments] = getRoundness(options);
  const roundness = clampCylinderRoundness(wanted, radiusTop, radiusBottom, height);
  const hasFlatCaps = roundness === 0 || Math.min(radiusTop, radiusBottom) > roundness;
  const countTriangles = (columns: number, rows: number, flatRings: number, arcRows: number) =>
    2 * columns * (rows + 2 * arcRows + (options.closeEnds ? 2 * (flatRings + arcRows) - 1 : 0));
  const counts = limitSegments(
    [
      toRadialCount(options.radiusSegments),
      height === 2 * roundness ? 0 : toCount(options.heightSegments),
      hasFlatCaps ? toCount(options.capSegments) : 0,
      roundness ? arcSegments : 0,
    ],
    countTriangles,
  );
  const [columns, rows, flatRings, arcRows] = counts;
  const body = { height, roundness, arcRows };
  const lathe = new Lathe(columns, {
    rings: rows + 2 * arcRows + 1 + (options.closeEnds ? 2 * (flatRings + arcRows) : 0),
    centers: 2,
    triangles: countTriangles(...counts),
  });

  const side = addWall(lathe, body, rows, [radiusBottom, radiusTop], 1);
  for (let row = 1; row < side.length; row++) lathe.addBand(side[row - 1], side[row]);
  if (options.closeEnds) {
    const bottom = addCap(lathe, body, flatRings, radiusBottom, -1);
    const top = addCap(lathe, body, flatRings, radiusTop, 1);
    lathe.addOppositeBands(bottom, top);
    lathe.mergeRing(side[0], last(bottom));
    lathe.mergeRing(last(top), last(side));
  }
  return lathe.createGeometry(RULES, options.createUVs ?? false);
}

export interface TubeOptions extends RoundedShapeOptions {
  readonly innerRadius: number;
  readonly outerRadius: number;
  readonly height: number;
  readonly radiusSegments: number;
  readonly heightSegments?: number;
  /** The rings of each flat end. */
  readonly sideSegments?: number;
}

/** A hollow cylinder that stands on the plane z = 0. The larger radius is the outer one. */
export function createTube(options: TubeOptions): QeltBufferGeometry {
  const radii = [options.innerRadius, options.outerRadius].map((radius) => toSize(Math.max(radius, 0)));
  const [inner, outer, height] = [Math.min(...radii), Math.max(...radii), toSize(options.height)];
  const [wanted, arcSegments] = getRoundness(options);
  const roundness = clampTubeRoundness(wanted, inner, outer, height);
  const countTriangles = (columns: number, rows: number, flatRows: number, arcRows: number) =>
    4 * columns * (rows + flatRows + 4 * arcRows);
  const counts = limitSegments(
    [
      toRadialCount(options.radiusSegments),
      height === 2 * roundness ? 0 : toCount(options.heightSegments),
      outer - inner === 2 * roundness ? 0 : toCount(options.sideSegments),
      roundness ? arcSegments : 0,
    ],
    countTriangles,
  );
  const [columns, rows, flatRows, arcRows] = counts;
  const body = { height, roundness, arcRows };
  const lathe = new Lathe(columns, {
    rings: 2 * (rows + flatRows + 4 * arcRows + 2),
    triangles: countTriangles(...counts),
  });

  const bottom = addAnnulus(lathe, body, flatRows, [inner, outer], -1);
  const top = addAnnulus(lathe, body, flatRows, [inner, outer], 1);
  const outerWall = addWall(lathe, body, rows, [outer, outer], 1);
  const innerWall = addWall(lathe, body, rows, [inner, inner], -1);
  lathe.addOppositeBands(bottom, top);
  lathe.addOppositeBands(outerWall, innerWall);
  lathe.mergeRing(outerWall[0], last(bottom));
  lathe.mergeRing(innerWall[0], bottom[0]);
  lathe.mergeRing(last(top), last(outerWall));
  lathe.mergeRing(top[0], last(innerWall));
  return lathe.createGeometry(RULES, options.createUVs ?? false);
}

const last = (rings: readonly number[]) => rings[rings.length - 1];

/** A row of a face that is straight in the middle and bends into a rim at both ends. */
interface FaceRow {
  /** From 0 to 1 over the straight part. */
  readonly t: number;
  /** How far the normal has turned from that of the straight part, from -45 to 45 degrees. */
  readonly bend: number;
  /** From 0 to 1 over the length of the whole face. */
  readonly along: number;
}

function getFaceRows({ roundness, arcRows }: Body, straightRows: number, size: number): FaceRow[] {
  const [straightLength, arcLength] = [size - 2 * roundness, (Math.PI * roundness) / 2];
  return Array.from({ length: straightRows + 2 * arcRows + 1 }, (_, row) => {
    const straightBefore = Math.min(Math.max(row - arcRows, 0), straightRows);
    const t = ratio(straightBefore, straightRows);
    const arcShare = arcRows ? (row - straightBefore) / (2 * arcRows) : 0.5;
    return {
      t: arcRows > 0 && row >= arcRows + straightRows ? 1 : t,
      bend: (Math.PI / 2) * (arcShare - 0.5),
      along: ratio(t * straightLength + arcShare * arcLength, straightLength + arcLength),
    };
  });
}

/** Adds rings from the bottom up, whose normals point outward or, with the sign -1, inward. */
function addWall(lathe: Lathe, body: Body, rows: number, [bottom, top]: [number, number], sign: Sign) {
  const { height, roundness } = body;
  return getFaceRows(body, rows, height).map(({ t, bend, along }) => {
    const centerRadius = bottom + t * (top - bottom) - sign * roundness;
    const [outward, upward] = [sign * Math.cos(bend), Math.sin(bend)];
    const z = roundness + t * (height - 2 * roundness) + roundness * upward;
    return lathe.addRing({ radius: centerRadius + roundness * outward, z, outward, upward }, along);
  });
}

/** A point of the bottom or, with the sign 1, of the top. `bend` turns its normal outward. */
function getEndPoint({ height, roundness }: Body, centerRadius: number, bend: number, sign: Sign) {
  const centerZ = sign < 0 ? roundness : height - roundness;
  return getArcPoint(centerRadius, centerZ, roundness, sign * (Math.PI / 2 - bend));
}

/** Adds the rings of a tube's end, from the hole outward. The hole keeps its proportion in the UVs. */
function addAnnulus(lathe: Lathe, body: Body, rows: number, [inner, outer]: [number, number], sign: Sign) {
  const hole = ratio(inner, outer);
  return getFaceRows(body, rows, outer - inner).map(({ t, bend, along }) => {
    const centerRadius = inner + body.roundness + t * (outer - inner - 2 * body.roundness);
    return lathe.addPolarRing(getEndPoint(body, centerRadius, bend, sign), 0.5 * (hole + along * (1 - hole)));
  });
}

/** Adds the rings of a cylinder's end, from the middle outward, and the fan inside the first. */
function addCap(lathe: Lathe, body: Body, flatRings: number, radius: number, sign: Sign): number[] {
  const { height, roundness, arcRows } = body;
  const [flatRadius, arcLength] = [radius - roundness, (Math.PI * roundness) / 4];
  const center = lathe.addCenter(sign < 0 ? 0 : height, sign);
  const rings = Array.from({ length: flatRings + arcRows }, (_, i) => {
    const t = Math.min((i + 1) / flatRings, 1);
    const arcShare = ratio(Math.max(i + 1 - flatRings, 0), arcRows);
    const along = (flatRings ? t * flatRadius : 0) + arcShare * arcLength;
    const point = getEndPoint(body, t * flatRadius, (arcShare * Math.PI) / 4, sign);
    return lathe.addPolarRing(point, 0.5 * ratio(along, flatRadius + arcLength));
  });
  for (let point = rings[0]; point < rings[0] + lathe.segments; point++) {
    if (sign < 0) lathe.addTriangle(center, point + 1, point);
    else lathe.addTriangle(center, point, point + 1);
  }
  return rings;
}
