import {
  CubicBezierCurve,
  type Curve,
  EllipseCurve,
  Path,
  QuadraticBezierCurve,
  Vector2,
} from "../../core/math";
import { loadVectorGraphicsModule, type VectorGraphics } from "../../textures/svg/vectorGraphics";
import type { FillRule } from "./fillShapes";

// What needs the vector-graphics library, which is loaded only for outlines that cross or are offset.

/** An arc becomes this many cubic curves. */
const ARC_PIECES = 8;

/** The offset extension adds this method to the library's paths. */
interface Offsettable {
  offset(distance: number, options: { join: "miter"; algorithm: "robust" }): paper.PathItem;
}

/** Returns outlines of the same area that don't cross. */
export function resolveCrossings(paths: readonly Path[], fillRule: FillRule): Promise<Path[]> {
  return withLibrary((library) => {
    const source = createCompoundPath(library, paths);
    source.fillRule = fillRule;
    return getParts(source.unite(new library.Path())).map(toPath);
  });
}

/** Grows an outline with holes, or shrinks it by a negative distance. It may fall into several, or vanish. */
export function offsetOutlines(loops: readonly (readonly Vector2[])[], distance: number): Promise<Path[]> {
  return withLibrary((library) => {
    const source = createCompoundPath(
      library,
      loops.map((points) => new Path([...points])),
    );
    const oriented = source.reorient(false, true) as paper.PathItem & Offsettable;
    const parts = getParts(oriented.offset(distance, { join: "miter", algorithm: "robust" }));
    return parts.map(({ segments }) => new Path(segments.map(({ point }) => new Vector2(point.x, point.y))));
  });
}

/** Jobs are synchronous, so they can take turns in one project. */
async function withLibrary<Result>(job: (library: VectorGraphics) => Result): Promise<Result> {
  const library = await loadVectorGraphicsModule();
  if (!library.project) {
    library.setup(new library.Size(1, 1));
    library.view.autoUpdate = false;
  }
  try {
    return job(library);
  } finally {
    library.project.clear();
  }
}

/** The library measures and intersects curves to a fixed precision, which it never reaches on far larger ones. */
const MAX_PATH_SIZE = 1e7;

function createCompoundPath(library: VectorGraphics, paths: readonly Path[]): paper.CompoundPath {
  const children = paths.map(({ curves }) => {
    const path = new library.Path();
    path.moveTo(curves[0].getPoint(0));
    for (const curve of curves) appendCurve(path, curve);
    path.closePath();
    const { width, height } = path.handleBounds;
    if (!(width + height <= MAX_PATH_SIZE)) throw new Error("An outline is too large.");
    return path;
  });
  return new library.CompoundPath({ children });
}

function appendCurve(path: paper.Path, curve: Curve<Vector2>): void {
  if (curve instanceof CubicBezierCurve) path.cubicCurveTo(curve.v1, curve.v2, curve.v3);
  else if (curve instanceof QuadraticBezierCurve) path.quadraticCurveTo(curve.v1, curve.v2);
  else if (!(curve instanceof EllipseCurve)) path.lineTo(curve.getPoint(1));
  else {
    for (let i = 0; i < ARC_PIECES; i++) {
      // The cubic curve through four points of the arc.
      const [a, b, c, d] = [0, 1, 2, 3].map((k) => curve.getPoint((i + k / 3) / ARC_PIECES));
      const handle = (p: Vector2, q: Vector2, r: Vector2, s: Vector2) =>
        new Vector2()
          .addScaledVector(p, -5 / 6)
          .addScaledVector(q, 3)
          .addScaledVector(r, -3 / 2)
          .addScaledVector(s, 1 / 3);
      path.cubicCurveTo(handle(a, b, c, d), handle(d, c, b, a), d);
    }
  }
}

function getParts(item: paper.PathItem): paper.Path[] {
  return ((item.children ?? [item]) as paper.Path[]).filter(({ segments }) => segments.length > 1);
}

function toPath({ firstSegment, curves }: paper.Path): Path {
  const path = new Path().moveTo(firstSegment.point.x, firstSegment.point.y);
  for (const curve of curves) {
    const [, , x1, y1, x2, y2, x, y] = curve.values;
    if (curve.isStraight()) path.lineTo(x, y);
    else path.bezierCurveTo(x1, y1, x2, y2, x, y);
  }
  return path;
}
