/*
 * Reads a primitive's settings in their stored form and merges changes into them, using the
 * serializer registered for the object's type. The changes are checked field by field against the
 * stored values, and the result is converted back to object settings, which are returned rather
 * than assigned to the object.
 */
import { isRecord } from "../../../shared/qelt3/ids";
import type { PrimitivePluginBaseClass as Primitive } from "../../objects/primitives/primitivePluginBaseClass";
import type { Plugin } from "../../scene/plugin/plugin";
import { NodeSerializerMap } from "../../serialization/nodeSerializerMap";
import { PrimitivePluginSerializer } from "../../serialization/primitives/primitivePluginSerializer";
import * as checks from "../requests/checks";

/** A primitive's settings as projects store them. Lengths are formulas, and so strings. */
export type PrimitiveJson = Readonly<Record<string, unknown>>;

const findSerializer = (object: Plugin) => NodeSerializerMap.getInstance().map.get(object.getType());
const getSerializer = (object: Primitive) => findSerializer(object) as PrimitivePluginSerializer<Primitive>;

export function isPrimitive(object: Plugin): object is Primitive {
  return findSerializer(object) instanceof PrimitivePluginSerializer;
}

export function primitiveToJson(object: Primitive): PrimitiveJson {
  // The clone shares no nested value with the object's own settings, so callers may alter the
  // result.
  return structuredClone(getSerializer(object).getPrimitiveNodeSettings(object.settings));
}

/** Returns new settings: the object's, with some fields replaced. Throws for a value of the wrong type. */
export function mergePrimitiveSettings(object: Primitive, changes: PrimitiveJson): Primitive["settings"] {
  const merged = merge(primitiveToJson(object), changes, "primitiveSettings");
  return getSerializer(object).getPrimitiveObjectSettings(merged);
}

/**
 * Walks the stored keys, so a key that only the changes have is dropped. With stored { a: "10", b:
 * true } and given { a: 20 }, a becomes 20 and b stays true.
 */
function merge(stored: unknown, given: unknown, path: string): unknown {
  if (given === undefined || given === null) return stored;
  if (isRecord(stored)) {
    checks.partial({})(given, path);
    const entries = Object.entries(stored);
    return Object.fromEntries(
      entries.map(([key, value]) => [key, merge(value, (given as PrimitiveJson)[key], `${path}.${key}`)]),
    );
  }
  // A string may replace a stored string; failing that, the field takes a number. A stored null
  // gives no type to check against, so the given value passes as it is.
  const isFormula = typeof stored === "string" && typeof given === "string";
  if (typeof stored === "boolean") checks.boolean(given, path);
  else if (stored !== null && !isFormula) checks.number(given, path);
  return given;
}
