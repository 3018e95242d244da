/*
 * Makes a pipe from an inner radius, an outer radius and a height, and passes the mesh to the base
 * class through buildGeometry. Its edges are rounded by default.
 */
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { createTube } from "../../geometry/builders/cylinder";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, getRoundnessOptions, ROUNDNESS_RADIUS, size } from "./primitiveSettings";

/**
 * getExpressions lists the formulas in this order, so a new tube gives the inputs 25, 50, 100 and
 * 4.
 */
export class TubeSettings extends definePrimitiveSettings({
  formulas: {
    tubeRadiusIn: size(25),
    tubeRadiusOut: size(50),
    tubeHeight: size(100),
    roundnessRadius: ROUNDNESS_RADIUS,
  },
  values: {
    tubeRadiusSegments: 64,
    tubeHeightSegments: 1,
    tubeSideSegments: 1,
    roundnessEnabled: true,
    roundnessRadiusSegments: 4,
  },
}) {}

/** A hollow cylinder that stands on its origin. */
export class PrimitiveTube extends PrimitivePluginBaseClass<TubeSettings> {
  override type: string = sceneObjects.PRIMITIVE_TUBE;

  constructor(
    settings = new TubeSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_TUBE,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    // The mesh isn't raised afterwards: it comes from createTube with its lower end at z = 0, and
    // with the defaults it reaches up to 100.
    return createTube({
      innerRadius: settings.tubeRadiusIn,
      outerRadius: settings.tubeRadiusOut,
      height: settings.tubeHeight,
      radiusSegments: settings.tubeRadiusSegments,
      heightSegments: settings.tubeHeightSegments,
      sideSegments: settings.tubeSideSegments,
      ...getRoundnessOptions(settings),
      createUVs: true,
    });
  }
}
