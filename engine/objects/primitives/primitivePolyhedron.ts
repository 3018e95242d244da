/*
 * Provides the polyhedron primitive, whose radius may be a formula and whose detail is a plain
 * number. The mesh is built around the origin and raised by its radius.
 */
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { createPolyhedron } from "../../geometry/builders/polyhedron";
import { toSize } from "../../geometry/builders/shapeParameters";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { lift, PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { definePrimitiveSettings, size } from "./primitiveSettings";

export class PolyhedronSettings extends definePrimitiveSettings({
  formulas: { polyhedronRadius: size(50) },
  values: { polyhedronDetail: 1 },
}) {}

/** A subdivided icosahedron whose enclosing sphere stands on the origin. */
export class PrimitivePolyhedron extends PrimitivePluginBaseClass<PolyhedronSettings> {
  override type: string = sceneObjects.PRIMITIVE_POLYHEDRON;

  constructor(
    settings = new PolyhedronSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_POLYHEDRON,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    // Converted once, so that the mesh and its lift use the same radius. A radius of 50 puts the
    // centre at z = 50 and the enclosing sphere between 0 and 100. The flat faces lie inside that
    // sphere, so the mesh may end a little above 0.
    const radius = toSize(settings.polyhedronRadius);
    return lift(createPolyhedron({ radius, detail: settings.polyhedronDetail, createUVs: true }), radius);
  }
}
