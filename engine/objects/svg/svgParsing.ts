/*
 * Turns an SVG file into a tree of groups and drawn elements, with outlines and paint data for
 * each fill and stroke. The loader first yields a flat list of paths, which are converted one
 * after the other and stored by their element. A walk over the XML then restores the nesting and
 * the document order. Warnings are gathered on the way and reported after success, while an error
 * gives up the whole tree.
 */
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { Box2, type Matrix3, type Path, type Shape } from "../../core/math";
import { createFillShapes } from "../shapes/fillShapes";
import {
  createMaterialData,
  createPaintContext,
  type MaterialData,
  type Paint,
  type PaintContext,
} from "./materialData";
import {
  createBBoxFromPaths,
  createShapePathsFromSVGBlob,
  type DrawnPath,
  type LoadedDrawing,
  type ParseWarning,
  type PathStyle,
} from "./svgLoader";

/**
 * In the tree at least one of the two parts is set, since parseNodes leaves out elements with
 * neither.
 */
export interface GeometryObject {
  readonly shapeObject: { readonly shapes: readonly Shape[]; readonly materialData: MaterialData } | null;
  readonly strokeObject: {
    readonly paths: readonly Path[];
    readonly materialData: MaterialData;
    readonly style: PathStyle;
  } | null;
}

/** A group with children, or a drawn element. */
export interface ShapeNode {
  readonly name: string;
  readonly children?: readonly ShapeNode[];
  readonly geometryObject?: GeometryObject;
}

/** In the order in which they are reported. */
const WARNINGS: readonly (readonly [ParseWarning, string])[] = [
  [
    "skewingEllipse",
    "Imported SVG object contains an elliptical arc that cannot be imported. Please, outline this object before importing.",
  ],
  ["unsupportedNode", "Unsupported objects in SVG. Make sure all objects are properly outlined."],
];
export const PARSE_FAILURE = "Geometry parser: An unexpected error occurred while parsing svg nodes.";

/** Resolves with null when the file can't be parsed, which is reported like a warning. */
export async function loadSVGShapes(
  blob: Blob,
  root: SVGSVGElement,
  name: string,
  warn: (text: string, error?: unknown) => void,
): Promise<ShapeNode[] | null> {
  // A set, so a problem that many elements have is reported once.
  const found = new Set<ParseWarning>();
  try {
    const tree = await parseNodes(
      await createShapePathsFromSVGBlob(blob, (warning) => found.add(warning)),
      root,
      name,
    );
    for (const [warning, text] of WARNINGS) if (found.has(warning)) warn(text);
    return tree;
  } catch (error) {
    warn(PARSE_FAILURE, error);
    return null;
  }
}

async function parseNodes(
  { paths, xml }: LoadedDrawing,
  root: SVGSVGElement,
  name: string,
): Promise<ShapeNode[]> {
  const context = createPaintContext(root);
  const drawn = new Map<Element, GeometryObject>();
  for (const path of paths) {
    await yieldWhenBusy();
    const object = await createShapeAndStrokeFromPath(path, context, name);
    // The walk below finds objects by element identity, so path.node has to belong to the xml that
    // is walked.
    if (object.shapeObject || object.strokeObject) drawn.set(path.node, object);
  }
  const visit = (parent: Element): ShapeNode[] =>
    [...parent.children].flatMap((element): ShapeNode | [] => {
      // Only groups are descended into. A group whose children all drop out is dropped too, unless
      // it was drawn itself: one that holds just a rect without fill and stroke leaves no node.
      const children = element.nodeName === "g" ? visit(element) : [];
      if (children.length > 0) return { name: getSVGNodeName(element), children };
      const geometryObject = drawn.get(element);
      return geometryObject ? { name: getSVGNodeName(element), geometryObject } : [];
    });
  return visit(xml);
}

async function createShapeAndStrokeFromPath(
  { subPaths: paths, node, style, transform }: DrawnPath,
  context: PaintContext,
  assetName: string,
): Promise<GeometryObject> {
  const { fill, stroke, opacity = 1 } = style;
  const textureName = `${assetName} - ${getSVGNodeName(node)}`;
  // The element's opacity multiplies that of the fill or stroke: 0.5 and 0.4 give 0.2. The bounds
  // are passed as a function, so they are computed only if the paint asks for them.
  const describe = (paint: string, ownOpacity: number, getBBox: Paint["getBBox"]) =>
    createMaterialData(context, { paint, opacity: opacity * ownOpacity, textureName, transform, getBBox });

  // A painted fill can still yield no shapes, and then the element has no shapeObject.
  const shapes = isPaint(fill) ? await createFillShapes(paths, style.fillRule) : [];
  return {
    shapeObject:
      fill && shapes.length > 0
        ? {
            shapes,
            materialData: describe(fill, style.fillOpacity, (matrix) => createBBoxFromShapes(shapes, matrix)),
          }
        : null,
    strokeObject: isPaint(stroke)
      ? {
          paths,
          style,
          materialData: describe(stroke, style.strokeOpacity, (matrix) =>
            createBBoxFromPaths(paths, matrix, style),
          ),
        }
      : null,
  };
}

/**
 * A missing or empty value counts as no paint, so after this check the value can be used as a
 * string.
 */
function isPaint(paint: string | undefined): paint is string {
  return Boolean(paint) && paint !== "none" && paint !== "transparent";
}

/**
 * An id wins over the element's type. Without one, a circle is called "Circle" and a g "Group".
 */
export function getSVGNodeName({ id, nodeName }: Element): string {
  if (id) return id;
  if (nodeName === "g") return "Group";
  return nodeName === "rect" ? "Rectangle" : nodeName[0].toUpperCase() + nodeName.slice(1);
}

/** The bounds of outlines at the default sampling. */
export function createBBoxFromShapes(shapes: readonly Path[], matrix?: Matrix3): Box2 {
  // Without any points the box is returned empty.
  const box = new Box2();
  // Transforming the points, not a finished box, keeps the bounds tight when the matrix rotates.
  for (const shape of shapes)
    for (const point of shape.getPoints()) box.expandByPoint(matrix ? point.applyMatrix3(matrix) : point);
  return box;
}
