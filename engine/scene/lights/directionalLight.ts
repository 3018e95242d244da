import { Matrix4, type Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { withFields } from "../../core/settings/fields";
import { DirectionalShadow } from "../../materials/environment/shadow";
import type { RenderCollector } from "../sceneServices";
import type { ExportLightValues } from "./exportLightData";
import { type LightShape, LightType } from "./light";
import { LightSettings } from "./lightSettings";
import { DISC } from "./lightShapes";
import { LightWithTarget } from "./lightWithTarget";

/** A source without any size would be infinitely bright. */
const MIN_ANGLE_DEGREES = 0.1;

export class DirectionalLightSettings extends withFields(LightSettings, {
  /** From the middle to the edge of the source, as it is seen from the scene. */
  angleDegrees: 3,
}) {
  declare readonly shadow: DirectionalShadow;

  constructor(id?: string | null) {
    super(id, new DirectionalShadow());
  }

  override get color(): Vector3 {
    return super.color;
  }

  /** Emits for an equal colour too. */
  override set color(color: Readonly<Vector3>) {
    this.writeColor(color);
  }
}

/** A light from far away, like the sun: its position only affects where its outline is drawn. */
export class DirectionalLight extends LightWithTarget<DirectionalLightSettings> {
  override type: string = sceneObjects.DIRECTIONAL_LIGHT;

  constructor(
    settings = new DirectionalLightSettings(),
    name: string = sceneObjectsUiNames.DIRECTIONAL_LIGHT,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(LightType.DIRECTIONAL, name, settings, id, instanceId);
  }

  /** From the middle to the edge of the source, in radians. */
  getAngle(): number {
    return toRad(Math.max(this.settings.angleDegrees, MIN_ANGLE_DEGREES));
  }

  getSurfaceArea(): number {
    return 1;
  }

  /** The light is spread over all that the source covers of the sky. */
  override getLuminance(): number {
    return this.settings.intensity / (2 * Math.PI * (1 - Math.cos(this.getAngle())));
  }

  /** What the source covers, measured at the distance of the target. */
  getCircleRadius(): number {
    return Math.tan(this.getAngle()) * this.targetPoint.getDistance();
  }

  protected getExportValues(): ExportLightValues {
    return { type: "directional" };
  }

  /** The light itself is drawn only in edit mode. */
  protected override collectRenderTasksInternal(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    renderMode: boolean,
  ): void {
    if (!renderMode) super.collectRenderTasksInternal(scene, parentTransformation, false, false);
  }

  protected getShapes(): LightShape[] {
    const radius = this.getCircleRadius();
    return [[DISC, new Matrix4().makeScale(radius, radius, 1)], this.getTargetLine()];
  }
}
