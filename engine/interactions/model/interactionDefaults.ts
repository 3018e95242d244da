/*
 * Supplies the starting reference, the allowed kinds of reference and the starting data for the
 * types of triggers, actions and conditions. Tables keyed by type hold these values, and most are
 * filled by family and then completed with single types. Parts look up their entry with
 * getObjectDefaults, filter a new reference through getAllowedReference and fetch their data from
 * the two functions at the end. Default references are shared between parts, so they must not be
 * changed in place, whereas expressions in action data are made anew on each call.
 */
import { Color, Vector3 } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { Expression } from "../../expressions/expression";
import { TypedExpression } from "../../expressions/typedExpression";
import type { ActionData, ConditionData } from "./additionalData";
import * as types from "./interactionTypes";
import {
  forFamily,
  type InteractionActionType,
  type InteractionConditionType,
  type InteractionObjectType,
  type InteractionTriggerType,
} from "./interactionTypes";
import type { ObjectReference } from "./objectReference";
import * as refs from "./objectReference";

export const DEFAULT_TRIGGER_TYPE: InteractionTriggerType = "ON_LOAD";
/**
 * Also the type that an action gets when its type is set to null, so it needs an entry in
 * actionObjectDefaults.
 */
export const DEFAULT_ACTION_TYPE: InteractionActionType = "VISIBILITY_TOGGLE";
export const DEFAULT_CONDITION_TYPE: InteractionConditionType = "VISIBILITY_SHOWN";

/** The reference that a part of some type starts with, and the kinds that it may be pointed at. */
export interface ObjectDefaults {
  readonly object: ObjectReference;
  readonly allowedTypes: readonly InteractionObjectType[];
}

/**
 * The kinds may be left out. The list is then empty, and getAllowedReference answers with the
 * default for any reference.
 */
function entry(object: ObjectReference, ...allowedTypes: InteractionObjectType[]): ObjectDefaults {
  return { object, allowedTypes };
}

/** Throws for a type that this version doesn't know. */
export function getObjectDefaults<Type extends string>(
  table: Readonly<Record<Type, ObjectDefaults>>,
  type: Type,
): ObjectDefaults {
  // Checks own keys only, so a name that objects inherit, such as "toString", is refused as well.
  if (!Object.hasOwn(table, type)) throw new Error(`Unknown interaction type "${type}"`);
  return table[type];
}

/** The reference itself when its kind is allowed, else the default. */
export function getAllowedReference(
  { object, allowedTypes }: ObjectDefaults,
  reference: ObjectReference | null | undefined,
): ObjectReference {
  // A reference without a type counts as not allowed. The default comes back as the shared object,
  // which is why actions and conditions copy the result before they hold it.
  return reference?.type !== undefined && allowedTypes.includes(reference.type) ? reference : object;
}

// References

export const allowedMouseActionTypes: readonly InteractionObjectType[] = [
  "PLUGIN",
  "UI",
  "BACKGROUND",
  "CANVAS",
  "PLUGIN_SELECTION",
];
export const allowedWhileTypes: readonly InteractionObjectType[] = ["PLUGIN", "PLUGIN_SELECTION"];

const self = refs.defaultInteractionObjectSelf;
/**
 * CANVAS is both the default and an allowed kind here, unlike in the entry for WHILE_DRAGGING.
 */
const POINTER_TARGET = entry(refs.defaultInteractionObjectCanvas, ...allowedMouseActionTypes);
/**
 * The constants from here on differ mainly in their kinds: this one takes UI, OBJECTS doesn't, and
 * SWITCHER also leaves out PLUGIN_SELECTION.
 */
const VISIBLE = entry(self, "PLUGIN", "UI", "SELF", "PLUGIN_SELECTION");
const OBJECTS = entry(self, "PLUGIN", "SELF", "PLUGIN_SELECTION");
const SWITCHER = entry(self, "PLUGIN", "SELF");
/**
 * Allows the same kinds as OBJECTS in another order, which makes no difference to
 * getAllowedReference, as it only tests membership.
 */
const MATERIAL_OWNERS = entry(self, "PLUGIN", "PLUGIN_SELECTION", "SELF");
const ANIMATION = entry(refs.defaultInteractionObjectAnimation, "ANIMATION");
const TEXTURE = entry(refs.defaultInteractionObjectTextureAnimation, "TEXTURE_ANIMATION");
const SOUND = entry(refs.defaultInteractionObjectSound, "SOUND");
const CAMERA = entry(refs.defaultInteractionObjectCamera, "CAMERA");
const INTERACTION = entry(refs.defaultInteractionObjectInteraction, "INTERACTION");
const EVENT = entry(refs.defaultInteractionObjectEvent, "EVENT");
const VOID = entry(refs.defaultInteractionObjectVoid, "VOID");

