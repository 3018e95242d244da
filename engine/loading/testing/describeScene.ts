/*
 * Flattens a scene into a record from paths to simple values, so that two scenes can be compared
 * key by key. The items of the scene are gathered first, because the recursive describe step needs
 * to know which values are items of their own. Each item is then described once at the root, and
 * wherever else it turns up only its id is written. Whatever describes as undefined leaves no key.
 */
import { Signal } from "../../core/signal";
import { Expression } from "../../expressions/expression";
import { Geometry } from "../../geometry/geometry";
import { KeyframeChannel } from "../../interactions/animation/keyframeChannel";
import { ITEM_KIND_NAMES, ITEM_KINDS } from "../../library/itemKinds";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { HDRImage } from "../../materials/environment/hdrImage";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { Plugin } from "../../scene/plugin/plugin";
import { ExpressionColor } from "../../textures/settings/expressionColor";
import type { StoredItem } from "../storedItem";

/** Caches, counters and editing state, which projects don't store. */
const TRANSIENT =
  /^(own|sig|cached|p[A-Z])|revision|[nN]eeds?Update|^expanded$|^(signal|derivationKeys|surface|fieldValues|noCleanup|thumbnail)$/;

/**
 * Joins the value's own fields with the getters of its classes, walking up the prototypes and
 * stopping before Object.prototype. Methods have no getter in their descriptor and are left out.
 */
function getPropertyNames(value: object): string[] {
  const names = new Set(Object.keys(value));
  for (
    let type = Object.getPrototypeOf(value);
    type && type !== Object.prototype;
    type = Object.getPrototypeOf(type)
  ) {
    for (const [name, { get }] of Object.entries(Object.getOwnPropertyDescriptors(type)))
      if (get) names.add(name);
  }
  return [...names].filter((name) => !TRANSIENT.test(name));
}

/**
 * A scene as plain values by their paths, read from the objects' own properties and not through their serializers.
 * References to other items appear as their ids.
 */
export function describeScene(library: SceneLibrary): Record<string, unknown> {
  // A set, because an item can be reached in more than one way and must be described only once.
  const items = new Set<StoredItem>([
    ...library.getAllRecursive(),
    ...library.uiLibrary.getAllRecursive(),
    ...ITEM_KIND_NAMES.flatMap((kind): StoredItem[] => ITEM_KINDS[kind].getUsed(library)),
  ]);

  const describe = (value: unknown, path: readonly unknown[]): unknown => {
    // Rounds to thousandths, so 0.12345 becomes 0.123. Adding 0 turns a negative zero into a plain
    // one: -0.0004 rounds to -0 and ends as 0.
    if (typeof value === "number") return Math.round(value * 1e3) / 1e3 + 0;
    if (typeof value === "function" || value instanceof Signal || value instanceof Promise) return undefined;
    // Null becomes undefined too, so an empty field and a missing one look the same.
    if (typeof value !== "object" || value === null) return value ?? undefined;
    // At the root the path is empty, so an item is described in full there and not as a reference
    // to itself.
    if (path.length > 0 && items.has(value as StoredItem)) return `-> ${(value as StoredItem).databaseId}`;
    // Only the values on the way down are checked, which stops cycles. An object shared by two
    // siblings is described under both.
    if (path.includes(value)) return undefined;
    const inner = (member: unknown) => describe(member, [...path, value]);
    if (value instanceof Expression) return [value.input, inner(value.value)];
    if (value instanceof ExpressionColor) return [value.expression.input, inner(value.value)];
    if (value instanceof KeyframeChannel)
      return inner(value.getKeyframes().map((key) => [key.time, key.value, key.interpolationType]));
    if (value instanceof HDRImage) return inner(value.getBlob());
    if ("nodeType" in value) return undefined; // leads to the whole page
    if (value instanceof Blob) return `${value.size} bytes`;
    if (value instanceof Geometry) return inner(value.getStats());
    if (value instanceof Plugin) return inner(describeObject(value));
    // Has to come after the classes above that need their own treatment. A map turns into a list
    // of key and value pairs.
    if (Symbol.iterator in value) return Array.from(value as Iterable<unknown>, inner);
    // Ids are kept only on the root value. Nested values lose theirs, so settings objects that
    // differ just in their ids compare equal.
    const names = getPropertyNames(value).filter(
      (name) => path.length === 0 || !/^(id|uuid|(database|instance)Id)$/.test(name),
    );
    return Object.fromEntries(names.map((name) => [name, inner((value as Record<string, unknown>)[name])]));
  };

  const { rendererSettings, zintaraSettings, previewControlsSettings, gamepadBindings } = library;
  const settings = {
    rendererSettings,
    zintaraSettings,
    previewControlsSettings,
    gamepadBindings,
    groundPlane: [
      library.isGroundPlaneEnabled(),
      library.getGroundPlaneSettings(),
      library.getGroundPlaneOpacityTexture(),
    ],
    reflections: [library.getSsrOnlySelection(), library.getSsrSelection()],
    topLevel: [library.getAll(), library.uiLibrary.getAll()],
  };
  const leaves: Record<string, unknown> = {};
  // Joins keys with dots, so the second entry of a list named children ends in ".children.1". An
  // empty list or object adds no key at all.
  const flatten = (path: string, value: unknown) => {
    if (typeof value === "object" && value !== null)
      for (const [key, member] of Object.entries(value)) flatten(`${path}.${key}`, member);
    else if (value !== undefined) leaves[path] = value;
  };
  flatten("settings", describe(settings, []));
  for (const item of items) flatten(`${item.constructor.name} ${item.databaseId}`, describe(item, []));
  return leaves;
}

/**
 * Lists what counts for a scene object; its other properties aren't compared. The null of an
 * object without material or mesh is dropped later by describe.
 */
function describeObject(object: Plugin) {
  return {
    identity: [object.type, object.name, object.instanceId, object.visible, object.locked, object.turnedOn],
    children: object.children,
    matrix: object.getMatrix().elements,
    expressions: object.getExpressions(),
    settings: object.settings,
    states: object.getCurrentStatePairs(false),
    materials: object.canHaveMaterial() ? [object.getActiveMaterial(), object.getMaterialList()] : null,
    mesh: object instanceof BufferObject ? [object.getGeometry(), object.skinJoints] : null,
  };
}
