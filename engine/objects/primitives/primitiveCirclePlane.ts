/*
 * Provides a flat disc primitive, whose plain numeric settings go straight to the circle builder
 * whenever the base class needs a new mesh.
 */
import { sceneObjects } from "../../core/model/sceneObjects";
import { createCircle } from "../../geometry/builders/plane";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, PrimitiveSettingsChangeType } from "./primitiveSettings";

/**
 * A new radius is reported as SIZE, a new segment count as DEFAULT. None of the three can hold a
 * formula.
 */
export class CirclePlaneSettings extends definePrimitiveSettings({
  values: { radius: 50, radiusSegments: 10, capSegments: 1 },
  changeTypes: { radius: PrimitiveSettingsChangeType.SIZE },
}) {}

/** A disc around its origin that faces up. */
export class PrimitiveCirclePlane extends PrimitivePluginBaseClass<CirclePlaneSettings> {
  override type: string = sceneObjects.CIRCLE_PLANE;

  constructor(
    settings = new CirclePlaneSettings(),
    name = "CirclePlane",
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    // The disc stays centred on the origin and has no height, so it needs no lift, unlike the box
    // or the capsule.
    return createCircle({
      radius: settings.radius,
      radiusSegments: settings.radiusSegments,
      capSegments: settings.capSegments,
    });
  }
}
