/*
 * Turns a parsed drawing into a tree of named groups and leaves, where a leaf holds a built mesh
 * and its material. One coordinate frame is derived from the root element and shared by the whole
 * drawing; the shape tree is then walked depth first, and a shape gives up to two leaves, its fill
 * and then its stroke. Within a leaf the geometry comes before the material, so a part without a
 * mesh never waits for a texture. Paints that bring no texture rectangle of their own fall back on
 * a square around the drawing's centre.
 */
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { getGeometrySizeAndOrigin, getViewPortSizeInUserUnits } from "../../core/files/svgSize";
import { Box2, Matrix4, Vector2, Vector3 } from "../../core/math";
import { MaterialPBR } from "../../materials/materialPbr";
import { showImage } from "../../materials/showImage";
import type { Plugin } from "../../scene/plugin/plugin";
import { WrapMode } from "../../textures/settings/textureConfig";
import type { MaterialData, UVRectangle } from "./materialData";
import {
  type DrawingFrame,
  ShapeObject,
  StrokeObject,
  type SVGGeometrySelectable,
} from "./svgGeometrySelectable";
import type { ShapeNode } from "./svgParsing";

/** A group, or a leaf with a mesh. */
export interface SVGNode {
  readonly name: string;
  readonly children: readonly SVGNode[];
  readonly selectable?: SVGGeometrySelectable;
}

export interface NodeOptions {
  readonly parentObject: Plugin;
  readonly offsetInZ: number;
  readonly depth: number;
  readonly curveSegments: number;
}

/** Parts that are empty or outside the view box are left out. */
export async function createNodes(
  tree: readonly ShapeNode[],
  root: SVGSVGElement,
  options: NodeOptions,
): Promise<SVGNode[]> {
  const { frame, defaultRect } = createCoordinateSystem(root, options.offsetInZ);

  const createLeaf = async (
    name: string,
    selectable: SVGGeometrySelectable,
    data: MaterialData,
  ): Promise<SVGNode[]> => {
    selectable.setParentObject(options.parentObject);
    selectable.createGeometry(options.depth, options.curveSegments);
    // The geometry stays null for a part outside the view box. The callers spread the result into
    // their list, so an empty array adds nothing.
    if (!selectable.bGeometry || selectable.bGeometry.isEmpty()) return [];
    selectable.setActiveMaterial(await createMaterial(data));
    return [{ name, children: [], selectable }];
  };

  const visit = async (siblings: readonly ShapeNode[]): Promise<SVGNode[]> => {
    const nodes: SVGNode[] = [];
    for (const { name, children, geometryObject } of siblings) {
      await yieldWhenBusy();
      // The group is kept even if all of its children drop out. Waiting here, rather than visiting
      // siblings in parallel, keeps the nodes in drawing order.
      if (children) nodes.push({ name, children: await visit(children) });
      const { shapeObject: fill, strokeObject: stroke } = geometryObject ?? {};
      if (fill) {
        const selectable = new ShapeObject(fill.shapes, frame, fill.materialData.uvsBRect ?? defaultRect);
        nodes.push(...(await createLeaf(name, selectable, fill.materialData)));
      }
      // The stroke follows the fill so that it gets the higher layer index and lies on top.
      if (stroke) {
        const selectable = new StrokeObject(
          stroke.paths,
          stroke.style,
          frame,
          stroke.materialData.uvsBRect ?? defaultRect,
        );
        nodes.push(...(await createLeaf(`${name} - Stroke`, selectable, stroke.materialData)));
      }
    }
    return nodes;
  };
  return visit(tree);
}

/** The drawing is centred on the object, with y up and one scene unit per user unit. */
function createCoordinateSystem(
  root: SVGSVGElement,
  offsetInZ: number,
): { frame: DrawingFrame; defaultRect: UVRectangle } {
  const viewBox = root.viewBox.baseVal;
  const { size, origin, scale } = getGeometrySizeAndOrigin(
    getViewPortSizeInUserUnits(root),
    viewBox,
    root.preserveAspectRatio.baseVal,
  );
  const { width, height } = scale ? viewBox : size;
  // The right-hand matrix acts first: the drawing's centre moves to the origin, then y is flipped.
  // With a 100 by 100 view box and a scale of 1, (10, 10) becomes (-40, -40) and then (-40, 40).
  const placement = new Matrix4()
    .makeScale(scale?.x ?? 1, -(scale?.y ?? 1), 1)
    .multiply(new Matrix4().makeTranslation(-origin.x, -origin.y, offsetInZ));
  // A view box of 100 by 50 gives a square of 100. If both its sides are zero, the measured size
  // is used instead.
  const side = Math.max(viewBox.width, viewBox.height) || Math.max(width, height);
  return {
    frame: {
      viewBox: new Box2().setFromCenterAndSize(new Vector2(origin.x, origin.y), new Vector2(width, height)),
      placement,
    },
    defaultRect: {
      origin: new Vector3(origin.x, origin.y, 0),
      left: new Vector3(side, 0, 0),
      up: new Vector3(0, -side, 0),
    },
  };
}

async function createMaterial({ colorValue, opacityValue, texture }: MaterialData): Promise<MaterialPBR> {
  const material = new MaterialPBR();
  material.roughnessValueExp.setCachedValue(1);
  material.reflectivityValue = 0;
  material.doubleSided = true;
  if (colorValue) material.baseColor = colorValue;
  // Compared with undefined because an opacity of 0 is a real value.
  if (opacityValue !== undefined) material.opacityExp.setCachedValue(opacityValue);
  if (!texture) return material;
  // A failed load is only logged, so the part keeps its mesh and the rest of the drawing still
  // gets built.
  await texture.load().catch((error) => console.warn("SVG: a paint can't be drawn", error));
  showImage(material, texture, WrapMode.CLAMP);
  return material;
}
