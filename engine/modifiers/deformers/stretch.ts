import type { Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositionsAndNormals } from "./deformCorners";
import { getBoxTolerance, getCenterFrame } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

export class StretchSettings extends withFields(ModifierSettings, {
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.unlimited),
  axis: field<SimpleDeformAxis>(SimpleDeformAxis.z),
  /** The change of length: negative values squash and bulge, positive ones stretch and pinch. */
  factor: -0.2,
}) {}

/** Squashes or stretches its children along an axis of the cage; their middle bulges or pinches in return. */
export class Stretch extends SimpleDeform<StretchSettings> {
  override type: string = sceneObjects.STRETCH;

  constructor(
    settings = new StretchSettings(),
    name: string = sceneObjectsUiNames.STRETCH,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    const { axis, factor } = this.settings;
    const frame = getCenterFrame(this.helperObject, axis);
    const { dims } = frame;
    const halfHeight = dims.z / 2;
    const isLimited = limits === SimpleDeformLimits.limited;
    deformPositionsAndNormals(geometry, frame, (point, normal) => {
      const beyond = Math.abs(point.z) - halfHeight;
      if (isLimited && beyond > 0) {
        point.z = Math.sign(point.z) * (halfHeight * (1 + factor) + beyond);
      } else if (
        isLimited ||
        limits === SimpleDeformLimits.unlimited ||
        (limits === SimpleDeformLimits.withinBox && isInsideHelperStretch(point, dims))
      ) {
        const width = 1 + factor * ((point.z / halfHeight) ** 2 - 1);
        tiltNormal(normal, getTilt(point, normal, halfHeight, factor));
        point.set(point.x * width, point.y * width, point.z * (1 + factor));
      }
    });
  }
}

function isInsideHelperStretch({ x, y, z }: Vector3, dims: Vector3): boolean {
  const tolerance = getBoxTolerance(dims);
  return (
    Math.abs(x) <= dims.x / 2 + tolerance &&
    Math.abs(y) <= dims.y / 2 + tolerance &&
    Math.abs(z) <= dims.z / 2 + tolerance
  );
}

/** The slope of the profile at an undeformed point, times how much the normal faces away from the axis. */
function getTilt({ x, y, z }: Vector3, normal: Vector3, halfHeight: number, factor: number): number {
  const radius = Math.sqrt(x * x + y * y);
  if (radius === 0) return 0;
  const across = -2 * factor * (z / halfHeight) * radius;
  const along = (1 + factor) * halfHeight;
  const slope = Math.acos(along > 0 ? along / Math.sqrt(across * across + along * along) : 0);
  return ((normal.x * x + normal.y * y) / radius) * Math.sign(-factor) * Math.sign(z) * slope;
}

/**
 * The product q n q* for a turn about n x z. That axis isn't normalised, so neither is q, and a normal that isn't at a
 * right angle to z gets shorter. `applyQuaternion` gives another result for such a quaternion.
 */
function tiltNormal(normal: Vector3, angle: number): void {
  const { x, y, z } = normal;
  const w = Math.cos(angle / 2);
  const qx = y * Math.sin(angle / 2);
  const qy = -x * Math.sin(angle / 2);
  const kept = w * w - qx * qx - qy * qy;
  normal.set(kept * x + 2 * w * qy * z, kept * y - 2 * w * qx * z, kept * z + 2 * w * (qx * y - qy * x));
}
