import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositions } from "./deformCorners";
import { getDeformedHeight, getProfile, getStartFaceFrame } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

export class SkewSettings extends withFields(ModifierSettings, {
  /** The shift of the far face, in widths of the cage along the frame's x axis. */
  strength: 0.5,
  /** Of the shift, in degrees from the frame's x axis towards its y axis. */
  direction: 0,
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.unlimited),
  axis: field<SimpleDeformAxis>(SimpleDeformAxis.z),
  /** From a straight profile at 0 to a curved one at 1. */
  curvature: 0,
  /** Whether the curve is an S or a parabola. */
  fillet: true,
}) {}

/** The length of the shift at the relative height t. */
export function getShearMultiplier(t: number, curvature: number, topShift: number, fillet: boolean): number {
  return 1 - (1 - topShift + topShift * getProfile(t, curvature, fillet));
}

/** Shifts its children across an axis of the cage, the more the further they are from the start face. */
export class Skew extends SimpleDeform<SkewSettings> {
  override type: string = sceneObjects.SKEW;
  protected override readonly smoothsNormals = true;

  constructor(
    settings = new SkewSettings(),
    name: string = sceneObjectsUiNames.SKEW,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    const { strength, direction, axis, curvature, fillet } = this.settings;
    if (strength === 0) return;
    const frame = getStartFaceFrame(this.helperObject, axis);
    const { dims } = frame;
    const cos = Math.cos(toRad(direction));
    const sin = Math.sin(toRad(direction));
    deformPositions(geometry, frame, (point) => {
      const t = getDeformedHeight(point, dims, limits) / dims.z;
      const shift = getShearMultiplier(t, curvature, strength * dims.x, fillet);
      point.set(point.x + shift * cos, point.y + shift * sin, point.z);
    });
  }
}
