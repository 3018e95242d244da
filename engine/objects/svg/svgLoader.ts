import { SVGLoader } from "three/examples/jsm/loaders/SVGLoader.js";
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { parseDrawing } from "../../core/files/drawingCost";
import { ReferenceTargets } from "../../core/files/drawingReferences";
import { Box2, EllipseCurve, type Matrix3, type Path, Vector2 } from "../../core/math";
import type { FillRule } from "../shapes/fillShapes";
import { createPointTest } from "../shapes/loops";

// three's loader, with what it lacks. Documents are parsed as inert XML: they run nothing and load nothing.

export const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

export interface PathStyle {
  readonly fill?: string;
  readonly fillRule?: FillRule;
  readonly fillOpacity: number;
  readonly stroke?: string;
  readonly strokeOpacity: number;
  /** In document coordinates. */
  readonly strokeWidth: number;
  readonly opacity?: number;
  readonly visibility?: string;
}

/** A drawn element. Its points are in document coordinates, y down. */
export interface DrawnPath {
  readonly subPaths: readonly Path[];
  readonly node: Element;
  readonly style: PathStyle;
  /** From the element's own coordinates to the document's. */
  readonly transform: Matrix3;
}

export interface LoadedDrawing {
  readonly paths: readonly DrawnPath[];
  readonly xml: Element;
}

/** The first is for an arc that its transform skews flat. */
export type ParseWarning = "skewingEllipse" | "unsupportedNode";

const UNSUPPORTED_NODES = "text, image, foreignObject, symbol[viewBox]";
const OUTLINES = "path, rect, polygon, polyline, circle, ellipse, line";
/** The loader looks for the end of a number from each of its digits. */
const ENDLESS_NUMBER = /\d{100}/;
const USE_ATTRIBUTES = new Set(["href", "x", "y", "width", "height", "transform"]);

export async function createShapePathsFromSVGBlob(
  blob: Blob,
  warn: (warning: ParseWarning) => void,
): Promise<LoadedDrawing> {
  const svg = parseDrawing(await blob.text());
  expandReferences(svg);
  const { markup, loaded } = await loadReadableParts(svg);
  const all = loaded.paths.map(({ subPaths, userData }) => ({
    subPaths,
    ...(userData as Omit<DrawnPath, "subPaths">),
  }));
  replaceTransformedArcs(all, markup);
  const paths = all.filter(({ style }) => style.visibility !== "hidden" && style.visibility !== "collapse");
  if (paths.some((path) => !path.transform.determinant() && hasArc(path))) warn("skewingEllipse");
  const xml = loaded.xml as unknown as Element;
  if (xml.querySelector(UNSUPPORTED_NODES)) warn("unsupportedNode");
  return { paths, xml };
}

/** The loader fails on a single element without usable data, so such elements are taken out. */
async function loadReadableParts(svg: SVGSVGElement) {
  const load = (root: Element) => {
    const markup = new XMLSerializer().serializeToString(root);
    return { markup, loaded: new SVGLoader().parse(markup) };
  };
  const isReadable = (element: Element) => {
    const alone = svg.cloneNode() as Element;
    alone.append(element.cloneNode());
    try {
      return Boolean(load(alone));
    } catch {
      return false;
    }
  };
  for (const element of svg.querySelectorAll("polygon, polyline"))
    if (ENDLESS_NUMBER.test(element.getAttribute("points") ?? "")) element.remove();
  try {
    return load(svg);
  } catch {
    for (const element of svg.querySelectorAll(OUTLINES)) {
      await yieldWhenBusy();
      if (!isReadable(element)) element.remove();
    }
    return load(svg);
  }
}

function hasArc({ subPaths }: DrawnPath): boolean {
  return subPaths.some(({ curves }) => curves.some((curve) => curve instanceof EllipseCurve));
}

/** An arc under any matrix, which needn't leave it an arc of the same angles. */
class TransformedArc extends EllipseCurve {
  constructor(
    private readonly arc: EllipseCurve,
    private readonly matrix: Matrix3,
  ) {
    super();
  }

