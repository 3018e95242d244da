/*
 * Provides the capsule primitive, with settings that are plain numbers and an object that builds
 * an upright mesh from them. The mesh is built around the origin and then lifted until its lower
 * cap touches z = 0.
 */
import { sceneObjects } from "../../core/model/sceneObjects";
import { toSize } from "../../geometry/builders/shapeParameters";
import { createCapsule } from "../../geometry/builders/sphere";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { lift, PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, PrimitiveSettingsChangeType } from "./primitiveSettings";

/**
 * No formulas are defined, so these fields add nothing to `getExpressions`. Radius and height
 * report SIZE, the segment counts DEFAULT.
 */
export class CapsuleSettings extends definePrimitiveSettings({
  values: {
    capsuleRadius: 50,
    /** The whole length, with both caps. */
    capsuleHeight: 200,
    capsuleHeightSegments: 1,
    capsuleCapSegments: 5,
    capsuleRadiusSegments: 10,
  },
  changeTypes: {
    capsuleRadius: PrimitiveSettingsChangeType.SIZE,
    capsuleHeight: PrimitiveSettingsChangeType.SIZE,
  },
}) {}

/** A capsule that stands upright on its origin. */
export class PrimitiveCapsule extends PrimitivePluginBaseClass<CapsuleSettings> {
  override type: string = sceneObjects.PRIMITIVE_CAPSULE;

  constructor(
    settings = new CapsuleSettings(),
    name = "Capsule",
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    const [radius, height] = [settings.capsuleRadius, settings.capsuleHeight].map(toSize);
    const capsule = createCapsule({
      radius,
      height,
      heightSegments: settings.capsuleHeightSegments,
      capSegments: settings.capsuleCapSegments,
      radiusSegments: settings.capsuleRadiusSegments,
      createUVs: true,
    });
    // The caps alone take up twice the radius, so a smaller height can't decide the lift. Radius
    // 50 with height 200 lifts by 100, but with height 60 by 50.
    return lift(capsule, Math.max(height / 2, radius));
  }
}
