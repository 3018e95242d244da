import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { getArcPoint, Lathe } from "./lathe";
import { getConeRoundnessLimits } from "./roundnessLimits";
import {
  getRoundness,
  limitSegments,
  type RoundedShapeOptions,
  ratio,
  toCount,
  toRadialCount,
  toSize,
} from "./shapeParameters";

/** A base whose flat part is narrower has none. */
const MIN_FLAT_RADIUS = 1e-5;

export interface ConeOptions extends RoundedShapeOptions {
  readonly radiusBottom: number;
  readonly height: number;
  readonly radiusSegments: number;
  readonly heightSegments?: number;
  readonly closeEnds: boolean;
}

/** The outline of a cone: an arc at the apex, the straight side, and an arc at the rim, both of the radius `roundness`. */
interface ConeProfile {
  readonly roundness: number;
  readonly arcRows: number;
  readonly sideRows: number;
  /** Between the base and the side. */
  readonly angle: number;
  /** Of the base's flat part, above whose border lies the centre of the rim's arc. */
  readonly flatRadius: number;
  /** The height of the centre of the apex's arc. */
  readonly apexZ: number;
  /** The length of the half of the rim's arc that belongs to the side; the other belongs to the base. */
  readonly halfRim: number;
}

/** A cone that stands on the plane z = 0. Its UVs are polar, centred on the apex and on the middle of the base. */
export function createCone(options: ConeOptions): QeltBufferGeometry {
  const [radius, height] = [toSize(options.radiusBottom), toSize(options.height)];
  const { angle, roundnessMax } = getConeRoundnessLimits(0, radius, height);
  const [wanted, arcSegments] = roundnessMax > 0 ? getRoundness(options) : [0, 0];
  const isAllRound = wanted > 0 && wanted >= roundnessMax;
  const roundness = isAllRound ? roundnessMax : wanted;
  const [columns, sideRows, arcRows] = limitSegments(
    [toRadialCount(options.radiusSegments), isAllRound ? 0 : toCount(options.heightSegments), arcSegments],
    (columns, sideRows, arcRows) => 2 * columns * (sideRows + 3 * arcRows),
  );
  const profile: ConeProfile = {
    roundness,
    arcRows,
    sideRows,
    angle: angle || 0,
    flatRadius: roundness ? radius - roundness / Math.tan(angle / 2) : radius,
    apexZ: roundness ? height - roundness / Math.cos(angle) : height,
    halfRim: roundness ? (roundness * (Math.PI - angle)) / 2 : 0,
  };

  const sideRings = sideRows + 2 * arcRows + 1;
  const hasFlatPart = arcRows === 0 || Math.abs(profile.flatRadius) >= MIN_FLAT_RADIUS;
  const baseRings = options.closeEnds ? arcRows + Number(hasFlatPart) : 0;
  const lathe = new Lathe(columns, {
    rings: sideRings + baseRings,
    centers: 1,
    triangles: columns * (2 * sideRings - 3 + Math.max(2 * baseRings - 1, 0)),
  });
  const rim = addSide(lathe, profile);
  if (options.closeEnds) lathe.mergeRing(addBase(lathe, profile, hasFlatPart), rim);
  return lathe.createGeometry({ normals: "own", uvIds: "compact" }, options.createUVs ?? false);
}

/** Returns the last ring, in the middle of the rim's arc. */
function addSide(lathe: Lathe, profile: ConeProfile): number {
  const { roundness, arcRows, sideRows, angle, flatRadius, apexZ, halfRim } = profile;
  const sideElevation = Math.PI / 2 - angle;
  const apexLength = roundness * angle;
  const sideLength = Math.hypot(flatRadius, apexZ - roundness);
  const getUvRadius = (along: number) => 0.5 * ratio(along, apexLength + sideLength + halfRim);

  const rings: number[] = [];
  for (let row = 0; row < arcRows; row++) {
    const t = row / arcRows;
    const point = getArcPoint(0, apexZ, roundness, Math.PI / 2 - angle * t);
    rings.push(lathe.addPolarRing(point, getUvRadius(t * apexLength)));
  }
  for (let row = 0; row <= sideRows; row++) {
    const t = ratio(row, sideRows);
    const point = getArcPoint(t * flatRadius, apexZ + t * (roundness - apexZ), roundness, sideElevation);
    rings.push(lathe.addPolarRing(point, getUvRadius(apexLength + t * sideLength)));
  }
  for (let row = 1; row <= arcRows; row++) {
    const t = row / arcRows;
    const point = getArcPoint(
      flatRadius,
      roundness,
      roundness,
      sideElevation - t * (angle / 2 + sideElevation),
    );
    rings.push(lathe.addPolarRing(point, getUvRadius(apexLength + sideLength + t * halfRim)));
  }

  const [apex, first] = rings;
  for (let i = 0; i < lathe.segments; i++) {
    lathe.mergePoint(apex + i, apex);
    lathe.mergeUv(apex + i, apex);
    lathe.addTriangle(apex + i, first + i, first + i + 1);
    for (let row = 2; row < rings.length; row++) {
      const [upper, lower] = [rings[row - 1] + i, rings[row] + i];
      lathe.addQuad(upper, lower, lower + 1, upper + 1);
    }
  }
  return rings[rings.length - 1];
}

/** Returns the outermost ring. */
function addBase(lathe: Lathe, profile: ConeProfile, hasFlatPart: boolean): number {
  const { roundness, arcRows, angle, flatRadius, halfRim } = profile;
  const center = lathe.addCenter(0, -1);
  const rings: number[] = [];
  for (let row = hasFlatPart ? 0 : 1; row <= arcRows; row++) {
    const t = ratio(row, arcRows);
    const point = getArcPoint(flatRadius, roundness, roundness, (t * (Math.PI - angle) - Math.PI) / 2);
    rings.push(lathe.addPolarRing(point, 0.5 * ratio(flatRadius + t * halfRim, flatRadius + halfRim)));
  }
  for (let i = 0; i < lathe.segments; i++) {
    lathe.addTriangle(center, rings[0] + i + 1, rings[0] + i);
    for (let row = 1; row < rings.length; row++) {
      const [inner, outer] = [rings[row - 1] + i, rings[row] + i];
      lathe.addQuad(inner, inner + 1, outer + 1, outer);
    }
  }
  return rings[rings.length - 1];
}
