// The enumerations of interactions. Trigger, action and condition types, operators, axes, highlight types and XR
// session changes are stored in projects as they are spelled here.

import { namesAsValues } from "../../core/values/namesAsValues";

/**
 * The union of an object's value types. Applied to the `typeof` of a constant below, it derives
 * the type from the table, so `ValueOf<typeof XRSessionChange>` is "ENTER" | "EXIT", and a member
 * added to the constant joins its type without a second edit.
 */
type ValueOf<T> = T[keyof T];

/** Whether a value belongs to an enumeration, such as a family of action types. */
export function isOneOf<Family extends object>(family: Family, value: unknown): value is ValueOf<Family> {
  // Compares with the values, not the keys: "-X" belongs to `LookAtTrackAxis`, while "XN" doesn't.
  // The comparison is strict, so null, undefined or a number given as a string matches no member
  // of the families here.
  for (const key in family) if (family[key] === value) return true;
  return false;
}

/** Gives every member of a family the same table entry. */
export function forFamily<Family extends Readonly<Record<string, string>>, Entry>(
  family: Family,
  entry: Entry,
): Record<ValueOf<Family>, Entry> {
  // Rows are keyed by value, which matters where key and value differ: `{ AVAILABLE:
  // "XR_AVAILABLE" }` gives a row named "XR_AVAILABLE". The entry isn't copied, so all rows share
  // one object, and a change made through one row shows in the others.
  const rows = Object.values(family).map((type) => [type, entry]);
  // The rows are typed as plain arrays, not as pairs, so this call yields `any`. The declared
  // return type alone gives callers the exact keys, and the compiler doesn't check it against the
  // rows.
  return Object.fromEntries(rows);
}

// Triggers

export const InteractionTriggerType = namesAsValues(
  "ON_LOAD",
  "ON_CLICK",
  "ON_MOUSE_ENTER",
  "ON_MOUSE_EXIT",
  "ON_EVENT",
  "ON_UPDATE",
  "WHILE_DRAGGING",
  "WHILE_HOVERING",
  "ON_XR_SESSION_CHANGE",
);
/**
 * The type shares its name with the constant: annotations use the type and expressions use the
 * table. A module that imports the name with `import type` can use it in annotations but can't
 * read the table.
 */
export type InteractionTriggerType = ValueOf<typeof InteractionTriggerType>;

/** The phase of a hover or drag; `None` for every other trigger. */
export const WhileTriggerPhase = { None: 0, Start: 1, End: 2, While: 3 } as const;
/**
 * The numbers 0 to 3. `None` is 0 and therefore falsy, while the three real phases are truthy.
 */
export type WhileTriggerPhase = ValueOf<typeof WhileTriggerPhase>;

/**
 * References hold the values, not the keys: the default XR session reference has "ENTER" as its
 * data.
 */
export const XRSessionChange = { Enter: "ENTER", Exit: "EXIT" } as const;
export type XRSessionChange = ValueOf<typeof XRSessionChange>;

// Actions

export const InteractionObjectNodeActionType = namesAsValues(
  "VISIBILITY_HIDE",
  "VISIBILITY_SHOW",
  "VISIBILITY_TOGGLE",
);
export const InteractionAnimationActionType = namesAsValues(
  "ANIMATION_PLAY",
  "ANIMATION_STOP",
  "ANIMATION_PAUSE",
);
/**
 * The prefix keeps this family apart from the plain animations. Types are compared as whole
 * strings, so "TEXTURE_ANIMATION_PLAY" is no member of `InteractionAnimationActionType`.
 */
export const InteractionTextureAnimationActionType = namesAsValues(
  "TEXTURE_ANIMATION_PLAY",
  "TEXTURE_ANIMATION_STOP",
  "TEXTURE_ANIMATION_PAUSE",
);
export const InteractionSoundActionType = namesAsValues("SOUND_PLAY", "SOUND_STOP", "SOUND_PAUSE");
/**
 * A family of one is still a table, so `isOneOf` and `forFamily` take it just like the larger
 * ones.
 */