/**
 * The record type demands an entry for each trigger type, so a new type without one doesn't
 * compile. ON_LOAD and ON_UPDATE have no target: their reference is `{}` and no kind is allowed.
 */
export const interactionTriggerDefaults: Readonly<Record<InteractionTriggerType, ObjectDefaults>> = {
  ON_LOAD: entry({}),
  ON_CLICK: POINTER_TARGET,
  ON_MOUSE_ENTER: POINTER_TARGET,
  ON_MOUSE_EXIT: POINTER_TARGET,
  ON_EVENT: EVENT,
  ON_UPDATE: entry({}),
  // The canvas stands for any dragged object; it is reached only as the default.
  WHILE_DRAGGING: entry(refs.defaultInteractionObjectCanvas, ...allowedWhileTypes),
  WHILE_HOVERING: POINTER_TARGET,
  ON_XR_SESSION_CHANGE: entry(refs.defaultInteractionObjectXRSessionChange, "XR_SESSION_DATA"),
};

/**
 * When a key occurs twice in an object literal, the later one wins, so entries for single types
 * belong below the family spreads that could contain them. The two SPECIFIED types rely on this
 * order to start from the plugin reference and not from SELF.
 */
export const actionObjectDefaults: Readonly<Record<InteractionActionType, ObjectDefaults>> = {
  ...forFamily(types.InteractionObjectNodeActionType, VISIBLE),
  ...forFamily(types.InteractionAnimationActionType, ANIMATION),
  ...forFamily(types.InteractionTextureAnimationActionType, TEXTURE),
  ...forFamily(types.InteractionSoundActionType, SOUND),
  TRANSFORMATION_STATE: OBJECTS,
  LOOK_AT: OBJECTS,
  CAMERAS: CAMERA,
  ...forFamily(types.InteractionLinkActionType, VOID),
  TAKE_SCREENSHOT: entry(refs.defaultInteractionObjectVoid, "VOID", "CAMERA"),
  UPLOAD_IMAGE: entry(refs.defaultInteractionObjectMaterial, "MATERIAL"),
  ...forFamily(types.InteractionObjectSwitcherActionType, SWITCHER),
  OBJECT_SWITCHER_SPECIFIED: entry(refs.defaultInteractionObjectPlugin, "PLUGIN"),
  ...forFamily(types.InteractionMaterialSwitcherActionType, MATERIAL_OWNERS),
  MATERIAL_SWITCHER_SPECIFIED: entry(refs.defaultInteractionObjectPlugin, ...MATERIAL_OWNERS.allowedTypes),
  ...forFamily(types.InteractionHighlightActionType, entry(self, ...OBJECTS.allowedTypes, "ALL")),
  ...forFamily(types.InteractionInteractionActionType, INTERACTION),
  SEND_EVENT: EVENT,
  SET_VARIABLE: entry(refs.defaultInteractionObjectVariable, "VARIABLE"),
  ...forFamily(types.InteractionXRSessionChangeActionType, VOID),
  ENTER_AR: VOID,
};

/**
 * Highlight conditions accept ANY on top of the kinds that highlight actions accept, which fits
 * the isValid method of a condition, where ANY passes without a test.
 */
export const conditionObjectDefaults: Readonly<Record<InteractionConditionType, ObjectDefaults>> = {
  ...forFamily(types.InteractionObjectNodeConditionType, VISIBLE),
  ...forFamily(types.InteractionAnimationConditionType, ANIMATION),
  ...forFamily(types.InteractionTextureAnimationConditionType, TEXTURE),
  ...forFamily(types.InteractionSoundConditionType, SOUND),
  ...forFamily(types.InteractionTransformationStateConditionType, OBJECTS),
  ...forFamily(types.InteractionLookAtConditionType, OBJECTS),
  ...forFamily(types.InteractionObjectSwitcherConditionType, SWITCHER),
  ...forFamily(types.InteractionMaterialSwitcherConditionType, OBJECTS),
  ...forFamily(types.InteractionCameraConditionType, CAMERA),
  ...forFamily(types.InteractionHighlightConditionType, entry(self, ...OBJECTS.allowedTypes, "ALL", "ANY")),
  ...forFamily(types.InteractionInteractionConditionType, INTERACTION),
  ...forFamily(types.InteractionBreakpointConditionType, VOID),
  EVENT_LISTENER: EVENT,
  EXPRESSION: entry(refs.defaultInteractionObjectExpression, "EXPRESSION"),
  ...forFamily(types.InteractionXRAvailableConditionType, VOID),
  ...forFamily(types.InteractionARAvailableConditionType, VOID),
};

// Additional data

export const defaultAdditionalDataUIVisibilityAction: Readonly<ActionData> = {
  relativeTo: self,
  autoHide: false,
};

/**
 * Turned into a new vector for each highlight action, so that no two actions share one that can be
 * changed.
 */
const HIGHLIGHT_COLOR = new Color("#6100FF");

