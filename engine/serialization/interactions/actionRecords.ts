/*
 * Converts interaction actions to stored records and back. `FORMATS` gives each action type a
 * filter for its object and, where it has data, a format whose `write` and `read` belong together.
 * Reading takes two passes over the same records: `deserializeAction` builds the actions, with an
 * extra one in front for some older records, and `loadActionReferences` then completes those that
 * point to other interactions or look-at targets. The second pass matches records to actions by
 * position, so the order of the first must be kept.
 */
import { Vector3 } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { QeltEvent } from "../../core/model/qeltEvent";
import { Expression } from "../../expressions/expression";
import { TypedExpression } from "../../expressions/typedExpression";
import type { ActionData } from "../../interactions/model/additionalData";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { getDefaultActionAdditionalData } from "../../interactions/model/interactionDefaults";
import * as types from "../../interactions/model/interactionTypes";
import { forFamily, type InteractionActionType } from "../../interactions/model/interactionTypes";
import {
  createInteractionPropertyObject,
  type ObjectReference,
} from "../../interactions/model/objectReference";
import { type Dependencies, getDependency } from "../nodeRecord";
import { readSwitch, type StoredRecord } from "../records/fieldTable";
import { deserializeVector3, serializeVector3 } from "../records/valueEncodings";
import { combine, type DataFormat, itemField, plainFields } from "./dataFormat";
import type { EventVariableRegistry } from "./eventVariableRegistry";
import {
  deserializeInteractionObject,
  deserializeLookAtTarget,
  keep,
  keepMaterialOwner,
  keepSwitcher,
  keepVisible,
  type NodeLists,
  type ReferenceFilter,
  type StoredLookAtTarget,
  type StoredReference,
  serializeInteractionObject,
  serializeLookAtTarget,
} from "./referenceRecords";

export interface StoredAction {
  /** Missing before 1, in which playing stopped restarting animations. Version 2 replaced event values by variables. */
  readonly version?: number;
  /** A number in older projects. */
  readonly delay?: string | number | null;
  readonly type: string;
  readonly object?: StoredReference | null;
  readonly additionalData?: StoredRecord | null;
}

type Format = DataFormat<ActionData>;

/**
 * The filter decides whether an object that was read is kept. Without `data`, an action is written
 * with null as its additional data, and stored data is ignored.
 */
interface ActionFormat {
  readonly object: ReferenceFilter;
  readonly data?: Format;
}

/**
 * The upgrades test for versions below 1 and for exactly 1, so records written with this number
 * take none of them.
 */
const VERSION = 2;

const fields = plainFields<ActionData>;

/** A flag that older projects lack. */
const flag = (key: keyof ActionData, fallback: boolean): Format => ({
  // `??` replaces only null and undefined, so a flag that was set to false is stored as false even
  // where the fallback is true.
  write: (data) => ({ [key]: data[key] ?? fallback }),
  read: (stored) => ({ [key]: readSwitch(stored[key], fallback) }),
});

/** A stored member of an enumeration. Playing would fail on any other value. */
function readChoice<Family extends object>(family: Family, stored: unknown, fallback: Family[keyof Family]) {
  return types.isOneOf(family, stored) ? stored : fallback;
}

const TIMING = combine<ActionData>(
  {
    // Only the text of the duration is stored. On reading, the number 2 becomes the input "2", and
    // a missing duration becomes "0".
    write: ({ duration }) => ({ duration: duration?.input }),
    read(stored) {
      const duration = new TypedExpression<number>({ type: "number", fallbackValue: 0 });
      duration.input = String(stored.duration ?? 0);
      return { duration };
    },
  },
  {
    write: ({ interpolationType }) => ({ interpolationType }),
    read: (stored) => ({
      interpolationType: readChoice(InterpolationType, stored.interpolationType, "HERMITE_NORMALIZED"),
    }),
  },
);

