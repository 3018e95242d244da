import type { ItemReferences } from "../../interactions/model/additionalData";
import type { InteractionObjectType } from "../../interactions/model/interactionTypes";
import type { Dependencies } from "../nodeRecord";
import type { StoredRecord } from "../records/fieldTable";
import {
  deserializeInteractionObject,
  keep,
  type NodeLists,
  type StoredReference,
  serializeInteractionObject,
} from "./referenceRecords";

/**
 * How the additional data of some types is stored. A field table fills an object key by key; this builds the data
 * whole or not at all.
 */
export interface DataFormat<Data> {
  write(data: Data, lists: NodeLists): StoredRecord;
  /** Returning nothing gives the part the default data of its type. */
  read(stored: StoredRecord, nodeObjects: Dependencies): Data | undefined;
}

/** Fields that are stored as they are, in this order. */
export function plainFields<Data extends object>(...keys: (keyof Data & string)[]): DataFormat<Data> {
  const pick = (source: object) =>
    Object.fromEntries(keys.map((key) => [key, (source as StoredRecord)[key]]));
  return { write: pick, read: (stored) => pick(stored) as Data };
}

/** A field that refers to an item of one of these kinds. */
export function itemField(
  key: keyof ItemReferences,
  ...kinds: InteractionObjectType[]
): DataFormat<ItemReferences> {
  const filter = keep(...kinds);
  return {
    write: (data, lists) => ({ [key]: serializeInteractionObject(data[key], lists) }),
    read(stored, nodeObjects) {
      const reference = filter(deserializeInteractionObject(stored[key] as StoredReference, nodeObjects));
      return reference && { [key]: reference };
    },
  };
}

/** The fields of several formats in one object. If one of them can't be read, none is. */
export function combine<Data extends object>(...formats: DataFormat<Data>[]): DataFormat<Data> {
  return {
    write: (data, lists) => Object.assign({}, ...formats.map((format) => format.write(data, lists))),
    read(stored, nodeObjects) {
      const parts = formats.map((format) => format.read(stored, nodeObjects));
      return parts.includes(undefined) ? undefined : Object.assign({}, ...parts);
    },
  };
}
