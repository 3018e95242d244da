import { Matrix4, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copied } from "../../core/settings/fields";
import { createBackdropPlanes } from "../../geometry/builders/backdrop";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";
import { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, PrimitiveSettingsChangeType } from "./primitiveSettings";

export class InfinitePlaneSettings extends definePrimitiveSettings({
  values: {
    /** The depth of the floor, the width of the whole, and the height of the wall. */
    backdropDimensions: copied(new Vector3(2000, 3000, 1000)),
    /** The percentage of the floor that the curve replaces. */
    offset: 20,
    /** Between floor and wall, in degrees. */
    angle: 120,
    segments: 5,
  },
  changeTypes: { backdropDimensions: PrimitiveSettingsChangeType.SIZE },
}) {}

/** A photographer's backdrop: a floor that curves into a wall on its +y side. */
export class PrimitiveInfinitePlane extends PrimitivePluginBaseClass<InfinitePlaneSettings> {
  override type: string = sceneObjects.INFINITE_PLANE;

  constructor(
    settings = new InfinitePlaneSettings(),
    name: string = sceneObjectsUiNames.INFINITE_PLANE,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
    const material = new MaterialPBR();
    material.roughnessValueExp.setCachedValue(1);
    this.setActiveMaterial(null, material);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    const { x, y, z } = settings.backdropDimensions;
    const backdrop = createBackdropPlanes({
      width: x,
      length: y,
      height: z,
      offset: (settings.offset / 100) * x,
      angle: toRad(settings.angle),
      segments: settings.segments,
    });
    backdrop.applyMatrix(new Matrix4().makeRotationZ(Math.PI / 2));
    return backdrop;
  }
}
