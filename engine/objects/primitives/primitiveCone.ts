/*
 * Provides the cone primitive, whose height, bottom radius and roundness radius can be formulas.
 * The builder method reads their current numbers, along with the plain fields, each time the base
 * class asks for a mesh.
 */
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { createCone } from "../../geometry/builders/cone";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, getRoundnessOptions, ROUNDNESS_RADIUS, size } from "./primitiveSettings";

/**
 * Each formula yields a number and an expression, such as `coneHeight` and `coneHeightExpression`.
 * Assigning the number replaces a formula, even with an equal value. The roundness radius is made
 * positive, so an input of -4 counts as 4.
 */
export class ConeSettings extends definePrimitiveSettings({
  formulas: { coneHeight: size(100), coneRadiusBottom: size(50), roundnessRadius: ROUNDNESS_RADIUS },
  values: {
    coneRadiusSegments: 64,
    coneHeightSegments: 1,
    coneCloseEnds: true,
    roundnessEnabled: true,
    roundnessRadiusSegments: 4,
  },
}) {}

/** A cone that stands on its origin. */
export class PrimitiveCone extends PrimitivePluginBaseClass<ConeSettings> {
  override type: string = sceneObjects.PRIMITIVE_CONE;

  constructor(
    settings = new ConeSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_CONE,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    // There is no lift here, so createCone itself has to put the base at z = 0.
    return createCone({
      radiusBottom: settings.coneRadiusBottom,
      height: settings.coneHeight,
      radiusSegments: settings.coneRadiusSegments,
      heightSegments: settings.coneHeightSegments,
      closeEnds: settings.coneCloseEnds,
      ...getRoundnessOptions(settings),
      createUVs: true,
    });
  }
}
