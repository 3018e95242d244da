/*
 * Turns a condition of an interaction into a plain record and back. FORMATS is the centre: by
 * condition type it tells which kinds of object may be kept and how the additional data is stored.
 * Reading takes two passes: deserializeCondition works with the items in the node's own list, and
 * loadConditionReferences follows with the reference list to fill in what points there. Older
 * records are converted during the first pass, so writing deals with the current layout alone.
 */
import { QeltEvent } from "../../core/model/qeltEvent";
import { Expression } from "../../expressions/expression";
import { OPERATOR } from "../../expressions/language/operatorNodes";
import type { ConditionData } from "../../interactions/model/additionalData";
import { InteractionCondition } from "../../interactions/model/interactionCondition";
import * as types from "../../interactions/model/interactionTypes";
import { forFamily, type InteractionConditionType, isOneOf } from "../../interactions/model/interactionTypes";
import {
  createInteractionPropertyObject,
  type ObjectReference,
} from "../../interactions/model/objectReference";
import { type Dependencies, getDependency } from "../nodeRecord";
import type { StoredRecord } from "../records/fieldTable";
import { type DataFormat, itemField, plainFields } from "./dataFormat";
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

export interface StoredCondition {
  /** Missing before 1, which brought `metConditionType`. Version 2 replaced event values by variables. */
  readonly version?: number;
  /**
   * Picks the entry in FORMATS. In records without a version it can also be a name that exists
   * only in UNVERSIONED.
   */
  readonly type: string;
  readonly object?: StoredReference | null;
  readonly additionalData?: StoredRecord | null;
}

interface ConditionFormat {
  /** Without one, the stored reference is ignored. */
  readonly object?: ReferenceFilter;
  /**
   * Without one, null is stored as the additional data, and stored data is ignored when reading.
   */
  readonly data?: DataFormat<ConditionData>;
}

/**
 * Written into each condition. Reading compares the stored number to decide which conversion
 * applies, so a change of the layout needs a new number here and a branch in deserializeCondition.
 */
const VERSION = 2;

const keepObjects = keep("PLUGIN", "PLUGIN_SELECTION", "ALL", "ANY", "SELF");
const PLAY_STATE = plainFields<ConditionData>("metConditionType");

/**
 * A target can be an index into the reference list, which isn't at hand in the first pass. read
 * therefore works without it, and loadConditionReferences reads a numeric target again.
 */
const LOOK_AT: DataFormat<ConditionData> = {
  write: ({ lookat }, lists) => ({ target: serializeLookAtTarget(lookat?.data, lists) }),
  read: ({ target }) => readLookAt(target),
};

/**
 * The type demands an entry for each condition type, even an empty one. The object filters act
 * only when reading; writing stores whatever object the condition has.
 */
const FORMATS: Readonly<Record<InteractionConditionType, ConditionFormat>> = {
  ...forFamily(types.InteractionObjectNodeConditionType, { object: keepVisible }),
  ...forFamily(types.InteractionAnimationConditionType, { object: keep("ANIMATION"), data: PLAY_STATE }),
  ...forFamily(types.InteractionTextureAnimationConditionType, {
    object: keep("TEXTURE_ANIMATION"),
    data: PLAY_STATE,
  }),
  ...forFamily(types.InteractionSoundConditionType, { object: keep("SOUND"), data: PLAY_STATE }),
  ...forFamily(types.InteractionTransformationStateConditionType, {
    object: keepObjects,
    data: itemField("transformation", "TRANSFORMATION_STATE"),
  }),
  ...forFamily(types.InteractionLookAtConditionType, { object: keepObjects, data: LOOK_AT }),
  ...forFamily(types.InteractionHighlightConditionType, { object: keepObjects }),
  ...forFamily(types.InteractionObjectSwitcherConditionType, {
    object: keepSwitcher,
    data: itemField("child", "PLUGIN"),
  }),
  ...forFamily(types.InteractionMaterialSwitcherConditionType, {
    object: keepMaterialOwner,
    data: itemField("material", "MATERIAL"),
  }),
  ...forFamily(types.InteractionCameraConditionType, { object: keep("CAMERA") }),
  ...forFamily(types.InteractionInteractionConditionType, { object: keep("INTERACTION") }),
  ...forFamily(types.InteractionBreakpointConditionType, {
    data: plainFields<ConditionData>("operator", "size"),
  }),
  EXPRESSION: { object: keep("EXPRESSION"), data: plainFields<ConditionData>("input") },
  ...forFamily(types.InteractionXRAvailableConditionType, {}),
  ...forFamily(types.InteractionARAvailableConditionType, {}),
  EVENT_LISTENER: {},
};

/** Stored types may be unknown. */
const getFormat = (type: string): ConditionFormat | undefined => FORMATS[type as InteractionConditionType];

/** What the animation conditions without a version have become, and their `metConditionType`. */
const UNVERSIONED: Partial<Record<string, readonly [InteractionConditionType, boolean]>> = {
  ANIMATION_ACTIVE: ["ANIMATION_STOPPED", false],
  ANIMATION_INACTIVE: ["ANIMATION_STOPPED", true],
  ANIMATION_PLAYING: ["ANIMATION_PLAYING", true],
  ANIMATION_PAUSED: ["ANIMATION_PAUSED", true],
  ANIMATION_FINISHED: ["ANIMATION_FINISHED", true],
};

