/*
 * Builds the mesh of a single fill or stroke. The base class decides once, from the bounds of the
 * outlines, whether the part shows at all and whether it must be cropped, and the subclasses only
 * supply a flat sheet. That sheet is cropped to the view box, given texture coordinates, moved
 * into the object's space and finally extruded. The order matters, because cropping and texture
 * mapping both work in document coordinates and so have to come before the placement.
 */
import { type Box2, Matrix4, type Path, type Shape, Vector2 } from "../../core/math";
import { createBox } from "../../geometry/builders/box";
import { UV_TYPE } from "../../geometry/geometry";
import { GeometryWithAdditionalTransformCache } from "../../geometry/transformCache";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { planarProject } from "../../geometry/uv/bufferProjections";
import { BOOL_OPS } from "../../modifiers/mesh/boolean/boolOps";
import { getBooleanedGeometry } from "../../modifiers/mesh/twoMeshBoolean/getBooleanedGeometry";
import { Selectable } from "../../scene/handles/selectable";
import { extrudePlanarGeometry } from "../shapes/extrudePlanarGeometry";
import { createSheet, triangulateShapes } from "../shapes/shapeGeometry";
import type { UVRectangle } from "./materialData";
import { createStrokeTriangles, type PathStyle } from "./svgLoader";
import { createBBoxFromShapes } from "./svgParsing";

/** How a drawing sits in its object. */
export interface DrawingFrame {
  /** What is shown, in document coordinates. */
  readonly viewBox: Box2;
  /** From document coordinates to the object's. */
  readonly placement: Matrix4;
}

/** One fill or stroke of an SVG object, with its mesh and material. Its position is the height of its layer. */
export abstract class SVGGeometrySelectable extends Selectable {
  /** Null until it is built, and for a part outside the view box. */
  bGeometry: QeltBufferGeometry | null = null;
  readonly transformCache = new GeometryWithAdditionalTransformCache<QeltBufferGeometry>();
  private readonly visibleGeometry: boolean;
  private readonly cropGeometry: boolean;
  /** Cropped, mapped and placed: another depth only repeats the extrusion. */
  private planar: {
    readonly sheet: QeltBufferGeometry;
    readonly curveSegments: number;
    readonly isCropFailed: boolean;
  } | null = null;

  constructor(
    outlines: readonly Path[],
    private readonly frame: DrawingFrame,
    private readonly uvsBRect: UVRectangle,
  ) {
    super();
    const box = createBBoxFromShapes(outlines);
    // In a view box from 0 to 100, a circle of radius 9 around x = 200 spans 191 to 209, so it
    // never gets a mesh.
    this.visibleGeometry = !box.isEmpty() && frame.viewBox.intersectsBox(box);
    // Parts wholly inside are spared the boolean operation and its chance of failing.
    this.cropGeometry = !frame.viewBox.containsBox(box);
  }

  /** Returns a sheet in document coordinates. */
  protected abstract createPlanarGeometry(curveSegments: number): QeltBufferGeometry;

  /** A mesh that can't be cropped stays whole, and the result says so. */
  createGeometry(depth: number, curveSegments: number): "booleanFailed" | null {
    if (!this.visibleGeometry) return null;
    // On the first call there is no cached sheet, so the comparison with undefined fails and one
    // is built.
    if (this.planar?.curveSegments !== curveSegments) {
      const whole = this.createPlanarGeometry(curveSegments);
      // Null means that cropping failed, and the next line then falls back on the whole sheet. The
      // outcome is stored with the sheet, so a later change of depth reports the same failure
      // again.
      const cropped = this.cropGeometry ? crop(whole, this.frame.viewBox) : whole;
      const sheet = cropped ?? whole;
      const { origin, left, up } = this.uvsBRect;
      planarProject(sheet, origin, left, up, UV_TYPE.TEXCOORD0);
      // Changes the sheet in place, so it may run only once per sheet.
      sheet.applyMatrix(this.frame.placement);
      this.planar = { sheet, curveSegments, isCropFailed: cropped === null };
    }
    // The cached sheet goes in again for each new depth, so the extrusion must leave it as it is.
    this.bGeometry = extrudePlanarGeometry(this.planar.sheet, depth);
    return this.planar.isCropFailed ? "booleanFailed" : null;
  }
}

function crop(sheet: QeltBufferGeometry, viewBox: Box2): QeltBufferGeometry | null {
  const [size, center] = [viewBox.getSize(new Vector2()), viewBox.getCenter(new Vector2())];
  // Stretches the unit box over the view box: for 0 to 100 both ways, it is scaled by 100 and
  // centred on (50, 50). Its depth of 1 remains, so the flat sheet passes through its middle
  // instead of touching a face.
  const toViewBox = new Matrix4().makeScale(size.x, size.y, 1).setPosition(center.x, center.y, 0);
  try {
    const inside = getBooleanedGeometry(
      sheet,
      createBox({ width: 1, height: 1, depth: 1 }),
      BOOL_OPS.INTERSECTION,
      undefined,
      toViewBox,
    );
    // Only positions and indices are taken over, which is enough because the texture coordinates
    // are projected after cropping.
    return createSheet(inside.vertices, inside.vertexIndices);
  } catch (error) {
    console.warn("SVG: cropping failed", error);
    return null;
  }
}

export class ShapeObject extends SVGGeometrySelectable {
  constructor(
    private readonly shapes: readonly Shape[],
    frame: DrawingFrame,
    uvsBRect: UVRectangle,
  ) {
    // The shapes are assigned only once this call returns, so the base constructor must not ask
    // for the planar geometry.
    super(shapes, frame, uvsBRect);
  }

  protected createPlanarGeometry(curveSegments: number): QeltBufferGeometry {
    return triangulateShapes(this.shapes, curveSegments);
  }
}

export class StrokeObject extends SVGGeometrySelectable {
  constructor(
    private readonly paths: readonly Path[],
    private readonly style: PathStyle,
    frame: DrawingFrame,
    uvsBRect: UVRectangle,
  ) {
    super(paths, frame, uvsBRect);
  }

  protected createPlanarGeometry(curveSegments: number): QeltBufferGeometry {
    const kept: number[] = [];
    for (const path of this.paths) {
      const corners = createStrokeTriangles(path, this.style, curveSegments);
      // Nine numbers make a triangle: x, y and z for each of three corners.
      for (let i = 0; i < corners.length; i += 9) {
        const [x, y] = [corners[i], corners[i + 1]];
        // Twice the signed area: corners (0, 0), (4, 0), (0, 3) give 4 * 3 - 0 * 0 = 12, and the
        // reverse order gives -12.
        const doubleArea =
          (corners[i + 3] - x) * (corners[i + 7] - y) - (corners[i + 4] - y) * (corners[i + 6] - x);
        // Drops triangles that are flat or run clockwise, so the whole sheet faces one way.
        if (doubleArea > 0) for (let k = i; k < i + 9; k++) kept.push(corners[k]);
      }
    }
    return createSheet(Float32Array.from(kept));
  }
}