export const InteractionTransformationStateActionType = namesAsValues("TRANSFORMATION_STATE");
export const InteractionLookAtActionType = namesAsValues("LOOK_AT");
export const InteractionCamerasActionType = namesAsValues("CAMERAS");
export const InteractionLinkActionType = namesAsValues("OPEN_LINK", "COPY_LINK");
export const InteractionObjectSwitcherActionType = namesAsValues(
  "OBJECT_SWITCHER_NEXT",
  "OBJECT_SWITCHER_PREVIOUS",
  "OBJECT_SWITCHER_SPECIFIED",
  "OBJECT_SWITCHER_PREVIOUSLY_USED",
);
export const InteractionMaterialSwitcherActionType = namesAsValues(
  "MATERIAL_SWITCHER_NEXT",
  "MATERIAL_SWITCHER_PREVIOUS",
  "MATERIAL_SWITCHER_SPECIFIED",
  "MATERIAL_SWITCHER_PREVIOUSLY_USED",
);
export const InteractionHighlightActionType = namesAsValues(
  "HIGHLIGHT_ACTIVATE",
  "HIGHLIGHT_DEACTIVATE",
  "HIGHLIGHT_TOGGLE",
);
export const InteractionInteractionActionType = namesAsValues(
  "INTERACTION_TRIGGER",
  "INTERACTION_TOGGLE",
  "INTERACTION_ENABLE",
  "INTERACTION_DISABLE",
);
export const InteractionEventActionType = namesAsValues("SEND_EVENT");
export const InteractionVariableActionType = namesAsValues("SET_VARIABLE");
export const InteractionXRSessionChangeActionType = namesAsValues("ENTER_XR", "EXIT_XR");
/**
 * Entering AR has a family of its own, apart from "ENTER_XR", so a check against the XR family
 * doesn't cover it.
 */
export const InteractionARSessionChangeActionType = namesAsValues("ENTER_AR");

/**
 * Joins the action families by hand, so a new family has to be added here too. The last two types
 * belong to no family: `isOneOf` can't find them through any of the tables above, and code that
 * sorts actions by family must name them itself.
 */
export type InteractionActionType =
  | ValueOf<typeof InteractionObjectNodeActionType>
  | ValueOf<typeof InteractionAnimationActionType>
  | ValueOf<typeof InteractionTextureAnimationActionType>
  | ValueOf<typeof InteractionSoundActionType>
  | ValueOf<typeof InteractionTransformationStateActionType>
  | ValueOf<typeof InteractionLookAtActionType>
  | ValueOf<typeof InteractionCamerasActionType>
  | ValueOf<typeof InteractionLinkActionType>
  | ValueOf<typeof InteractionObjectSwitcherActionType>
  | ValueOf<typeof InteractionMaterialSwitcherActionType>
  | ValueOf<typeof InteractionHighlightActionType>
  | ValueOf<typeof InteractionInteractionActionType>
  | ValueOf<typeof InteractionEventActionType>
  | ValueOf<typeof InteractionVariableActionType>
  | ValueOf<typeof InteractionXRSessionChangeActionType>
  | ValueOf<typeof InteractionARSessionChangeActionType>
  | "TAKE_SCREENSHOT"
  | "UPLOAD_IMAGE";

/** The object's axis that a look-at turns toward its target. */
export const LookAtTrackAxis = { XN: "-X", XP: "X", YN: "-Y", YP: "Y", ZN: "-Z", ZP: "Z" } as const;
/**
 * Holds the signed spellings, so "-Z" is accepted and "ZN" isn't; `LookAtTrackAxis.ZN` gives the
 * former.
 */
export type LookAtTrackAxis = ValueOf<typeof LookAtTrackAxis>;

