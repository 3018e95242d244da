import { Euler, Vector3 } from "../../engine/core/math";
import { clamp01 } from "../../engine/core/math/scalars";

/** In millimetres, with z up and the front towards -y. */
export type Point = readonly [x: number, y: number, z: number];
export type Curve = readonly Vector3[];

/** A corner radius that uses up both sides of the corner, so that a run of such corners is one smooth curve. */
export const SMOOTH = Number.POSITIVE_INFINITY;
export const DEGREES = Math.PI / 180;

export const vector = (point: Point) => new Vector3(...point);
/** Turns about x, then y, then z, by angles in degrees. */
export const euler = ([x, y, z]: Point) => new Euler(x * DEGREES, y * DEGREES, z * DEGREES, "ZYX");
export const times = <T>(count: number, make: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => make(index));
/** Samples from 0 to 1, both included. */
export const steps = <T>(count: number, make: (t: number) => T): T[] =>
  times(count + 1, (i) => make(i / count));

export function smoothstep(from: number, to: number, value: number): number {
  const t = clamp01((value - from) / (to - from));
  return t * t * (3 - 2 * t);
}

/** Tiny roundings get by with few segments; long, shallow bends need the most. `turn` is in radians. */
function countCornerSegments(radius: number, turn: number): number {
  const degreesEach = radius <= 3 ? 24 : turn < 1 ? 3 : 6;
  return Math.ceil(turn / (degreesEach * DEGREES)) || 1;
}

/** A polyline whose corners are rounded by their fourth number. */
export function path(
  ...corners: readonly (readonly [x: number, y: number, z: number, radius?: number])[]
): Curve {
  const points = corners.map(([x, y, z]) => new Vector3(x, y, z));
  const last = points.length - 1;
  const radii = corners.map(([, , , radius = 0], i) => (i === 0 || i === last ? 0 : radius));
  const towards = (i: number, neighbour: number) => {
    const side = points[neighbour].clone().sub(points[i]);
    const available = side.length() - Math.min(radii[neighbour], side.length() / 2);
    return side.setLength(Math.min(radii[i], available));
  };
  const curve = points.flatMap((corner, i) => {
    if (radii[i] === 0) return [corner];
    const [before, after] = [towards(i, i - 1), towards(i, i + 1)];
    const turn = Math.PI - before.angleTo(after);
    return steps(countCornerSegments(radii[i], turn), (t) =>
      corner
        .clone()
        .addScaledVector(before, (1 - t) ** 2)
        .addScaledVector(after, t * t),
    );
  });
  return curve.filter((point, i) => i === 0 || point.distanceTo(curve[i - 1]) > 1e-4);
}

/** A `path` in the xz plane. */
export function profile(...corners: readonly (readonly [x: number, z: number, radius?: number])[]): Curve {
  return path(...corners.map(([x, z, radius]) => [x, 0, z, radius] as const));
}

/** A quarter of an ellipse in the xz plane, from its rim up to the axis. */
export function dome(radius: number, height = radius, base = 0): Curve {
  return steps(
    20,
    (t) => new Vector3(radius * Math.cos(90 * t * DEGREES), 0, base + height * Math.sin(90 * t * DEGREES)),
  );
}

/** A closed curve in the xy plane. An exponent of 2 gives an ellipse, higher ones approach a rectangle. */
export function oval(halfWidth: number, halfDepth = halfWidth, exponent = 2, segments = 16): Curve {
  const bend = (value: number) =>
    Math.sign(value) * (Math.abs(value) < 1e-9 ? 0 : Math.abs(value) ** (2 / exponent));
  return steps(segments, (t) => {
    const angle = 2 * Math.PI * t;
    return new Vector3(halfWidth * bend(Math.cos(angle)), halfDepth * bend(Math.sin(angle)), 0);
  });
}

/** A closed curve in the xy plane. */
export function roundedRectangle(width: number, depth: number, radius: number): Curve {
  const [x, y] = [width / 2, depth / 2];
  return path(
    [0, y, 0],
    [-x, y, 0, radius],
    [-x, -y, 0, radius],
    [x, -y, 0, radius],
    [x, y, 0, radius],
    [0, y, 0],
  );
}

/** The distance along the curve to each of its points. */
export function measure(curve: Curve): number[] {
  let length = 0;
  return curve.map((point, i) => (length += i === 0 ? 0 : point.distanceTo(curve[i - 1])));
}

/** The same curve with evenly spaced points. */
export function resample(curve: Curve, segments: number): Curve {
  const lengths = measure(curve);
  return steps(segments, (t) => {
    const at = t * lengths[lengths.length - 1];
    const end = Math.max(
      lengths.findIndex((length) => length >= at),
      1,
    );
    return curve[end - 1]
      .clone()
      .lerp(curve[end], (at - lengths[end - 1]) / (lengths[end] - lengths[end - 1]));
  });
}
