/*
 * Describes a light with a round source that shines towards a target within a cone. The settings
 * add two cone angles, in degrees, to the radius. The outer angle and the distance to the target
 * give the circle that the cone cuts at the target, which is drawn along with the source.
 */
import { Matrix4 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { withFields } from "../../core/settings/fields";
import type { ExportLightValues } from "./exportLightData";
import { type LightShape, LightType } from "./light";
import { DISC_TO_TARGET } from "./lightShapes";
import { LightWithTarget } from "./lightWithTarget";
import { RoundLightSettings } from "./roundLightSettings";

export class SpotLightSettings extends withFields(RoundLightSettings, {
  /** From the axis to where there is no light. */
  coneWidthDegreesOuter: 45,
  /** From the axis to where the light begins to fade. */
  coneWidthDegreesInner: 38.25,
}) {
  constructor(id?: string | null) {
    super(3, id);
  }
}

/** A disc that shines into a cone. */
export class SpotLight extends LightWithTarget<SpotLightSettings> {
  override type: string = sceneObjects.SPOT_LIGHT;

  constructor(
    settings = new SpotLightSettings(),
    name: string = sceneObjectsUiNames.SPOT_LIGHT,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(LightType.SPOT, name, settings, id, instanceId);
  }

  getSurfaceArea(): number {
    return Math.PI * this.settings.radius ** 2;
  }

  /** Of the cone, where the target is. */
  getCircleRadiusBottom(): number {
    // The angle runs from the axis to the edge, so it is half the opening of the cone. At 45
    // degrees the tangent is 1 and the radius equals the distance; towards 90 degrees it grows
    // without bound.
    return Math.tan(toRad(this.settings.coneWidthDegreesOuter)) * this.targetPoint.getDistance();
  }

  protected getExportValues(): ExportLightValues {
    const { maxDistance: range, coneWidthDegreesInner, coneWidthDegreesOuter } = this.settings;
    // Both angles are exported in degrees, as stored; only the tangent above needs radians.
    return {
      type: "spot",
      range,
      spot: { innerConeAngle: coneWidthDegreesInner, outerConeAngle: coneWidthDegreesOuter },
    };
  }

  protected getShapes(): LightShape[] {
    const { radius } = this.settings;
    const bottomRadius = this.getCircleRadiusBottom();
    const { x, y, z } = this.targetPoint.position;
    // The first disc is the source at the light's origin, the second the lit circle, moved to the
    // target.
    return [
      [DISC_TO_TARGET, new Matrix4().makeScale(radius, radius, 1)],
      [DISC_TO_TARGET, new Matrix4().makeScale(bottomRadius, bottomRadius, 1).setPosition(x, y, z)],
      this.getTargetLine(),
    ];
  }
}