const LOOK_AT: Format = {
  write: (data, lists) => ({
    target: serializeLookAtTarget(data.lookAtTarget, lists),
    trackAxis: data.lookAtTrackAxis,
    upAxis: data.lookAtUpAxis,
  }),
  // There are no reference objects to pass on yet. A target that is stored as a number is
  // therefore read again by `loadActionReferences`.
  read: ({ target, trackAxis, upAxis }) => ({
    lookAtTarget: deserializeLookAtTarget(target as StoredLookAtTarget),
    lookAtTrackAxis: readChoice(types.LookAtTrackAxis, trackAxis, "Z"),
    lookAtUpAxis: readChoice(types.LookAtUpAxis, upAxis, "Y"),
  }),
};

const HIGHLIGHT = combine<ActionData>(
  fields("type"),
  {
    write: ({ color }) => ({ color: serializeVector3(color as Vector3) }),
    // Anything but an array yields nothing, so no vector is built from a missing color.
    read: ({ color }) =>
      Array.isArray(color) ? { color: deserializeVector3(new Vector3(), color) } : undefined,
  },
  fields("opacity", "weight"),
);

const FORMULA: Format = {
  // Only the text is stored. Reading creates the expression anew from it and interprets it.
  write: ({ expression }) => ({ input: expression?.input }),
  read: ({ input }) => createFormulaData(input),
};

/** Stored for visibility actions on interface elements only. */
const PLACEMENT = combine<ActionData>(
  itemField("relativeTo", "PLUGIN", "CANVAS", "SELF", "POINTER"),
  fields("autoHide"),
);

const keepObjects = keep("PLUGIN", "PLUGIN_SELECTION", "SELF");
const keepHighlighted = keep("PLUGIN", "PLUGIN_SELECTION", "ALL", "SELF");
const keepVoid = keep("VOID");

/**
 * Later keys replace earlier ones, so the entry of a whole family comes first and its exceptions
 * follow: `TEXTURE_ANIMATION_PLAY` adds `repeat`, and `HIGHLIGHT_DEACTIVATE` goes without data.
 * Moving a family below its exception would undo the exception.
 */
const FORMATS: Readonly<Record<InteractionActionType, ActionFormat>> = {
  ...forFamily(types.InteractionObjectNodeActionType, { object: keepVisible, data: PLACEMENT }),
  ...forFamily(types.InteractionAnimationActionType, { object: keep("ANIMATION") }),
  ...forFamily(types.InteractionTextureAnimationActionType, { object: keep("TEXTURE_ANIMATION") }),
  TEXTURE_ANIMATION_PLAY: { object: keep("TEXTURE_ANIMATION"), data: fields("repeat") },
  ...forFamily(types.InteractionSoundActionType, { object: keep("SOUND") }),
  SOUND_PLAY: { object: keep("SOUND"), data: fields("volume", "repeat") },
  TRANSFORMATION_STATE: {
    object: keepObjects,
    data: combine<ActionData>(
      itemField("transformation", "TRANSFORMATION_STATE"),
      TIMING,
      flag("pointerPivotKeepOffset", true),
    ),
  },
  LOOK_AT: { object: keepObjects, data: combine(LOOK_AT, fields("billboard"), TIMING) },
  CAMERAS: { object: keep("CAMERA"), data: TIMING },
  ...forFamily(types.InteractionLinkActionType, {
    object: keepVoid,
    data: combine(
      flag("currentProject", false),
      flag("currentSceneConfiguration", false),
      fields("link", "appendParams", "newTab"),
    ),
  }),
  ...forFamily(types.InteractionObjectSwitcherActionType, { object: keepSwitcher }),
  OBJECT_SWITCHER_SPECIFIED: { object: keepSwitcher, data: itemField("child", "PLUGIN") },
  ...forFamily(types.InteractionMaterialSwitcherActionType, { object: keepMaterialOwner }),
  MATERIAL_SWITCHER_SPECIFIED: { object: keepMaterialOwner, data: itemField("material", "MATERIAL") },
  ...forFamily(types.InteractionHighlightActionType, { object: keepHighlighted, data: HIGHLIGHT }),
  HIGHLIGHT_DEACTIVATE: { object: keepHighlighted },
  ...forFamily(types.InteractionInteractionActionType, { object: keep("INTERACTION") }),
  SEND_EVENT: { object: keep("EVENT") },
  SET_VARIABLE: { object: keep("VARIABLE"), data: FORMULA },
  ...forFamily(types.InteractionXRSessionChangeActionType, { object: keepVoid }),
  ENTER_AR: { object: keepVoid },
  TAKE_SCREENSHOT: {
    object: keep("CAMERA", "VOID"),
    data: fields("customResolution", "resolutionWidth", "resolutionHeight", "transparentBackground"),
  },
  UPLOAD_IMAGE: { object: keep("MATERIAL"), data: fields("color", "opacity", "emission") },
};