export function serializeCondition(condition: InteractionCondition, lists: NodeLists): StoredCondition {
  const { type } = condition;
  // For a formula the text is taken from the expression itself, and a condition without an
  // expression stores an empty text.
  const data =
    type === "EXPRESSION" ? { input: condition.getExpressions()[0]?.input ?? "" } : condition.additionalData;
  // The object is written before the data. Both may append to the same lists, so swapping them
  // would change the indexes in saved nodes.
  return {
    version: VERSION,
    type,
    object: serializeInteractionObject(condition.object, lists),
    additionalData: getFormat(type)?.data?.write(data, lists) ?? null,
  };
}

export function deserializeCondition(
  stored: StoredCondition,
  nodeObjects: Dependencies,
  eventVariables: EventVariableRegistry,
): InteractionCondition {
  const { version, type, additionalData } = stored;
  // The version has to be checked because some names are still in use: an ANIMATION_FINISHED
  // without a version always means true, while a later one brings its own metConditionType.
  const upgrade = !version && UNVERSIONED[type];
  if (upgrade) {
    // The object is read under the new type, since a name like ANIMATION_ACTIVE has no entry in
    // FORMATS and its animation would be dropped.
    const [newType, metConditionType] = upgrade;
    return new InteractionCondition(
      newType,
      deserializeConditionObject({ ...stored, type: newType }, nodeObjects),
      { metConditionType },
    );
  }
  // If the event can't be found there is no name to build a formula from, and the condition stays
  // an EVENT_LISTENER.
  if (version === 1 && type === "EVENT_LISTENER") {
    const event = getDependency(nodeObjects, stored.object?.nodeDependencyIdx, QeltEvent);
    if (event) return upgradeEventListener(event.getName(), additionalData ?? {}, eventVariables);
  }
  // Null data, an unknown type or a type without a data format all leave the condition without
  // data of its own, and the constructor deals with that.
  const data = additionalData && getFormat(type)?.data?.read(additionalData, nodeObjects);
  return new InteractionCondition(
    type as InteractionConditionType,
    deserializeConditionObject(stored, nodeObjects),
    data,
  );
}

/** The second pass: fills in other interactions and look-at targets. */
export function loadConditionReferences(
  stored: StoredCondition,
  condition: InteractionCondition,
  referenceObjects: Dependencies,
): void {
  // Index 0 is a valid reference, so a missing index is turned into -1 instead of being tested for
  // truth.
  if ((stored.object?.nodeReferencyIdx ?? -1) > -1)
    condition.object = deserializeConditionObject(stored, null, referenceObjects);
  const target = stored.additionalData?.target;
  // Only a number points into the reference list. A target such as "Pointer" was settled in the
  // first pass and must not be read again.
  if (isOneOf(types.InteractionLookAtConditionType, condition.type) && typeof target === "number") {
    condition.additionalData = readLookAt(target, referenceObjects);
  }
}

function deserializeConditionObject(
  { type, object, additionalData }: StoredCondition,
  nodeObjects: Dependencies | null,
  referenceObjects?: Dependencies,
): ObjectReference | undefined {
  // The filter of the type decides whether the object stays. Undefined means that the stored
  // object can't be used here.
  const reference = getFormat(type)?.object?.(
    deserializeInteractionObject(object, nodeObjects, referenceObjects),
  );
  // The stored reference of a formula names no item; its text lies in the additional data. With
  // the input "count > 2" the reference is rebuilt around a new Expression, and with an empty
  // input it stays as it was read.
  return reference?.type === "EXPRESSION" && additionalData?.input
    ? referToFormula(String(additionalData.input))
    : reference;
}

function readLookAt(target: unknown, referenceObjects?: Dependencies): ConditionData {
  return {
    lookat: createInteractionPropertyObject(
      "LOOK_AT",
      deserializeLookAtTarget(target as StoredLookAtTarget, referenceObjects),
    ),
  };
}

/** A test of an event's value becomes a formula on the variable that takes the value's place. */
function upgradeEventListener(
  eventName: string,
  { status, operator, value }: StoredRecord,
  eventVariables: EventVariableRegistry,
): InteractionCondition {
  // The formula uses the proposed name, but the variable is registered under the event's untrimmed
  // name. Several conditions on one event therefore share one variable.
  const name = eventVariables.proposeName(eventName.trim());
  eventVariables.registerVarIfNeeded(eventName);
  // Text has to be quoted to be a literal in the formula: the value red gives name == "red", while
  // the number 3 is inserted as it is.
  const operand = typeof value === "string" ? `"${value}"` : value;
  // With a status set, the variable alone is the test, and operator and value are ignored.
  const input = status ? name : `${name} ${OPERATOR[operator as types.ConditionOperator]} ${operand}`;
  return new InteractionCondition("EXPRESSION", referToFormula(input));
}

function referToFormula(input: string): ObjectReference {
  return createInteractionPropertyObject("EXPRESSION", new Expression({ input }));
}
