import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositionsAndNormals } from "./deformCorners";
import { getDeformedHeight, getProfile, getStartFaceFrame } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

export class TaperSettings extends withFields(ModifierSettings, {
  /** How much the far face shrinks: 1 collapses it, negative values widen it. */
  strength: 0.5,
  /** From a straight profile at 0 to a curved one at 1. */
  curvature: 0,
  axis: field<SimpleDeformAxis>(SimpleDeformAxis.z),
  /** Whether the curve is an S or a parabola. */
  fillet: true,
  /** "unlimited" tapers nothing, and stored scenes look that way. */
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.limited),
}) {}

/** What the distance from the axis is multiplied by at the relative height t. */
export function getTaperMultiplicator(
  t: number,
  curvature: number,
  strength: number,
  fillet: boolean,
): number {
  return 1 - strength + strength * getProfile(t, curvature, fillet);
}

/** Narrows or widens its children along an axis of the cage. */
export class Taper extends SimpleDeform<TaperSettings> {
  override type: string = sceneObjects.TAPER;
  protected override readonly helperBoxLimits = SimpleDeformLimits.limited;

  constructor(
    settings = new TaperSettings(),
    name: string = sceneObjectsUiNames.TAPER,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    if (limits === SimpleDeformLimits.unlimited) return;
    const { strength, curvature, axis, fillet } = this.settings;
    const frame = getStartFaceFrame(this.helperObject, axis);
    const { dims } = frame;
    deformPositionsAndNormals(geometry, frame, (point, normal) => {
      const t = getDeformedHeight(point, dims, limits) / dims.z;
      const factor = getTaperMultiplicator(t, curvature, strength, fillet);
      point.set(point.x * factor, point.y * factor, point.z);
      if (factor !== 0) normal.set(normal.x / factor, normal.y / factor, normal.z).normalize();
    });
  }
}
