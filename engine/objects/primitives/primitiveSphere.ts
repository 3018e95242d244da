/*
 * Turns a radius and two segment counts into a sphere mesh with UVs. The base class takes the
 * settings through the constructor and the mesh from buildGeometry, which builds from the current
 * settings and then raises the result.
 */
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { toSize } from "../../geometry/builders/shapeParameters";
import { createSphere } from "../../geometry/builders/sphere";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { lift, PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, keepIfEqual, size } from "./primitiveSettings";

export class SphereSettings extends definePrimitiveSettings({
  formulas: { sphereRadius: keepIfEqual(size(50)) },
  values: { sphereWidthSegments: 64, sphereHeightSegments: 32 },
}) {
  set sphereRadiusInput(input: string) {
    this.sphereRadiusExpression.input = input;
  }
}

/** A sphere that stands on its origin. */
export class PrimitiveSphere extends PrimitivePluginBaseClass<SphereSettings> {
  override type: string = sceneObjects.PRIMITIVE_SPHERE;

  constructor(
    settings = new SphereSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_SPHERE,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    const sphere = createSphere({
      radius: settings.sphereRadius,
      widthSegments: settings.sphereWidthSegments,
      heightSegments: settings.sphereHeightSegments,
      createUVs: true,
    });
    // Raising the mesh by its radius puts the lowest point on z = 0. With the default radius of 50
    // the bounds run from 0 to 100 along z.
    return lift(sphere, toSize(settings.sphereRadius));
  }
}
