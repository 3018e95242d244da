/*
 * Converts triggers to records and back, with their object and sub-object stored as references
 * into the lists of the interaction's node. Reading resolves both against the node dependencies
 * alone, so triggers need no second pass, then filters them by what the trigger type accepts.
 */
import { interactionTriggerDefaults } from "../../interactions/model/interactionDefaults";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import type { InteractionTriggerType } from "../../interactions/model/interactionTypes";
import type { Dependencies } from "../nodeRecord";
import {
  deserializeInteractionObject,
  keep,
  type NodeLists,
  type StoredReference,
  serializeInteractionObject,
} from "./referenceRecords";

export interface StoredTrigger {
  readonly type: InteractionTriggerType;
  readonly object?: StoredReference | null;
  readonly subObject?: StoredReference | null;
}

/**
 * Only consulted on reading: for a type marked false, a stored sub-object is ignored and the
 * trigger gets null. Being a full Record, it won't compile until a new trigger type has an entry.
 */
const HAS_SUB_OBJECT: Readonly<Record<InteractionTriggerType, boolean>> = {
  ON_LOAD: false,
  ON_CLICK: true,
  ON_MOUSE_ENTER: true,
  ON_MOUSE_EXIT: true,
  ON_EVENT: false,
  ON_UPDATE: false,
  WHILE_DRAGGING: false,
  WHILE_HOVERING: true,
  ON_XR_SESSION_CHANGE: false,
};
const keepSubObject = keep("PLUGIN", "MATERIAL", "ANY");

export function serializeTrigger(
  { type, object, subObject }: InteractionTrigger,
  lists: NodeLists,
): StoredTrigger {
  return {
    type,
    object: serializeInteractionObject(object, lists),
    subObject: serializeInteractionObject(subObject, lists),
  };
}

export function deserializeTrigger(
  { type, object, subObject }: StoredTrigger,
  nodeObjects: Dependencies,
): InteractionTrigger {
  // A type without defaults gets an empty list of kinds, so no object is kept.
  const keepObject = keep(...(interactionTriggerDefaults[type]?.allowedTypes ?? []));
  return new InteractionTrigger(
    type,
    keepObject(deserializeInteractionObject(object, nodeObjects)),
    HAS_SUB_OBJECT[type] ? keepSubObject(deserializeInteractionObject(subObject, nodeObjects)) : null,
  );
}
