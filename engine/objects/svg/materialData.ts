import { getCssUrls } from "../../core/files/cssUrls";
import {
  getAttributeReferences,
  getSheetReferences,
  ReferenceTargets,
} from "../../core/files/drawingReferences";
import { createSVGBlobFromSVGElement } from "../../core/files/svgFile";
import { FileBudget } from "../../core/limits/fileBudget";
import { type Box2, Color, Matrix3, Vector2, Vector3 } from "../../core/math";
import { SVGTexture } from "../../textures/svg/svgTexture";
import { SVG_NAMESPACE } from "./svgLoader";

/** Where a texture lies in the document: it is centred on the origin and spans `left` and `up`. */
export interface UVRectangle {
  readonly origin: Vector3;
  readonly left: Vector3;
  readonly up: Vector3;
}

/** A flat colour, or a texture for a gradient or pattern. */
export interface MaterialData {
  readonly colorValue?: Vector3;
  readonly opacityValue?: number;
  readonly uvsBRect?: UVRectangle;
  readonly texture?: SVGTexture;
}

/** What the paints of one drawing have in common. */
export interface PaintContext {
  /** Returns the gradient or pattern that a paint refers to. */
  findServer(paint: string): Element | undefined;
  /** Returns a new copy of the root with nothing in it but the style sheets, the server and all that it refers to. */
  createRoot(server: Element | undefined): SVGSVGElement;
}

export interface Paint {
  /** A CSS colour or `url(#id)`. */
  readonly paint: string;
  readonly opacity: number;
  readonly textureName: string;
  readonly transform: Matrix3;
  /** The bounds of what is painted, under a matrix. */
  getBBox(matrix: Matrix3): Box2;
}

const UNITS_ATTRIBUTES = new Map([
  ["pattern", "patternUnits"],
  ["linearGradient", "gradientUnits"],
  ["radialGradient", "gradientUnits"],
]);
/** How far a user-space paint reaches beyond its texture, so that the texture's edge pixels are fully covered. */
const BORDER = 50;
/** Until the asset knows how many textures it has. */
const FIRST_RESOLUTION = 256;

export function createPaintContext(root: SVGSVGElement): PaintContext {
  const elements = [...root.querySelectorAll("*")];
  const targets = new ReferenceTargets(root);
  const sheetReferences = getSheetReferences(elements, new FileBudget("The drawing"));
  const collect = (part: Element, found = new Set<Element>()) => {
    found.add(part);
    for (const element of [part, ...part.querySelectorAll("*")]) {
      for (const { url } of [...getAttributeReferences(element), ...(sheetReferences.get(element) ?? [])]) {
        const target = targets.get(url);
        if (target && !found.has(target)) collect(target, found);
      }
    }
    return found;
  };
  return {
    findServer: (paint) => getCssUrls(paint).flatMap((url) => targets.get(url) ?? [])[0],
    createRoot(server) {
      const copy = root.cloneNode() as SVGSVGElement;
      for (const sheet of root.querySelectorAll("style")) copy.append(sheet.cloneNode(true));
      const definitions = copy.appendChild(root.ownerDocument.createElementNS(SVG_NAMESPACE, "defs"));
      for (const part of server ? collect(server) : []) definitions.append(part.cloneNode(true));
      return copy;
    },
  };
}

export function createMaterialData(context: PaintContext, source: Paint): MaterialData {
  const { paint, opacity } = source;
  const opacityValue = Number.isNaN(opacity) ? undefined : opacity;
  if (!paint.includes("url")) {
    return {
      colorValue: new Vector3().setFromColor(new Color(0, 0, 0).setStyle(paint.trim().toLowerCase())),
      opacityValue,
    };
  }
  const server = context.findServer(paint);
  const root = context.createRoot(server);
  const units = UNITS_ATTRIBUTES.get(server?.localName ?? "");
  const paintInto =
    units && server?.getAttribute(units) === "userSpaceOnUse" ? paintUserSpace : paintBoundingBox;
  const uvsBRect = units ? paintInto(root, source) : undefined;
  const { width, height } = root.viewBox.baseVal;
  setAttributes(root, { width, height });
  const texture = new SVGTexture(
    createSVGBlobFromSVGElement(root),
    source.textureName,
    null,
    FIRST_RESOLUTION,
  );
  return { texture, uvsBRect, opacityValue };
}

function paintUserSpace(root: SVGSVGElement, { paint, transform, getBBox }: Paint): UVRectangle {
  const box = getBBox(new Matrix3());
  const [a, b, , c, d, , e, f] = transform.elements;
  const corners = getCorners(box.clone().expandByScalar(BORDER), transform.clone().invert());
  setViewBox(root, box);
  appendElement(root, "polygon", {
    transform: `matrix(${[a, b, c, d, e, f]})`,
    points: corners.map(({ x, y }) => `${x},${y}`).join(" "),
    style: `fill:${paint}`,
  });
  return createUVRectangle(getCorners(box, new Matrix3()));
}

function paintBoundingBox(root: SVGSVGElement, { paint, transform, getBBox }: Paint): UVRectangle {
  const box = getBBox(transform.clone().invert());
  appendElement(root, "rect", { ...setViewBox(root, box), style: `fill:${paint}` });
  return createUVRectangle(getCorners(box, transform));
}

/** From the least corner along x, and on around the box. */
function getCorners({ min, max }: Box2, matrix: Matrix3): Vector3[] {
  return [min.clone(), new Vector2(max.x, min.y), max.clone(), new Vector2(min.x, max.y)].map(
    (corner) => new Vector3(...corner.applyMatrix3(matrix), 0),
  );
}

function createUVRectangle([c00, c10, c11, c01]: readonly Vector3[]): UVRectangle {
  return { origin: c00.clone().lerp(c11, 0.5), left: c10.clone().sub(c00), up: c00.clone().sub(c01) };
}

function setViewBox(root: SVGSVGElement, { min, max }: Box2) {
  const rect = { x: min.x, y: min.y, width: max.x - min.x, height: max.y - min.y };
  root.setAttribute("viewBox", Object.values(rect).join(" "));
  return rect;
}

function appendElement(root: SVGSVGElement, tag: string, attributes: Record<string, string | number>): void {
  setAttributes(root.appendChild(root.ownerDocument.createElementNS(SVG_NAMESPACE, tag)), attributes);
}

function setAttributes(element: Element, attributes: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
}