/** The object's axis that a look-at keeps upward. */
export const LookAtUpAxis = namesAsValues("X", "Y", "Z");
/**
 * Unlike the tracked axis, this one has no sign: "Y" is accepted and "-Y" isn't.
 */
export type LookAtUpAxis = ValueOf<typeof LookAtUpAxis>;

export const HighlightType = namesAsValues("STROKE", "FILL");
export type HighlightType = ValueOf<typeof HighlightType>;

// Conditions

export const InteractionObjectNodeConditionType = namesAsValues("VISIBILITY_HIDDEN", "VISIBILITY_SHOWN");
/**
 * Conditions name states where actions name commands: "ANIMATION_PAUSED" is a condition and
 * "ANIMATION_PAUSE" an action. Finished and stopped are separate values, so a check for one
 * doesn't cover the other.
 */
export const InteractionAnimationConditionType = namesAsValues(
  "ANIMATION_PLAYING",
  "ANIMATION_PAUSED",
  "ANIMATION_FINISHED",
  "ANIMATION_STOPPED",
);
export const InteractionTextureAnimationConditionType = namesAsValues(
  "TEXTURE_ANIMATION_PLAYING",
  "TEXTURE_ANIMATION_PAUSED",
  "TEXTURE_ANIMATION_FINISHED",
  "TEXTURE_ANIMATION_STOPPED",
);
export const InteractionSoundConditionType = namesAsValues(
  "SOUND_PLAYING",
  "SOUND_PAUSED",
  "SOUND_FINISHED",
  "SOUND_STOPPED",
);
export const InteractionTransformationStateConditionType = namesAsValues(
  "TRANSFORMATION_STATE_ACTIVE",
  "TRANSFORMATION_STATE_INACTIVE",
  "TRANSFORMATION_STATE_FINISHED",
  "TRANSFORMATION_STATE_PLAYING",
);
/**
 * Spelled "LOOKAT" here but "LOOK_AT" in the action and in the object type. Saved projects hold
 * these strings, so making the spellings agree would leave stored conditions unrecognised.
 */
export const InteractionLookAtConditionType = namesAsValues(
  "LOOKAT_ACTIVE",
  "LOOKAT_INACTIVE",
  "LOOKAT_FINISHED",
  "LOOKAT_PLAYING",
);
export const InteractionObjectSwitcherConditionType = namesAsValues(
  "OBJECT_SWITCHER_ACTIVE",
  "OBJECT_SWITCHER_INACTIVE",
);
export const InteractionMaterialSwitcherConditionType = namesAsValues(
  "MATERIAL_SWITCHER_ACTIVE",
  "MATERIAL_SWITCHER_INACTIVE",
);
export const InteractionCameraConditionType = namesAsValues("CAMERA_ACTIVE", "CAMERA_INACTIVE");
export const InteractionHighlightConditionType = namesAsValues("HIGHLIGHT_ACTIVE", "HIGHLIGHT_INACTIVE");
export const InteractionInteractionConditionType = namesAsValues(
  "INTERACTION_ENABLED",
  "INTERACTION_DISABLED",
);
/**
 * Selects the side of the canvas to compare. With "BREAKPOINT_WIDTH", "LESS_THAN" and a size of
 * 800, a canvas 600 wide meets the condition because 600 < 800, and one exactly 800 wide doesn't.
 */
export const InteractionBreakpointConditionType = namesAsValues("BREAKPOINT_WIDTH", "BREAKPOINT_HEIGHT");
export const InteractionExpressionConditionType = namesAsValues("EXPRESSION");
export const InteractionXRAvailableConditionType = {
  AVAILABLE: "XR_AVAILABLE",
  UNAVAILABLE: "XR_UNAVAILABLE",
} as const;
/**
 * Has the same keys as the XR table, so only the values tell the two apart once they meet in the
 * union below.
 */
export const InteractionARAvailableConditionType = {
  AVAILABLE: "AR_AVAILABLE",
  UNAVAILABLE: "AR_UNAVAILABLE",
} as const;

