/*
 * Creates primitives and reads or changes their settings. The create operations all come from
 * `creator`, which builds an instance of one class, applies the options, adds the object to the
 * library and returns its JSON. Settings arrive as JSON and are merged with the object before
 * `setSettings` gets them, both on creation and in `setPrimitives`.
 */
import type { Vector3Like } from "../../core/math";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { PrimitiveCone } from "../../objects/primitives/primitiveCone";
import { PrimitiveCylinder } from "../../objects/primitives/primitiveCylinder";
import type { PrimitivePluginBaseClass } from "../../objects/primitives/primitivePluginBaseClass";
import { PrimitivePolyhedron } from "../../objects/primitives/primitivePolyhedron";
import { PrimitiveSphere } from "../../objects/primitives/primitiveSphere";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { PrimitiveTorus } from "../../objects/primitives/primitiveTorus";
import { PrimitiveTube } from "../../objects/primitives/primitiveTube";
import type { ApiContext, ObjectRequest } from "../apiContext";
import { type ApiObjectJson, objectToJson } from "../json/objectToJson";
import {
  isPrimitive,
  mergePrimitiveSettings,
  type PrimitiveJson,
  primitiveToJson,
} from "../json/primitiveJson";
import { type RotationJson, toVector } from "../json/values";
import { findObject, requireObject } from "../lookups";
import { rotate } from "./transformOperations";

/**
 * Each option left out keeps what the primitive's constructor has set.
 */
export interface CreationOptions {
  readonly name?: string;
  readonly position?: Vector3Like;
  readonly rotation?: RotationJson;
  readonly scale?: Vector3Like;
  readonly primitiveSettings?: PrimitiveJson;
}

/** The operation's result shows the default settings, whatever the options give. */
function creator(Primitive: new () => PrimitivePluginBaseClass) {
  // The class is fixed when `creator` is called and an instance is made on each request, so the
  // objects of two calls are separate. The class must work without constructor arguments.
  return ({ app }: ApiContext, options?: CreationOptions): ApiObjectJson => {
    const { name, position, rotation, scale, primitiveSettings } = options ?? {};
    const object = new Primitive();
    // Merged early but applied last. If the merge throws, the object hasn't been added yet and the
    // scene is unchanged.
    const settings = primitiveSettings && mergePrimitiveSettings(object, primitiveSettings);
    if (name) object.setName(name);
    // A position of zeros is still an object and so is applied; only a missing one is skipped.
    if (position) object.setPosition(toVector(position));
    if (rotation) rotate(object, rotation);
    if (scale) object.setScale(toVector(scale));
    app.library.add(object);
    app.renderer.requestRender();
    // The order matters: the JSON is taken before the settings are applied, and taking it
    // afterwards would change what callers receive.
    const json = objectToJson(app.library, object);
    if (settings) object.setSettings(settings);
    return json;
  };
}

export const primitiveOperations = {
  createBox: creator(PrimitiveBox),
  createSphere: creator(PrimitiveSphere),
  createCone: creator(PrimitiveCone),
  createCylinder: creator(PrimitiveCylinder),
  createTorus: creator(PrimitiveTorus),
  createTube: creator(PrimitiveTube),
  createPolyhedron: creator(PrimitivePolyhedron),
  createPlane: creator(PrimitiveSquarePlane),

  getPrimitives({ app }: ApiContext, { objectNameOrId }: ObjectRequest): PrimitiveJson | null {
    const object = findObject(app.library, objectNameOrId);
    // A missing object gives null, while one that exists but isn't a primitive is an error, so
    // callers can tell the two apart.
    if (!object) return null;
    if (!isPrimitive(object))
      throw new Error("Is not possible to get a primitive from a non primitive object.");
    return primitiveToJson(object);
  },

  setPrimitives({ app }: ApiContext, request: ObjectRequest<{ primitiveSettings: PrimitiveJson }>): void {
    const object = requireObject(app.library, request.objectNameOrId);
    // The check also narrows the type, without which the settings calls below wouldn't compile.
    if (!isPrimitive(object))
      throw new Error("Is not possible to set a primitive from a non primitive object.");
    // The merge takes the object as well as the request, so `setSettings` receives merged settings
    // and not the caller's JSON.
    object.setSettings(mergePrimitiveSettings(object, request.primitiveSettings));
    app.renderer.requestRender();
  },
};
