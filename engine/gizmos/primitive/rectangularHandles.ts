/*
 * Places the drag handles that resize a box and a flat rectangular plane. Each class gives its
 * base the setting behind each size key and a limit for the roundness, and placeHandles turns the
 * current sizes into arrows and one corner arc. The box stands on z = 0, while the plane lies in z
 * = 0, centred on the origin.
 */
import { Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { clampBoxRoundness, clampPlaneRoundness } from "../../geometry/builders/roundnessLimits";
import type { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import type { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import {
  type HandleHost,
  MIN_HEIGHT,
  ORIGIN,
  PrimitiveGizmoSet,
  type PrimitiveSize,
  type SizeKey,
  X_AXIS,
  Y_AXIS,
  Z_AXIS,
} from "./primitiveGizmoSet";

const BOX_AXES: readonly SizeKey[] = ["x", "y", "z"];
/** A plane within 5 degrees of edge-on has no handles. */
const MIN_FACING = Math.sin(toRad(5));

export class BoxSizeHandles extends PrimitiveGizmoSet<PrimitiveBox> {
  constructor(box: PrimitiveBox, host: HandleHost) {
    super(box, host, {
      settings: { x: "boxDimensions", y: "boxDimensions", z: "boxDimensions", r: "roundnessRadius" },
      decimals: 0,
      minHeight: MIN_HEIGHT,
      clampRoundness: ({ r, x, y, z }) => clampBoxRoundness(r, x, y, z),
    });
  }

  /**
   * The three lengths share one vector setting, so the index in BOX_AXES selects the component and
   * its order must match the vector's. For r the index is -1, which leads to the base's own path.
   */
  protected override readValue(key: SizeKey): number {
    const axis = BOX_AXES.indexOf(key);
    return axis < 0 ? super.readValue(key) : this.plugin.settings.boxDimensions.getComponent(axis);
  }

  protected override writeValue(key: SizeKey, value: number): void {
    const axis = BOX_AXES.indexOf(key);
    if (axis < 0) super.writeValue(key, value);
    else this.plugin.settings.boxDimensionsExpression.cacheComp(axis, value);
  }

  protected placeHandles(size: PrimitiveSize): void {
    const { x, y, z } = size;
    this.placeArrow("z", ORIGIN, Z_AXIS, z);
    this.placeAcross("x", X_AXIS, x, z / 2);
    this.placeAcross("y", Y_AXIS, y, z / 2);

    const r = this.clampRoundness(size);
    const [sideX, sideY] = this.getLeftCorner();
    const sideZ = this.getFacingSign(Z_AXIS);
    // Lies r inward from the corner's three faces: x = y = 100, z = 50 and r = 10 give (40, 40,
    // 40) where all signs are positive.
    const center = new Vector3(sideX * (x / 2 - r), sideY * (y / 2 - r), sideZ > 0 ? z - r : r);
    this.placeArc(center, r, new Vector3(sideX * Math.SQRT1_2, sideY * Math.SQRT1_2, sideZ), Z_AXIS);
  }
}

export class PlaneSizeHandles extends PrimitiveGizmoSet<PrimitiveSquarePlane> {
  constructor(plane: PrimitiveSquarePlane, host: HandleHost) {
    super(plane, host, {
      settings: { x: "width", y: "depth", r: "roundnessRadius" },
      clampRoundness: ({ r, x, y }) => clampPlaneRoundness(r, x, y),
    });
  }

  protected placeHandles({ x, y, r: wanted }: PrimitiveSize): void {
    // For unit vectors this dot product is the sine of the angle between the line of sight and the
    // plane, hence a sine as the limit.
    const isEdgeOn = Math.abs(this.toWorldDirection(Z_AXIS).dot(this.view.lookAtVector)) <= MIN_FACING;
    if (isEdgeOn || this.plugin.decal) {
      for (const key of this.handles.keys()) this.hide(key);
      return;
    }
    this.placeAcross("x", X_AXIS, x, 0);
    this.placeAcross("y", Y_AXIS, y, 0);

    // The rounded corners are those of the cropped part, which is measured from the top left.
    const crop = this.plugin.settings.cropSettings;
    const r = clampPlaneRoundness(wanted, x, y, crop.width, crop.height);
    const [sideX, sideY] = this.getLeftCorner();
    // The crop is in fractions of the plane: with x = 200, crop.x = 0.25 and crop.width = 0.5, the
    // corners are at -50 and 50.
    const cornerX = (crop.x + (sideX > 0 ? crop.width : 0) - 0.5) * x;
    // crop.y grows downwards but y upwards: with y = 100, crop.y = 0.1 and crop.height = 0.5, the
    // top is at 40 and the bottom at -10.
    const cornerY = (0.5 - crop.y - (sideY > 0 ? 0 : crop.height)) * y;
    const center = new Vector3(cornerX - sideX * r, cornerY - sideY * r, 0);
    this.placeArc(center, r, new Vector3(sideX, sideY, 0), new Vector3(sideY, -sideX, 0));
  }
}
