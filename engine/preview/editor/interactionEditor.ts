// The option lists and target rows of the full editor's interaction panel. The viewer itself reads none of them.

import { namesAsValues } from "../../core/values/namesAsValues";
import {
  type ActionTypeUI,
  actionTypeLabel,
  type ConditionTypeUI,
  conditionTypeToLabel,
  TriggerTypeUI,
  triggerTypeToLabel,
} from "../../ui/editor/vocabulary/interactionVocabulary";
import { ICON } from "../../ui/framework/iconSet";

/**
 * Turns a table such as { A: "x" } into [{ name: "A", label: "x" }], in the order of its keys. The
 * cast is needed because `Object.keys` is typed as giving plain strings.
 */
const toOptions = <Name extends string>(labels: Readonly<Record<Name, string>>) =>
  (Object.keys(labels) as Name[]).map((name) => ({ name, label: labels[name] as string }));
/** By code unit, so "AR" comes before "Animation". */
const byLabel = (a: { label: string }, b: { label: string }) => (a.label < b.label ? -1 : 1);

/**
 * Keeps the order of the label table, unlike the two sorted lists below.
 */
export const TRIGGER_OPTIONS = toOptions(triggerTypeToLabel);
/**
 * `sort` works in place, but on the array `toOptions` has just built, so the label table keeps its
 * order.
 */
export const ACTION_OPTIONS = toOptions(actionTypeLabel).sort(byLabel);
export const CONDITION_OPTIONS = toOptions(conditionTypeToLabel).sort(byLabel);
export const TRIGGERS_WITHOUT_TARGET = [TriggerTypeUI.ON_LOAD, TriggerTypeUI.ON_UPDATE] as const;

export const TriggerObjectType = namesAsValues(
  "OBJECT",
  "SELECTION",
  "FLOATING_UI",
  "EVENT_API",
  "XR_SESSION_CHANGE",
);
/**
 * Keyed by the names in `TriggerObjectType`. Two rows have no `rightButton`, so a reader has to
 * check for it.
 */
export const TRIGGER_TARGET_PICKERS = {
  OBJECT: { label: "Target", rightButton: ICON.PIPETTEOBJECT },
  SELECTION: { label: "Target", rightButton: ICON.ADJUST },
  FLOATING_UI: { label: "Target" },
  EVENT_API: { label: "Event", rightButton: ICON.PLUS },
  XR_SESSION_CHANGE: { label: "Status" },
} as const;

export const TriggerSubObjectType = namesAsValues("MATERIAL", "VARIANT");
export const TRIGGER_SUBOBJECT_PICKERS = {
  MATERIAL: { label: "Material" },
  VARIANT: { label: "Variant" },
} as const;

/** By the kind of target, or under the empty string where there is only one row. */
type Rows<Row> = Partial<Record<"OBJECT" | "SELECTION" | "FLOATING_UI" | "", Row>>;

const placeholder = "Select";
/**
 * Without an icon the row has no `icon` key at all, since spreading undefined adds nothing.
 */
const unnamed = (label: string, icon?: ICON) => ({ label, placeholder, ...(icon && { icon }) });
/**
 * The label serves as the name too: `action("Animation")` gives the label "Animation", the
 * placeholder "Select" and the name "Animation".
 */
const action = (label: string, icon?: ICON) => ({ ...unnamed(label, icon), name: label });
/**
 * Several actions below share these two row objects, so changing one at run time would show in all
 * of them.
 */
const actionTargets = {
  OBJECT: action("Object", ICON.PIPETTEOBJECT),
  SELECTION: action("Selection", ICON.ADJUST),
};

/**
 * An action without an entry gives undefined, while `OPEN_COPY_LINK` gives an object without rows.
 * `name` is optional because the rows of `LOOK_AT` are built by `unnamed`.
 */
export const ACTION_TARGET_PICKERS: Partial<
  Record<ActionTypeUI, Rows<ReturnType<typeof unnamed> & { name?: string }>>
> = {
  MATERIAL_SWITCHER: actionTargets,
  TRANSFORMATION: actionTargets,
  LOOK_AT: { OBJECT: unnamed("Object", ICON.PIPETTEOBJECT), SELECTION: unnamed("Selection", ICON.PLUS) },
  VISIBILITY: { ...actionTargets, FLOATING_UI: action("Target") },
  HIGHLIGHT: actionTargets,
  CAMERAS: { "": action("Switch to", ICON.PIPETTEOBJECT) },
  SOUND: { "": action("Sound", ICON.IMPORT) },
  SEND_EVENT: { "": action("Event", ICON.PLUS) },
  SET_VARIABLE: { "": action("Variable", ICON.ADJUST) },
  UPLOAD_IMAGE: { "": action("Material", ICON.PIPETTE_MATERIAL) },
  ANIMATION: { "": action("Animation") },
  OBJECT_SWITCHER: { "": action("Variants") },
  TEXTURE_ANIMATION: { "": action("Animation") },
  INTERACTIONS: { "": action("Interact.") },
  TAKE_SCREENSHOT: { "": action("Camera") },
  OPEN_COPY_LINK: {},
};

/**
 * Resembles `unnamed`, but keeps the icon under `rightButton`, so action rows and condition rows
 * can't be read by the same code.
 */
const condition = (label: string, rightButton?: ICON) => ({
  label,
  placeholder,
  ...(rightButton && { rightButton }),
});
const conditionTargets = {
  OBJECT: condition("Object", ICON.PIPETTEOBJECT),
  SELECTION: condition("Select.", ICON.ADJUST),
};

/**
 * Where shared rows are spread, the spread comes first so that a later key can replace one of
 * them. `LOOK_AT` thus keeps the shared `OBJECT` row but gets its own `SELECTION` row, with the
 * label "Select" and another icon.
 */
export const CONDITION_TARGET_PICKERS: Partial<Record<ConditionTypeUI, Rows<ReturnType<typeof condition>>>> =
  {
    ANIMATION: { "": condition("Anim.") },
    TEXTURE_ANIMATION: { "": condition("Anim.") },
    OBJECT_SWITCHER: { "": condition("Variants") },
    CAMERAS: { "": condition("Camera", ICON.PIPETTEOBJECT) },
    INTERACTIONS: { "": condition("Interact.") },
    SOUND: { "": condition("Sound") },
    TRANSFORMATION: conditionTargets,
    LOOK_AT: { ...conditionTargets, SELECTION: condition("Select", ICON.PLUS) },
    MATERIAL_SWITCHER: conditionTargets,
    HIGHLIGHT: conditionTargets,
    VISIBILITY: { ...conditionTargets, FLOATING_UI: condition("Target") },
  };
