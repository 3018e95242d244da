import { Path, Shape, Vector2 } from "../../core/math";
import { isPositiveLoop } from "../../geometry/tools/loops";
import { isPointInPolygon } from "../../geometry/tools/predicates";
import { createLoops, haveCrossings, type Loop } from "./loops";
import { resolveCrossings } from "./vectorPaths";

export type FillRule = "nonzero" | "evenodd";

/** The loops around each loop that has any. */
type LoopMap = Map<Loop, Loop[]>;

/** Beyond this, resolving crossings would keep the page busy for seconds. */
const MAX_RESOLVED_CURVES = 2000;
const PROBE_COUNT = 3;

/** Returns the area that paths fill as outlines with holes, none of which cross. */
export async function createFillShapes(
  paths: readonly Path[],
  fillRule: FillRule = "nonzero",
): Promise<Shape[]> {
  const loops = createLoops(paths);
  const curveCount = loops.reduce((count, { path }) => count + path.curves.length, 0);
  if (curveCount <= MAX_RESOLVED_CURVES && haveCrossings(loops)) {
    const resolved = createLoops(
      await resolveCrossings(
        loops.map(({ path }) => path),
        fillRule,
      ),
    );
    if (resolved.length > 0) return groupByNesting(resolved);
  }
  return fillRule === "evenodd" ? groupByNesting(loops) : groupByWinding(loops);
}

/** Holes run against their outlines, but files differ in which way outlines run. */
function groupByWinding(loops: readonly Loop[]): Shape[] {
  const ccw = loops.filter(({ points }) => isPositiveLoop(points));
  if (ccw.length === 0 || ccw.length === loops.length) return loops.map(({ path }) => createShape(path));
  const cw = loops.filter(({ points }) => !isPositiveLoop(points));
  const [cwInCcw, ccwInCw] = [createLoopMap(ccw, cw), createLoopMap(cw, ccw)];

  if (cwInCcw.size === 0 && ccwInCw.size === 0) {
    const [kept, turned, direction] = ccw.length >= cw.length ? [ccw, cw, "ccw"] : [cw, ccw, "cw"];
    console.warn(`SVG: directions are inconsistent, changed all paths to ${direction} direction`);
    return [
      ...kept.map(({ path }) => path),
      ...turned.map(({ points }) => new Path(points.toReversed())),
    ].map(createShape);
  }
  if (ccwInCw.size === 0 || cwInCcw.size === cw.length) return createMultipleShapes(ccw, cw, cwInCcw);
  if (cwInCcw.size === 0 || ccwInCw.size === ccw.length) return createMultipleShapes(cw, ccw, ccwInCw);
  return groupByNesting(loops); // there are outlines with holes in both directions
}

/** Loops inside an odd number of others are holes, whichever way they run. */
export function groupByNesting(loops: readonly Loop[]): Shape[] {
  const nesting = createLoopMap(loops);
  const isHole = (loop: Loop) => (nesting.get(loop)?.length ?? 0) % 2 === 1;
  const [outer, inner] = [loops.filter((loop) => !isHole(loop)), loops.filter(isHole)];
  return createMultipleShapes(outer, inner, createLoopMap(outer, inner));
}

/** Each inner loop becomes a hole of the innermost outer loop around it. One that lies in none is an outline itself. */
function createMultipleShapes(outer: readonly Loop[], inner: readonly Loop[], containers: LoopMap): Shape[] {
  const shapes = new Map(outer.map((loop) => [loop, createShape(loop.path)]));
  for (const loop of inner) {
    const around = containers.get(loop) ?? [];
    const innermost = around.filter((candidate) => !around.some((other) => contains(candidate, other)));
    if (around.length === 0) shapes.set(loop, createShape(loop.path));
    else if (innermost.length === 1) shapes.get(innermost[0])?.holes.push(loop.path);
    else console.warn("SVG: path is inner for multiple paths, but these cannot be ordered");
  }
  return [...shapes.values()];
}

function createLoopMap(outer: readonly Loop[], inner = outer): LoopMap {
  const entries = inner.map((loop) => [loop, outer.filter((other) => contains(other, loop))] as const);
  return new Map(entries.filter(([, around]) => around.length > 0));
}

const probe = new Vector2();

/** For loops that don't cross. They may touch, so the middles of several sides decide by majority. */
function contains(outer: Loop, inner: Loop): boolean {
  if (outer === inner || !outer.box.containsBox(inner.box)) return false;
  const { points } = inner;
  let inside = 0;
  for (let k = 0; k < PROBE_COUNT; k++) {
    const i = Math.floor((k * points.length) / PROBE_COUNT);
    if (isPointInPolygon(probe.lerpVectors(points[i], points[(i + 1) % points.length], 0.5), outer.points))
      inside++;
  }
  return 2 * inside > PROBE_COUNT;
}

function createShape({ curves }: Path): Shape {
  const shape = new Shape();
  shape.curves = curves;
  return shape;
}
