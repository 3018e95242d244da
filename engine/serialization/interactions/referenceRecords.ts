import type { LibraryObject } from "../../core/model/libraryObject";
import { QeltEvent } from "../../core/model/qeltEvent";
import { Variable } from "../../expressions/variable";
import { Animation } from "../../interactions/animation/animation";
import type { LookAtTarget } from "../../interactions/model/additionalData";
import { Interaction } from "../../interactions/model/interaction";
import type { InteractionObjectType } from "../../interactions/model/interactionTypes";
import {
  createInteractionPropertyObject,
  type ObjectReference,
  type ReferenceData,
} from "../../interactions/model/objectReference";
import { hasMaterialOwner } from "../../interactions/objectLists";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { MaterialPBR } from "../../materials/materialPbr";
import { Camera } from "../../scene/cameras/camera";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import { Sound } from "../../textures/sound";
import { UserInterface } from "../../ui/model/userInterface";
import { type Dependencies, getDependency, getOrAddDependencyIndex, type NodeRecord } from "../nodeRecord";

export interface StoredReference {
  readonly type: string;
  readonly nodeDependencyIdx?: number;
  /** Into `referenceDependencies`, for interactions, which may refer to each other. */
  readonly nodeReferencyIdx?: number;
  readonly customTriggerData?: { readonly xrSessionChange: string };
}

/** The lists of the node that is being written. */
export type NodeLists = Pick<NodeRecord, "nodeDependencies" | "referenceDependencies">;

type ItemClass = abstract new (...args: never[]) => LibraryObject;

/** Each kind of reference that is stored: its stored name and, where it has an item, the item's class. */
const KINDS: readonly (readonly [type: InteractionObjectType, stored: string, Class?: ItemClass])[] = [
  ["PLUGIN", "model", Plugin],
  ["PLUGIN_SELECTION", "selection", PluginSelection],
  ["CAMERA", "camera", Camera],
  ["UI", "user_interface", UserInterface],
  ["ANIMATION", "animation", Animation],
  ["MATERIAL", "material", MaterialPBR],
  ["TEXTURE_ANIMATION", "texture", AnimatedTexture],
  ["TRANSFORMATION_STATE", "transformation_state", TransformationState],
  ["SOUND", "sound", Sound],
  ["EVENT", "event_api", QeltEvent],
  ["VARIABLE", "variable", Variable],
  ["INTERACTION", "interaction", Interaction],
  ["EXPRESSION", "EXPRESSION"], // the formula is in the condition's additional data
  ["SELF", "self"],
  ["ALL", "all"],
  ["ANY", "any"],
  ["CANVAS", "canvas"],
  ["BACKGROUND", "background"],
  ["VOID", "void"],
  ["POINTER", "pointer"],
  ["XR_SESSION_DATA", "xr_session_change"],
];

/** Null for no reference, and for the empty one of triggers that take no object. */
export function serializeInteractionObject(
  reference: ObjectReference | undefined,
  lists: NodeLists,
): StoredReference | null {
  const row = KINDS.find(([type]) => type === reference?.type);
  if (row === undefined) return null;
  const [kind, type, Class] = row;
  if (kind === "XR_SESSION_DATA")
    return { type, customTriggerData: { xrSessionChange: reference?.data as string } };
  const item = Class && (reference?.data as LibraryObject | null);
  return kind === "INTERACTION"
    ? { type, nodeReferencyIdx: getOrAddDependencyIndex(item, lists.referenceDependencies) }
    : { type, nodeDependencyIdx: getOrAddDependencyIndex(item, lists.nodeDependencies) };
}

/** Looks in `nodeObjects` when they are given, else in `referenceObjects`. */
export function resolveObjectReference(
  stored: StoredReference | null | undefined,
  nodeObjects?: Dependencies | null,
  referenceObjects?: Dependencies,
): unknown {
  return nodeObjects
    ? nodeObjects[stored?.nodeDependencyIdx ?? -1]
    : referenceObjects?.[stored?.nodeReferencyIdx ?? -1];
}

/** A missing item, or one of the wrong class, leaves a reference of the stored kind without an item. */
export function deserializeInteractionObject(
  stored: StoredReference | null | undefined,
  nodeObjects?: Dependencies | null,
  referenceObjects?: Dependencies,
): ObjectReference | undefined {
  const row = KINDS.find(([, type]) => type === stored?.type);
  if (row === undefined) return undefined;
  const [kind, , Class] = row;
  if (kind === "XR_SESSION_DATA")
    return createInteractionPropertyObject(kind, stored?.customTriggerData?.xrSessionChange);
  const item = resolveObjectReference(stored, nodeObjects, referenceObjects);
  return createInteractionPropertyObject(kind, Class && item instanceof Class ? item : null);
}

/** Decides what a part keeps of a loaded reference. With nothing kept, the part takes its default. */
export type ReferenceFilter = (reference: ObjectReference | undefined) => ObjectReference | undefined;

export function keep(...kinds: readonly InteractionObjectType[]): ReferenceFilter {
  return (reference) => (reference?.type && kinds.includes(reference.type) ? reference : undefined);
}

/** As `keep`, but a scene object that fails the test is dropped from its reference. */
function keepIf(test: (object: unknown) => boolean, ...kinds: InteractionObjectType[]): ReferenceFilter {
  const filter = keep(...kinds);
  return (reference) =>
    reference?.type === "PLUGIN" && !test(reference.data)
      ? createInteractionPropertyObject("PLUGIN")
      : filter(reference);
}

export const keepVisible = keep("PLUGIN", "PLUGIN_SELECTION", "UI", "SELF");
export const keepSwitcher = keepIf((object) => object instanceof ObjectSwitcher, "PLUGIN", "SELF");
export const keepMaterialOwner = keepIf(hasMaterialOwner, "PLUGIN", "PLUGIN_SELECTION", "SELF");

// A look-at target is stored as its name or, for a scene object, as an index into `referenceDependencies`.

export type StoredLookAtTarget = string | number | null | undefined;

export function serializeLookAtTarget(
  target: ReferenceData | undefined,
  { referenceDependencies }: NodeLists,
): StoredLookAtTarget {
  return typeof target === "object" && target !== null
    ? referenceDependencies.push(target.databaseId) - 1
    : target;
}

/** An index is "None" until the second pass, and stays so when its object is missing. */
export function deserializeLookAtTarget(
  stored: StoredLookAtTarget,
  referenceObjects: Dependencies = [],
): LookAtTarget {
  if (typeof stored === "number") return getDependency<Plugin>(referenceObjects, stored, Plugin) ?? "None";
  return stored && typeof stored !== "string" ? "None" : (stored as LookAtTarget);
}
