import type { Vector2Like } from "../../core/math";
import { isPointInPolygon, pathsIntersect } from "./predicates";

// Loops are arrays of points, the last of which joins the first. Only x and y count.

/** An outline with its holes. */
export interface FaceData<T extends Vector2Like> {
  readonly vertices: readonly T[];
  readonly holes: readonly (readonly T[])[];
}

/** Whether a loop runs counter-clockwise, with y up. One without area doesn't. */
export function isPositiveLoop(loop: readonly Vector2Like[]): boolean {
  let doubleArea = 0;
  let start = loop[loop.length - 1];
  for (const end of loop) {
    doubleArea += start.x * end.y - start.y * end.x;
    start = end;
  }
  return doubleArea > 0;
}

/** Whether a loop lies in another one, going by its first point or by any of them. */
export function isInnerLoop(
  outer: readonly Vector2Like[],
  inner: readonly Vector2Like[],
  checkAllPoints = false,
): boolean {
  const points = checkAllPoints ? inner : inner.slice(0, 1);
  return points.some((point) => isPointInPolygon(point, outer)) && !pathsIntersect(outer, inner);
}

/**
 * Reverses loops in place, so that outlines run counter-clockwise, their holes clockwise, what lies in the holes
 * counter-clockwise again, and so on.
 */
export function autoOrientLoops<T extends Vector2Like>(loops: T[][]): T[][] {
  for (const loop of loops) if (!isPositiveLoop(loop)) loop.reverse();
  const innerLoops = getInnerLoops(loops);
  const isAround = (outer: T[], inner: T[]) => innerLoops.get(outer)!.includes(inner);
  const holes = loops.filter((loop) => {
    const outerLoops = loops.filter((other) => {
      if (!isAround(other, loop)) return false;
      if (!isAround(loop, other)) return true;
      console.log("FIXME: Two loops inside each other, prolly duplicate loops");
      return false;
    });
    return outerLoops.length % 2 === 1;
  });
  for (const hole of holes) hole.reverse();
  return loops;
}

/** The loops that lie in each loop, at any depth. */
function getInnerLoops<T extends Vector2Like>(loops: readonly T[][]): ReadonlyMap<T[], readonly T[][]> {
  return new Map(
    loops.map((outer) => [outer, loops.filter((inner) => inner !== outer && isInnerLoop(outer, inner))]),
  );
}

/**
 * Groups nested loops into outlines with holes. Loops that run counter-clockwise are outlines and the others holes,
 * which `autoOrient` ensures.
 */
export function getLoopCascadeFaces<T extends Vector2Like>(loops: T[][], autoOrient = false): FaceData<T>[] {
  if (autoOrient) autoOrientLoops(loops);
  const innerLoops = getInnerLoops(loops);
  const nested = new Set([...innerLoops.values()].flat());
  const stack = loops.filter((loop) => !nested.has(loop));
  const done = new Set<T[]>(); // equal loops contain each other, which would never end
  const faces: FaceData<T>[] = [];
  for (let root = stack.pop(); root; root = stack.pop()) {
    if (done.has(root)) continue;
    done.add(root);
    const cascade = [root, ...sortByDepth(innerLoops.get(root)!, innerLoops)];
    const outline = cascade.findIndex(isPositiveLoop);
    if (outline < 0) continue;
    const next = cascade.findIndex((loop, i) => i > outline && isPositiveLoop(loop));
    const end = next < 0 ? cascade.length : next;
    faces.push({ vertices: cascade[outline], holes: cascade.slice(outline + 1, end) });
    stack.push(...getSeparateLoops(cascade.slice(end), innerLoops));
  }
  return faces;
}

/** Sorts loops by the number of others around them. */
function sortByDepth<T extends Vector2Like>(
  loops: readonly T[][],
  innerLoops: ReadonlyMap<T[], readonly T[][]>,
): T[][] {
  const depths = new Map(
    loops.map((loop) => [loop, loops.filter((other) => innerLoops.get(other)!.includes(loop)).length]),
  );
  return loops.toSorted((a, b) => depths.get(a)! - depths.get(b)!);
}

/** The first loops, up to one that lies in or around another of them. */
function getSeparateLoops<T extends Vector2Like>(
  loops: readonly T[][],
  innerLoops: ReadonlyMap<T[], readonly T[][]>,
): T[][] {
  const isRelated = (a: T[], b: T[]) => innerLoops.get(a)!.includes(b) || innerLoops.get(b)!.includes(a);
  const end = loops.findIndex((loop, i) => loops.slice(0, i).some((other) => isRelated(loop, other)));
  return loops.slice(0, end < 0 ? loops.length : end);
}
