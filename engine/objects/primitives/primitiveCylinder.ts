/*
 * Provides the cylinder primitive, with formulas for height, radius and roundness radius and plain
 * fields for the rest. The object hands them to the cylinder builder when the base class needs a
 * mesh.
 */
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { createCylinder } from "../../geometry/builders/cylinder";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, getRoundnessOptions, ROUNDNESS_RADIUS, size } from "./primitiveSettings";

/**
 * `emitOnCopy` holds `roundnessRadiusSegments` back until the other fields are copied, then
 * assigns it through its setter. Copying 8 over 4 thus emits a DEFAULT change first and the final
 * ALL after it, and listeners to the first already see the other new values.
 */
export class CylinderSettings extends definePrimitiveSettings({
  formulas: { cylinderHeight: size(100), cylinderRadius: size(50), roundnessRadius: ROUNDNESS_RADIUS },
  values: {
    cylinderRadiusSegments: 64,
    cylinderHeightSegments: 1,
    cylinderCapSegments: 1,
    cylinderCloseEnds: true,
    roundnessEnabled: true,
    roundnessRadiusSegments: 4,
  },
  emitOnCopy: ["roundnessRadiusSegments"],
}) {}

/** A cylinder that stands on its origin. */
export class PrimitiveCylinder extends PrimitivePluginBaseClass<CylinderSettings> {
  override type: string = sceneObjects.PRIMITIVE_CYLINDER;

  constructor(
    settings = new CylinderSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_CYLINDER,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    // One radius serves both ends, which keeps the sides parallel. With roundness disabled, the
    // spread adds no keys at all.
    return createCylinder({
      radiusTop: settings.cylinderRadius,
      radiusBottom: settings.cylinderRadius,
      height: settings.cylinderHeight,
      radiusSegments: settings.cylinderRadiusSegments,
      heightSegments: settings.cylinderHeightSegments,
      capSegments: settings.cylinderCapSegments,
      closeEnds: settings.cylinderCloseEnds,
      ...getRoundnessOptions(settings),
      createUVs: true,
    });
  }
}