/** Stored types may be unknown. */
const getFormat = (type: string): ActionFormat | undefined => FORMATS[type as InteractionActionType];

/**
 * `PLACEMENT` is recognized by identity, so the formats that use it must share this one object and
 * not a copy. An action with that format whose object isn't of type "UI" counts as having no data,
 * both when writing and when reading.
 */
function getDataFormat(type: string, object: ObjectReference | undefined): Format | undefined {
  const format = getFormat(type)?.data;
  return format === PLACEMENT && object?.type !== "UI" ? undefined : format;
}

export function serializeAction(
  { type, object, additionalData, delayExp }: InteractionAction,
  lists: NodeLists,
): StoredAction {
  // An action whose type was changed still has the data of its former type.
  const data = { ...getDefaultActionAdditionalData(type, object), ...additionalData };
  // The defaults of the current type fill the gaps. A key that is present but undefined still
  // hides its default, as spreading copies it.
  return {
    version: VERSION,
    delay: delayExp.input,
    type,
    object: serializeInteractionObject(object, lists),
    additionalData: getDataFormat(type, object)?.write(data, lists) ?? null,
  };
}

/** Returns the action, after the one that an older layout implies. `runsOnLoad` is about the interaction's triggers. */
export function deserializeAction(
  stored: StoredAction,
  nodeObjects: Dependencies,
  eventVariables: EventVariableRegistry,
  runsOnLoad: boolean,
): InteractionAction[] {
  // The object has to be read before the data, because its type takes part in choosing the data
  // format.
  const read = (record: StoredAction) => {
    const { type, additionalData } = record;
    const object = deserializeActionObject(record, nodeObjects);
    const data = additionalData && getDataFormat(type, object)?.read(additionalData, nodeObjects);
    // An unknown type still gives an action, though without an object. Leaving it out would shift
    // the positions by which `loadActionReferences` finds its actions.
    return new InteractionAction(type as InteractionActionType, object, data, getDelay(record));
  };
  // An unversioned "ANIMATION_PLAY" with a delay of 2 becomes a stop and a play. The copy differs
  // only in its type, so both have the same object and the delay "2".
  if (restartsAnimation(stored)) return [read({ ...stored, type: "ANIMATION_STOP" }), read(stored)];
  // The variable is set before the event is sent, so the new value comes first in the list of
  // actions.
  if (sendsEventValue(stored))
    return [upgradeEventValue(stored, nodeObjects, eventVariables, runsOnLoad), read(stored)];
  // The type is replaced only after the test for restarting, so an old "ANIMATION_RESUME" turns
  // into a single play without a stop in front.
  return [
    read(
      isUnversioned(stored) && stored.type === "ANIMATION_RESUME"
        ? { ...stored, type: "ANIMATION_PLAY" }
        : stored,
    ),
  ];
}

