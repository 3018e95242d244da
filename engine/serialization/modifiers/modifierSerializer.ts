/*
 * Carries out the reading and writing that modifier kinds share, driven by the format each
 * subclass supplies. Writing builds the library node first and then its settings from the two
 * field tables. Reading goes through the same tables in the opposite direction: the settings
 * fields fill a copy, the object fields act on the object, and the copy is assigned at the end.
 * The helpers below build fields for those tables and settle whether a missing key is an error.
 */
import { Matrix4 } from "../../core/math";
import { setHandleMatrix } from "../../modifiers/handles";
import type { Modifier } from "../../modifiers/modifier";
import type { Selectable } from "../../scene/handles/selectable";
import type { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import {
  type Field,
  group,
  readFields,
  type StoredRecord,
  storedField,
  writeFields,
} from "../records/fieldTable";
import { getRequired } from "../records/getRequired";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import {
  deserializeMeshCommon,
  type MeshCommonRecord,
  serializeMeshCommon,
} from "../records/meshCommonRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { deserializeMatrix4, serializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

/** What differs between the kinds. The keys of both tables follow "meshCommon" and "settingsId" in the node's `settings`. */
export interface ModifierFormat<Kind extends Modifier> {
  readonly object: new (
    settings?: Kind["settings"],
    name?: string,
    id?: string,
    instanceId?: string | null,
  ) => Kind;
  readonly settings: new (id?: string) => Kind["settings"];
  /** Read into a copy of the settings, so that they change once. */
  readonly fields: readonly Field<Kind["settings"]>[];
  /** What the object holds itself, such as the place of its handle. */
  readonly objectFields?: readonly Field<Kind, LibraryObjectNode>[];
}

export abstract class ModifierSerializer<Kind extends Modifier> extends LibraryObjectSerializer<Kind> {
  protected abstract readonly format: ModifierFormat<Kind>;

  serialize(
    _tracker: FileStatisticsTracker,
    object: Kind,
    _serializeBinaryData?: boolean,
    _helper?: DataSerializerHelper,
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    // The node must exist by now, because overrides may consult it: the boolean operator takes the
    // order of its children from the node's dependencies.
    node.settings = this.writeSettings(object, node);
    return { node, binaryDependencies: [] };
  }

  /**
   * Key order follows the order of the spreads. Subclasses may rearrange the result or replace it
   * altogether.
   */
  protected writeSettings(object: Kind, node: LibraryObjectNode): StoredRecord {
    const { fields, objectFields = [] } = this.format;
    return {
      meshCommon: serializeMeshCommon(object),
      settingsId: object.settings.id,
      ...writeFields(fields, object.settings),
      ...writeFields(objectFields, object, node),
    };
  }

  deserialize(
    node: LibraryObjectNode,
    object: Kind,
    _binaries?: Binaries,
    _dependencies?: Dependencies,
  ): void {
    const { fields, objectFields = [] } = this.format;
    // A node without settings counts as an empty record, so a required field reports its missing
    // key by name.
    const record = (node.settings ?? {}) as { meshCommon?: MeshCommonRecord };
    deserializeLibraryObject(object, node);
    deserializeMeshCommon(object, record.meshCommon);
    // A missing required key throws in one of these two reads, before setSettings, so the object
    // never receives half-read settings. Its mesh values may have changed by then.
    const settings = readFields(fields, record, object.getSettings());
    readFields(objectFields, record, object, node);
    object.setSettings(settings);
    deserializeUVMapping(object, node);
  }

  makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind {
    // Turns null into undefined, since only undefined lets a default parameter of the constructor
    // apply.
    return new this.format.object(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): Kind["settings"] {
    return new this.format.settings(id);
  }
}

/** A key that no node lacks: reading throws without it. */
export function required<Target, Saving>({ key, write, read }: Field<Target, Saving>): Field<Target, Saving> {
  return {
    key,
    write,
    read: (record, target, loading) => {
      // Checked before the field's own reader, which may be absent or may let a missing key pass.
      getRequired(record, key);
      read?.(record, target, loading);
    },
  };
}

/** The record of a kind's own values, such as "bevelSettings". */
export function settingsBlock<Settings>(
  key: string,
  fields: readonly Field<NoInfer<Settings>>[],
): Field<Settings> {
  // The identity function makes the nested fields work on the settings themselves: "amount" is
  // nested in the stored record, but not on the object.
  return required(group(key, (settings: Settings) => settings, fields));
}

/** The local matrix of the kind's handle. */
export function helperMatrix<Kind>(getHandle: (object: Kind) => Selectable): Field<Kind> {
  // Takes a function because one format is declared before there is any object, and each modifier
  // has its own handle. A missing key is tolerated unless the field is wrapped in required.
  return storedField<Kind, number[]>(
    "helperMatrix",
    (object) => serializeMatrix4(getHandle(object).getLocalMatrix()),
    (stored, object) => setHandleMatrix(getHandle(object), deserializeMatrix4(new Matrix4(), stored)),
  );
}
