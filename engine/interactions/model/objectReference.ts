/*
 * Describes a target as a kind plus its data, so that triggers, conditions and actions share one
 * shape for scene items, named targets and choices not yet made. The factory builds such pairs,
 * and the constants at the end are ready-made ones. Each constant is a single shared object with
 * read-only fields, so pointing elsewhere means making another reference, not editing one.
 */
import type { LibraryObject } from "../../core/model/libraryObject";
import type { InteractionObjectType } from "./interactionTypes";

/** A scene item, a named target such as "View" or "ENTER", or null while nothing is chosen. */
export type ReferenceData = LibraryObject | string | null;

/** What a trigger, condition or action points at. Triggers that take no object hold `{}`. */
export interface ObjectReference {
  readonly type?: InteractionObjectType;
  /**
   * A missing key and null differ: a trigger holding `{}` is valid as it stands, while a "PLUGIN"
   * trigger with null data is not.
   */
  readonly data?: ReferenceData;
}

/** Restricts the runtime to some of the scene's items. */
export type ObjectTest = (data: ReferenceData | undefined) => boolean;

export function createInteractionPropertyObject(
  type: InteractionObjectType,
  data: ReferenceData = null,
): ObjectReference {
  // Leaving out `data` stores null, so the key is present even while nothing is chosen.
  return { type, data };
}

export function isSameReference(a: ObjectReference, b: ObjectReference): boolean {
  // Items are compared by identity, so two materials with equal settings differ, while two "ENTER"
  // strings match. Null and missing data also differ.
  return a.type === b.type && a.data === b.data;
}

export const defaultInteractionObjectPlugin = createInteractionPropertyObject("PLUGIN");
export const defaultInteractionObjectCamera = createInteractionPropertyObject("CAMERA");
export const defaultInteractionObjectAnimation = createInteractionPropertyObject("ANIMATION");
export const defaultInteractionObjectTextureAnimation = createInteractionPropertyObject("TEXTURE_ANIMATION");
export const defaultInteractionObjectSound = createInteractionPropertyObject("SOUND");
export const defaultInteractionObjectMaterial = createInteractionPropertyObject("MATERIAL");
export const defaultInteractionObjectTransformationState =
  createInteractionPropertyObject("TRANSFORMATION_STATE");
export const defaultInteractionObjectLookAt = createInteractionPropertyObject("LOOK_AT", "View");
export const defaultInteractionObjectSelf = createInteractionPropertyObject("SELF");
export const defaultInteractionObjectCanvas = createInteractionPropertyObject("CANVAS");
export const defaultInteractionObjectVoid = createInteractionPropertyObject("VOID");
export const defaultInteractionObjectInteraction = createInteractionPropertyObject("INTERACTION");
export const defaultInteractionObjectEvent = createInteractionPropertyObject("EVENT");
export const defaultInteractionObjectVariable = createInteractionPropertyObject("VARIABLE");
export const defaultInteractionObjectExpression = createInteractionPropertyObject("EXPRESSION");
export const defaultInteractionObjectXRSessionChange = createInteractionPropertyObject(
  "XR_SESSION_DATA",
  "ENTER",
);
