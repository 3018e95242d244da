// The labels and control keys of editors for interactions. The viewer itself reads none of them.
import { namesAsValues } from "../../../core/values/namesAsValues";

/**
 * The keys are the source of the type and the constant below, so a new trigger is added here and
 * reaches both. Labels must differ within the table, or a label couldn't be mapped back to its
 * trigger.
 */
export const triggerTypeToLabel = {
  ON_LOAD: "On load",
  ON_UPDATE: "On update",
  ON_CLICK: "On click",
  ON_MOUSE_ENTER: "Mouse enter",
  ON_MOUSE_EXIT: "Mouse exit",
  EVENT_LISTENER: "Event listener",
  WHILE_DRAGGING: "While dragging",
  WHILE_HOVERING: "While hovering",
  ON_XR_SESSION_CHANGE: "WebXR",
} as const;
/**
 * Type and constant may share a name because TypeScript keeps types and values apart; one import
 * brings in both.
 */
export type TriggerTypeUI = keyof typeof triggerTypeToLabel;
/**
 * Object.keys is typed as returning plain strings, so the cast restores the union of keys.
 */
export const TriggerTypeUI = namesAsValues(...(Object.keys(triggerTypeToLabel) as TriggerTypeUI[]));

/**
 * Labels are worded for the user and may be far from their keys: OBJECT_SWITCHER reads "Variants",
 * and TAKE_SCREENSHOT reads "Download image".
 */
export const actionTypeLabel = {
  ANIMATION: "Animation",
  VISIBILITY: "Visibility",
  OBJECT_SWITCHER: "Variants",
  MATERIAL_SWITCHER: "Materials",
  CAMERAS: "Cameras",
  TEXTURE_ANIMATION: "Animated Texture",
  TRANSFORMATION: "Transformation",
  LOOK_AT: "Look at",
  HIGHLIGHT: "Highlight",
  INTERACTIONS: "Interactions",
  OPEN_COPY_LINK: "Link",
  SOUND: "Sounds",
  TAKE_SCREENSHOT: "Download image",
  UPLOAD_IMAGE: "Upload image",
  SEND_EVENT: "Send event",
  SET_VARIABLE: "Set variable",
  XR_SESSION_CHANGE: "WebXR",
  AR_SESSION_CHANGE: "AR",
} as const;
export type ActionTypeUI = keyof typeof actionTypeLabel;
export const ActionTypeUI = namesAsValues(...(Object.keys(actionTypeLabel) as ActionTypeUI[]));

/**
 * Overlaps with actionTypeLabel but can't stand in for it. BREAKPOINT and EXPRESSION exist just
 * here, SEND_EVENT just there, and TEXTURE_ANIMATION has a different label in each.
 */
export const conditionTypeToLabel = {
  ANIMATION: "Animation",
  TEXTURE_ANIMATION: "Animated textures",
  VISIBILITY: "Visibility",
  OBJECT_SWITCHER: "Variants",
  MATERIAL_SWITCHER: "Materials",
  TRANSFORMATION: "Transformation",
  LOOK_AT: "Look at",
  CAMERAS: "Cameras",
  HIGHLIGHT: "Highlight",
  INTERACTIONS: "Interactions",
  SOUND: "Sounds",
  BREAKPOINT: "Breakpoint",
  EXPRESSION: "Expression",
  XR_AVAILABLE: "WebXR",
  AR_AVAILABLE: "AR",
} as const;
export type ConditionTypeUI = keyof typeof conditionTypeToLabel;
export const ConditionTypeUI = namesAsValues(...(Object.keys(conditionTypeToLabel) as ConditionTypeUI[]));

/**
 * Use the members rather than building the strings: OBJECT is "TRIGGER_OBJECT", but OBJECT_TYPE
 * has no such prefix.
 */
export const TRIGGER_UI_TYPE = {
  TYPE: "TRIGGER_TYPE",
  OBJECT: "TRIGGER_OBJECT",
  OBJECT_TYPE: "OBJECT_TYPE",
  OBJECT_PICKER: "TRIGGER_PICKER",
  OBJECT_RENAME: "TRIGGER_OBJECT_RENAME",
  SUBOBJECT: "SUBOBJECT",
  SHOW_SELECTION_MANAGER: "SHOW_SELECTION_MANAGER",
  CREATE_EVENT_OBJECT: "CREATE_EVENT_OBJECT",
  EVENT_RENAME: "EVENT_RENAME",
  EVENT_NAME_CHANGE: "EVENT_NAME_CHANGE",
  XR_SESSION_CHANGE: "XR_SESSION_CHANGE",
} as const;

/**
 * The last two values lack the "interaction_condition_" prefix, so a test for that prefix would
 * miss the picker and the selection manager.
 */
export const CONDITION_UI_TYPE = {
  TYPE: "interaction_condition_type",
  SUBTYPE: "interaction_condition_subtype",
  OBJECT: "interaction_condition_object",
  ADDITIONAL_DATA: "interaction_condition_additionalData",
  STATUS_MET: "interaction_condition_type_met",
  OBJECT_TYPE: "interaction_condition_object_type",
  OBJECT_RENAME: "interaction_condition_object_rename",
  BREAKPOINT_VALUE: "interaction_condition_breakpoint_value",
  EVENT_NAME_CHANGE: "interaction_condition_event_name_change",
  EXPRESSION: "interaction_condition_expression",
  OBJECT_PICKER: "object_picker",
  OPEN_SELECTION_MANAGER: "open_selection_manager",
} as const;

export const BUTTON_TYPE = namesAsValues("PICKER", "IMPORT", "ADD_SELECT", "VARIABLES");
