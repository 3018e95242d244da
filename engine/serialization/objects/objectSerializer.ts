import type { Plugin } from "../../scene/plugin/plugin";
import type { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { type Field, readFields, writeFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

/** One key of an object's stored `settings`. Its writer and reader get the whole node too. */
export type ObjectField<Kind> = Field<Kind, LibraryObjectNode>;

/** The serializer of a kind without binaries: the common node, and a table of fields for its `settings`. */
export abstract class ObjectSerializer<Kind extends Plugin> extends LibraryObjectSerializer<Kind> {
  constructor(
    private readonly fields: readonly ObjectField<Kind>[],
    private readonly options = { readsUVMapping: true },
  ) {
    super();
  }

  serialize(
    _tracker: FileStatisticsTracker,
    object: Kind,
    _serializeBinaryData?: boolean,
    _helper?: DataSerializerHelper,
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    node.settings = writeFields(this.fields, object, node);
    return { node, binaryDependencies: [] };
  }

  deserialize(node: LibraryObjectNode, object: Kind): void {
    deserializeLibraryObject(object, node);
    if (this.options.readsUVMapping) deserializeUVMapping(object, node);
    readFields(this.fields, node.settings, object, node);
  }
}