/**
 * The retired type is in no family, so `isOneOf` finds it in none of the tables. It stays in the
 * union because a condition from an older project can still carry it.
 */
export type InteractionConditionType =
  | ValueOf<typeof InteractionObjectNodeConditionType>
  | ValueOf<typeof InteractionAnimationConditionType>
  | ValueOf<typeof InteractionTextureAnimationConditionType>
  | ValueOf<typeof InteractionSoundConditionType>
  | ValueOf<typeof InteractionTransformationStateConditionType>
  | ValueOf<typeof InteractionLookAtConditionType>
  | ValueOf<typeof InteractionObjectSwitcherConditionType>
  | ValueOf<typeof InteractionMaterialSwitcherConditionType>
  | ValueOf<typeof InteractionCameraConditionType>
  | ValueOf<typeof InteractionHighlightConditionType>
  | ValueOf<typeof InteractionInteractionConditionType>
  | ValueOf<typeof InteractionBreakpointConditionType>
  | ValueOf<typeof InteractionExpressionConditionType>
  | ValueOf<typeof InteractionXRAvailableConditionType>
  | ValueOf<typeof InteractionARAvailableConditionType>
  // Retired: only older projects hold it.
  | "EVENT_LISTENER";

/** Compares the canvas size, on the left, with the size of a breakpoint condition. */
export const ConditionOperator = namesAsValues(
  "LESS_THAN_OR_EQUAL",
  "LESS_THAN",
  "GREATER_THAN_OR_EQUAL",
  "GREATER_THAN",
  "EQUAL",
  "NOT_EQUAL",
);
export type ConditionOperator = ValueOf<typeof ConditionOperator>;

// In memory only

/** What an object reference points at. */
export const InteractionObjectType = namesAsValues(
  "PLUGIN",
  "PLUGIN_SELECTION",
  "CAMERA",
  "UI",
  "ANIMATION",
  "TEXTURE_ANIMATION",
  "SOUND",
  "MATERIAL",
  "TRANSFORMATION_STATE",
  "LOOK_AT",
  "SELF",
  "ALL",
  "ANY",
  "CANVAS",
  "BACKGROUND",
  "VOID",
  "INTERACTION",
  "EVENT",
  "POINTER",
  "VARIABLE",
  "EXPRESSION",
  "XR_SESSION_DATA",
  "XR_AVAILABLE",
  "AR_AVAILABLE",
);
/**
 * Some kinds mean something without data. A trigger on "CANVAS" with null data is valid, while one
 * on "PLUGIN" with null data isn't, and a trigger's "ANY" sub-object matches whichever entry the
 * event names.
 */
export type InteractionObjectType = ValueOf<typeof InteractionObjectType>;

/** `ADD` and `REMOVE` are reported by change tracking, not by the interaction. */
export const InteractionChangeType = namesAsValues(
  "DEFAULT",
  "ADD",
  "REMOVE",
  "NAME",
  "GROUP",
  "TRIGGERS",
  "TRIGGER",
  "CONDITIONS_AND",
  "CONDITIONS_OR",
  "ACTIONS",
  "ACTION",
);
export type InteractionChangeType = ValueOf<typeof InteractionChangeType>;

/**
 * Numbers, unlike the strings of `InteractionChangeType`. `DEFAULT` is 0, so compare with the
 * constant instead of testing for truth.
 */
export const InteractionConditionChangeType = { DEFAULT: 0, CONDITIONS: 1, CONDITION: 2 } as const;
export type InteractionConditionChangeType = ValueOf<typeof InteractionConditionChangeType>;

/** Selects the triggers, the conditions or the actions of an interaction. */
export const InteractionPart = { TRIGGER: 0, CONDITION: 1, ACTION: 2 } as const;
/**
 * `TRIGGER` is 0, so a truth test would take it for no part at all.
 */
export type InteractionPart = ValueOf<typeof InteractionPart>;