/**
 * A function and not a constant, because each action needs its own duration expression. The
 * duration starts at 1, also as the fallback value.
 */
function createTiming(): ActionData {
  return {
    duration: new TypedExpression<number>({ type: "number", input: "1", fallbackValue: 1 }),
    interpolationType: InterpolationType.HERMITE_NORMALIZED,
  };
}

/**
 * Holds functions so that each call builds new data; plain objects would make all actions of a
 * type share their expressions. Only the visibility family reads the reference: a UI one gives
 * relativeTo and autoHide, any other gives `{}`. Types without an entry have no data.
 */
const ACTION_DATA: Partial<Record<InteractionActionType, (object?: ObjectReference) => ActionData>> = {
  ...forFamily(types.InteractionObjectNodeActionType, (object?: ObjectReference) =>
    object?.type === "UI" ? { ...defaultAdditionalDataUIVisibilityAction } : {},
  ),
  // The transformation is the shared default reference, while the spread adds a duration of its
  // own.
  TRANSFORMATION_STATE: () => ({
    transformation: refs.defaultInteractionObjectTransformationState,
    ...createTiming(),
    pointerPivotKeepOffset: true,
  }),
  LOOK_AT: () => ({
    lookAtTarget: "View",
    lookAtTrackAxis: "Z",
    lookAtUpAxis: "Y",
    billboard: false,
    ...createTiming(),
  }),
  CAMERAS: createTiming,
  ...forFamily(types.InteractionLinkActionType, () => ({
    link: "",
    currentProject: false,
    currentSceneConfiguration: false,
    appendParams: false,
    newTab: true,
  })),
  TAKE_SCREENSHOT: () => ({
    customResolution: false,
    resolutionWidth: -1,
    resolutionHeight: -1,
    transparentBackground: false,
  }),
  UPLOAD_IMAGE: () => ({ color: true, opacity: false, emission: false }),
  // The child named here is also what getReferences of an interaction reports next to the target.
  OBJECT_SWITCHER_SPECIFIED: () => ({ child: refs.defaultInteractionObjectPlugin }),
  MATERIAL_SWITCHER_SPECIFIED: () => ({ material: refs.defaultInteractionObjectMaterial }),
  ...forFamily(types.InteractionHighlightActionType, () => ({
    type: types.HighlightType.STROKE,
    color: new Vector3().setFromColor(HIGHLIGHT_COLOR),
    opacity: 0.5,
    weight: 0.1,
  })),
  ...forFamily(types.InteractionTextureAnimationActionType, () => ({ repeat: true })),
  SOUND_PLAY: () => ({ volume: 0.5, repeat: false }),
  // The only default with an `expression`, the field whose changes an action passes on to its own
  // listeners.
  SET_VARIABLE: () => ({ expression: new Expression({ input: " " }) }),
};

/**
 * One object can serve three families because it is copied before it is handed out.
 */
const PLAY_STATE: ConditionData = { metConditionType: true };

/**
 * Plain objects are enough here, as no entry contains an expression. The breakpoint default reads
 * as size <= 767, so 767 itself is included.
 */
const CONDITION_DATA: Partial<Record<InteractionConditionType, ConditionData>> = {
  ...forFamily(types.InteractionAnimationConditionType, PLAY_STATE),
  ...forFamily(types.InteractionTextureAnimationConditionType, PLAY_STATE),
  ...forFamily(types.InteractionSoundConditionType, PLAY_STATE),
  ...forFamily(types.InteractionTransformationStateConditionType, {
    transformation: refs.defaultInteractionObjectTransformationState,
  }),
  ...forFamily(types.InteractionLookAtConditionType, { lookat: refs.defaultInteractionObjectLookAt }),
  ...forFamily(types.InteractionObjectSwitcherConditionType, { child: refs.defaultInteractionObjectPlugin }),
  ...forFamily(types.InteractionMaterialSwitcherConditionType, {
    material: refs.defaultInteractionObjectMaterial,
  }),
  ...forFamily(types.InteractionBreakpointConditionType, {
    operator: types.ConditionOperator.LESS_THAN_OR_EQUAL,
    size: 767,
  }),
};

/** Returns a new object with new expressions. The reference matters only to visibility actions. */
export function getDefaultActionAdditionalData(
  type: InteractionActionType,
  object?: ObjectReference,
): ActionData {
  // The call is skipped for a type without an entry, which then gets a new empty object. Unlike
  // getObjectDefaults, this doesn't throw for an unknown type.
  return ACTION_DATA[type]?.(object) ?? {};
}

/**
 * Spreading undefined gives `{}`, so types without an entry need no check. The copy is shallow:
 * callers can replace its fields freely, but the references in them are shared.
 */
export function getDefaultConditionAdditionalData(type: InteractionConditionType): ConditionData {
  return { ...CONDITION_DATA[type] };
}
