/*
 * Makes a ring with a round cross-section from two radii and two segment counts. The settings go
 * to the base class, and buildGeometry reads them to build the mesh with UVs and then raise it.
 */
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { toSize } from "../../geometry/builders/shapeParameters";
import { createTorus } from "../../geometry/builders/sphere";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { lift, PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, size } from "./primitiveSettings";

export class TorusSettings extends definePrimitiveSettings({
  formulas: { torusRingRadius: size(50), torusTubeRadius: size(20) },
  values: { torusTubeSegments: 32, torusRingSegments: 64 },
}) {}

/** A ring that lies on the plane z = 0, around its origin. */
export class PrimitiveTorus extends PrimitivePluginBaseClass<TorusSettings> {
  override type: string = sceneObjects.PRIMITIVE_TORUS;

  constructor(
    settings = new TorusSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_TORUS,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    const torus = createTorus({
      ringRadius: settings.torusRingRadius,
      tubeRadius: settings.torusTubeRadius,
      tubeSegments: settings.torusTubeSegments,
      ringSegments: settings.torusRingSegments,
      createUVs: true,
    });
    // The tube's radius, not the ring's, decides how far the mesh has to be raised. With the
    // default radii 50 and 20 it reaches 70 out from its axis and from 0 to 40 along z.
    return lift(torus, toSize(settings.torusTubeRadius));
  }
}
