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

const WITH_SUB_OBJECT: readonly InteractionTriggerType[] = [
  "ON_CLICK",
  "ON_MOUSE_ENTER",
  "ON_MOUSE_EXIT",
  "WHILE_HOVERING",
];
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
  const keepObject = keep(...(interactionTriggerDefaults[type]?.allowedTypes ?? []));
  return new InteractionTrigger(
    type,
    keepObject(deserializeInteractionObject(object, nodeObjects)),
    WITH_SUB_OBJECT.includes(type)
      ? keepSubObject(deserializeInteractionObject(subObject, nodeObjects))
      : null,
  );
}