  override getPoint(t: number, target?: Vector2): Vector2 {
    return this.arc.getPoint(t, target).applyMatrix3(this.matrix);
  }
}

/** The loader misplaces arcs that are rotated, mirrored or stretched, so they are read once more without transforms. */
function replaceTransformedArcs(paths: readonly DrawnPath[], markup: string): void {
  const isAffected = (path: DrawnPath) => {
    const [a, b, , c, d] = path.transform.elements;
    return !(a === d && a > 0 && b === 0 && c === 0) && hasArc(path);
  };
  if (!paths.some(isAffected)) return;
  const untransformed = new SVGLoader().parse(
    markup.replace(/(?<=\s)transform(?=\s*=)/g, "ignored-transform"),
  ).paths;
  for (const [i, path] of paths.entries()) {
    if (!isAffected(path)) continue;
    path.subPaths.forEach((subPath, k) => {
      const { curves } = untransformed[i].subPaths[k];
      subPath.curves = curves.map((curve, n) =>
        curve instanceof EllipseCurve ? new TransformedArc(curve, path.transform) : subPath.curves[n],
      );
    });
  }
}

/** Replaces each `use` by a group around a copy of its target, so that every drawn path has an element of its own. */
function expandReferences(svg: SVGSVGElement): void {
  const targets = new ReferenceTargets(svg);
  const createGroup = (source: Element, children: readonly Node[]) => {
    const group = svg.ownerDocument.createElementNS(source.namespaceURI, "g");
    for (const { localName, value, namespaceURI } of source.attributes) {
      if (namespaceURI === null && !USE_ATTRIBUTES.has(localName)) group.setAttribute(localName, value);
    }
    for (const child of children) group.append(child.cloneNode(true));
    return group;
  };

  // Those inside copies follow.
  const pending = [...svg.querySelectorAll("use")];
  for (const use of pending) {
    const href = use.getAttribute("href") ?? use.getAttributeNS("http://www.w3.org/1999/xlink", "href") ?? "";
    const target = targets.get(href.replace(/[\t\n\r]/g, ""));
    if (!target) {
      use.remove();
      continue;
    }
    const group = createGroup(use, [
      target.localName === "symbol" ? createGroup(target, [...target.children]) : target,
    ]);
    const [x, y] = ["x", "y"].map((name) => Number.parseFloat(use.getAttribute(name) ?? "") || 0);
    group.setAttribute("transform", `${use.getAttribute("transform") ?? ""} translate(${x} ${y})`);
    use.replaceWith(group);
    for (const inner of group.querySelectorAll("use")) pending.push(inner);
  }
}

/** Returns the corners of the triangles that cover a stroke, three numbers each. They run counter-clockwise. */
export function createStrokeTriangles(path: Path, style: PathStyle, divisions?: number): ArrayLike<number> {
  const points = path.getPoints(divisions);
  if (points.length < 2 || !points.every(({ x, y }) => Number.isFinite(x + y))) return [];
  // A circle ends where it began only up to rounding, which would give it two caps.
  if (createPointTest(points)(points[0], points[points.length - 1])) points[points.length - 1] = points[0];
  return SVGLoader.pointsToStroke(points, style as never)?.attributes.position.array ?? [];
}

/** The bounds of strokes, of which only two corners each are transformed. */
export function createBBoxFromPaths(paths: readonly Path[], matrix: Matrix3, style: PathStyle): Box2 {
  const [box, point] = [new Box2(), new Vector2()];
  for (const path of paths) {
    const corners = createStrokeTriangles(path, style);
    const own = new Box2();
    for (let i = 0; i < corners.length; i += 3) own.expandByPoint(point.fromArray(corners, i));
    if (!own.isEmpty())
      box.expandByPoint(own.min.applyMatrix3(matrix)).expandByPoint(own.max.applyMatrix3(matrix));
  }
  return box;
}