/** The second pass: fills in other interactions and look-at targets. */
export function loadActionReferences(
  storedActions: readonly StoredAction[],
  actions: readonly InteractionAction[],
  referenceObjects: Dependencies,
): void {
  // Repeats the layout that `deserializeAction` produces, with null for each implied action. A
  // version 1 "SEND_EVENT" followed by a "LOOK_AT" gives null, the event and the look-at, to match
  // three actions. A new upgrade that adds actions there must be counted here too.
  const sources = storedActions.flatMap((stored) =>
    restartsAnimation(stored) || sendsEventValue(stored) ? [null, stored] : [stored],
  );
  // With different lengths the positions can't be relied on, and references could end up on the
  // wrong actions. All actions then stay as the first pass left them.
  if (sources.length !== actions.length) return;
  for (const [index, stored] of sources.entries()) {
    if (stored === null) continue;
    const action = actions[index];
    // An index of 0 is valid, so a missing one is read as -1. The result replaces whatever object
    // the first pass has set.
    if ((stored.object?.nodeReferencyIdx ?? -1) > -1)
      action.object = deserializeActionObject(stored, null, referenceObjects);
    const target = stored.additionalData?.target;
    // Checks for a number because 0 is a usable target too. The other data that the first pass has
    // read, such as the axes, is kept by the spread.
    if (action.type === "LOOK_AT" && typeof target === "number") {
      action.additionalData = {
        ...action.additionalData,
        lookAtTarget: deserializeLookAtTarget(target, referenceObjects),
      };
    }
  }
}

/**
 * Serves both passes: the first has node objects but no reference objects, the second passes null
 * for the former. The filter of the action's type has the last word, and an unknown type gives
 * undefined.
 */
function deserializeActionObject(
  { type, object }: StoredAction,
  nodeObjects: Dependencies | null,
  referenceObjects?: Dependencies,
): ObjectReference | undefined {
  return getFormat(type)?.object(deserializeInteractionObject(object, nodeObjects, referenceObjects));
}

/**
 * The number 2 of an older project becomes "2" and 0 becomes "0", while null and a missing delay
 * become an empty text.
 */
function getDelay({ delay }: StoredAction): string {
  return String(delay ?? "");
}

/**
 * Accepts any stored value: the number 5 becomes the formula "5", and null or undefined an empty
 * one. The expression is interpreted before it is handed out.
 */
function createFormulaData(input: unknown): ActionData {
  const expression = new Expression({ input: String(input ?? "") });
  expression.interpret();
  return { expression };
}

// Older layouts

function isUnversioned({ version }: StoredAction): boolean {
  // A missing version counts as 0.
  return (version ?? 0) < 1;
}

function restartsAnimation(stored: StoredAction): boolean {
  return isUnversioned(stored) && stored.type === "ANIMATION_PLAY";
}

/**
 * Tests for exactly 1. `deserializeAction` and `loadActionReferences` both depend on this answer,
 * so they agree on where an action was added.
 */
function sendsEventValue({ version, type }: StoredAction): boolean {
  return version === 1 && type === "SEND_EVENT";
}

/** The value that was sent with an event goes into the event's variable. A missing event leaves the action empty. */
function upgradeEventValue(
  stored: StoredAction,
  nodeObjects: Dependencies,
  eventVariables: EventVariableRegistry,
  runsOnLoad: boolean,
): InteractionAction {
  const event = getDependency(nodeObjects, stored.object?.nodeDependencyIdx, QeltEvent);
  // The variable is looked up by the event's name, and stays undefined without an event.
  const variable = event && eventVariables.registerVarIfNeeded(event.getName());
  const input = String(stored.additionalData?.eventValue ?? "");
  // For an interaction that runs on load, the variable also holds the value from the start, not
  // just once the action has run.
  if (variable && runsOnLoad) variable.input = input;
  return new InteractionAction(
    "SET_VARIABLE",
    createInteractionPropertyObject("VARIABLE", variable),
    createFormulaData(input),
    getDelay(stored),
  );
}
