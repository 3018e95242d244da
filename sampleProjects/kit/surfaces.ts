import { Vector3 } from "../../engine/core/math";
import { clamp } from "../../engine/core/math/scalars";
import {
  type Curve,
  DEGREES,
  euler,
  measure,
  oval,
  type Point,
  path,
  profile,
  steps,
  vector,
} from "./curves";

/** Rows of equally many points. The front is where the rows run to the right and follow each other upwards. */
export type Grid = readonly Curve[];
/** Grids that are shaded as one where they meet. */
export type Surface = readonly Grid[];

/** Moves every point; the callback may change the one it is given. */
export function warp(surface: Surface, move: (point: Vector3) => Vector3): Surface {
  return surface.map((grid) => grid.map((row) => row.map((point) => move(point.clone()))));
}

/** Turns by angles in degrees, then moves. */
export function place(surface: Surface, at: Point, angles: Point = [0, 0, 0]): Surface {
  const [offset, turn] = [vector(at), euler(angles)];
  return warp(surface, (point) => point.applyEuler(turn).add(offset));
}

export function stretch(surface: Surface, factors: Point): Surface {
  return warp(surface, (point) => point.multiply(vector(factors)));
}

/** The surface and its mirror image across the yz plane. */
export function mirrored(surface: Surface): Surface {
  return [...surface, ...warp(surface, (point) => point.setX(-point.x)).map((grid) => grid.toReversed())];
}

/** Turns a profile about the z axis; the outside is where it rises. The texture's seam lies at the back. */
export function lathe(outline: Curve, segments = 64): Surface {
  const circle = oval(1, 1, 2, segments);
  return [
    outline.map(({ x: radius, z }) => circle.map(({ x, y }) => new Vector3(-y * radius, x * radius, z))),
  ];
}

/** A cylinder with rounded edges, between two heights. */
export function disc(radius: number, bottom: number, top: number, edge = 1, segments = 48): Surface {
  return lathe(profile([0, bottom], [radius, bottom, edge], [radius, top, edge], [0, top]), segments);
}

/** A flat round top for a `lathe` of as many segments. Its texture runs straight across. */
export function lid(radius: number, z: number, segments = 64): Surface {
  const stops = steps(segments / 2, (t) => -radius * Math.cos(Math.PI * t));
  const cut = (x: number, y: number) => {
    const reach = Math.sqrt(Math.max(radius ** 2 - x ** 2, 0));
    return new Vector3(x, clamp(y, -reach, reach), z);
  };
  return [stops.map((y) => stops.map((x) => cut(x, y)))];
}

export function ball(radius: number, segments = 24): Surface {
  const half = steps(segments / 2, (t) => new Vector3(Math.sin(Math.PI * t), 0, -Math.cos(Math.PI * t)));
  return warp(lathe(half, segments), (point) => point.multiplyScalar(radius));
}

export interface SweepOptions {
  /** The size of the section, from 0 to 1 along the path. */
  readonly scale?: (t: number) => number | readonly [x: number, y: number];
  /** Where the section's y axis points at the start. */
  readonly up?: Point;
  /** How far the rounded ends reach beyond the path; without it they stay open. */
  readonly cap?: number;
}

/** Draws a closed section, or a circle of that radius, along a path. */
export function sweep(spine: Curve, section: Curve | number, options: SweepOptions = {}): Surface {
  const { scale = () => 1, cap } = options;
  const outline = typeof section === "number" ? oval(section, section, 2, section < 3 ? 8 : 20) : section;
  const [lengths, last] = [measure(spine), spine.length - 1];
  const isClosed = spine[0].distanceTo(spine[last]) < 1e-4;
  const up = vector(options.up ?? [0.001, 0.002, 1]); // tilted, so that it also serves a vertical path
  const frames = spine.map((centre, i) => {
    const before = spine[i > 0 ? i - 1 : isClosed ? last - 1 : 0];
    const after = spine[i < last ? i + 1 : isClosed ? 1 : last];
    const forward = after
      .clone()
      .sub(centre)
      .normalize()
      .add(centre.clone().sub(before).normalize())
      .normalize();
    const side = up.clone().cross(forward).normalize();
    up.crossVectors(forward, side);
    const size = scale(lengths[i] / lengths[last]);
    const [width, height] = typeof size === "number" ? [size, size] : size;
    return { centre, forward, x: side.multiplyScalar(width), y: up.clone().multiplyScalar(height) };
  });
  const sectionAt = ({ centre, forward, x, y }: (typeof frames)[number], size = 1, ahead = 0) =>
    outline.map((point) =>
      centre
        .clone()
        .addScaledVector(x, point.x * size)
        .addScaledVector(y, point.y * size)
        .addScaledVector(forward, ahead),
    );
  const end = (i: number, depth = 0) =>
    (depth === 0 ? [] : [20, 45, 70, 90]).map((angle) =>
      sectionAt(frames[i], Math.cos(angle * DEGREES), depth * Math.sin(angle * DEGREES)),
    );
  const rows = frames.map((frame, i) => sectionAt(isClosed && i === last ? frames[0] : frame));
  return [[...end(0, cap && -cap).reverse(), ...rows, ...end(last, cap)]];
}

/** A Bézier curve through one dimension, by de Casteljau's algorithm. */
function bezier(controls: readonly number[], t: number): number {
  if (controls.length === 1) return controls[0];
  const between = controls.slice(1).map((next, i) => controls[i] + (next - controls[i]) * t);
  return bezier(between, t);
}

/** A turned rod. It begins and ends with the first and last radius, and bulges towards those between. */
export function rod(from: Point, to: Point, ...radii: number[]): Surface {
  const spine = radii.length > 2 ? steps(8, (t) => vector(from).lerp(vector(to), t)) : path(from, to);
  return sweep(spine, oval(1), { scale: (t) => bezier(radii, t), cap: Math.min(...radii) * 0.35 });
}

/** A ring about the z axis. */
export function ring(radius: number, thickness: number, z = 0): Surface {
  return place(sweep(oval(radius, radius, 2, 64), thickness), [0, 0, z]);
}

/** A box around the origin with rounded edges. `bulge` raises the middle of top and bottom, as stuffing does. */
export function block(size: Point, radius: number, bulge = 0): Surface {
  const half = vector(size).multiplyScalar(0.5);
  const inner = half.clone().subScalar(radius).max(new Vector3());
  const rim = (radius > 3 ? [0.27, 0.58, 1] : [1]).map((share) => share * radius);
  const stops = inner
    .toArray()
    .map((reach, axis) => [
      ...rim.map((distance) => -reach - distance).reverse(),
      ...steps(bulge > 0 && axis < 2 ? 10 : 1, (t) => reach * (2 * t - 1)),
      ...rim.map((distance) => reach + distance),
    ]);
  const round = (point: Vector3) => {
    const core = point.clone().clamp(inner.clone().negate(), inner);
    point.sub(core).setLength(radius).add(core);
    const stuffing = (1 - Math.abs(point.x / half.x) ** 2.6) * (1 - Math.abs(point.y / half.y) ** 2.6);
    return point.setZ(point.z * (1 + (bulge / half.z) * stuffing));
  };
  return [0, 1, 2].flatMap((axis) => {
    const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
    const face = (level: number) =>
      stops[v].map((b) =>
        stops[u].map((a) =>
          round(new Vector3().setComponent(axis, level).setComponent(u, a).setComponent(v, b)),
        ),
      );
    const level = inner.getComponent(axis) + radius;
    return [face(level), face(-level).reverse()];
  });
}
