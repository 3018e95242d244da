/*
 * Describes a spherical light: the area it shines from, what it exports and the outline drawn for
 * it. All three follow the settings, the area and the outline through the radius, the export
 * through the maximum distance.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import type { RenderSceneOptions } from "../sceneServices";
import type { ExportLightValues } from "./exportLightData";
import { Light, type LightShape, LightType } from "./light";
import { DISC } from "./lightShapes";
import { RoundLightSettings } from "./roundLightSettings";

export class PointLightSettings extends RoundLightSettings {
  constructor(id?: string | null) {
    super(20, id);
  }
}

/** A sphere that shines in every direction. */
export class PointLight extends Light<PointLightSettings> {
  override type: string = sceneObjects.POINT_LIGHT;

  constructor(
    settings = new PointLightSettings(),
    name: string = sceneObjectsUiNames.POINT_LIGHT,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(LightType.SPHERE, name, settings, id, instanceId);
  }

  getSurfaceArea(): number {
    // The radius is squared, so doubling it gives four times the area: 20 yields about 5027, 40
    // about 20106.
    return 4 * Math.PI * this.settings.radius ** 2;
  }

  protected getExportValues(): ExportLightValues {
    return { type: "point", range: this.settings.maxDistance };
  }

  /** A disc that faces the camera looks like the sphere. */
  protected getShapes(world: Matrix4, options: RenderSceneOptions | null): LightShape[] {
    const camera = options?.activeCamera;
    if (camera?.getType() !== sceneObjects.CAMERA) return [];
    const rotation = new Quaternion();
    // The inverse of the light's matrix times the camera's gives the camera as seen from the
    // light. Only the rotation is kept, so the disc turns with the view but stays centred on the
    // light.
    world.clone().invert().multiply(camera.getMatrix()).decompose(new Vector3(), rotation, new Vector3());
    const scale = new Vector3().setScalar(this.settings.radius);
    return [[DISC, new Matrix4().compose(new Vector3(), rotation, scale)]];
  }
}
