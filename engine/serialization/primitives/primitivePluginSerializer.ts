/*
 * Turns a parametric primitive into a node and back, driven by the table of fields that each
 * subclass supplies as `format`. Writing stores the parameters, the additional matrix and the
 * materials but no geometry, since the shape is rebuilt from its settings. Reading fills an object
 * that exists already: `makeInstance` creates it, with shared settings if there are some, and
 * `deserialize` then applies the node to it.
 */
import type { PrimitivePluginBaseClass } from "../../objects/primitives/primitivePluginBaseClass";
import type { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import type { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import { type Field, readFields, writeFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import {
  applyMaterialList,
  deserializeMaterialList,
  type MaterialListRecord,
  serializeMaterialList,
} from "../records/materialListRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { deserializeMatrix4, serializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

/** The `settings` of a primitive's node. They have no version: older nodes lack some keys. */
interface PrimitiveNodeSettings extends MaterialListRecord {
  /** Read by the loader, which gives objects with the same id one settings object. */
  readonly settingsId?: string;
  readonly primitiveSettings?: unknown;
  /**
   * When it is missing, the object keeps the matrix it was created with.
   */
  readonly additionalMatrix?: readonly number[];
}

/** What differs between the kinds. */
export interface PrimitiveFormat<Kind extends PrimitivePluginBaseClass> {
  readonly object: new (
    settings?: Kind["settings"],
    name?: string,
    id?: string,
    instanceId?: string | null,
  ) => Kind;
  /**
   * Called without an id for the settings that a record is read into.
   */
  readonly settings: new (id?: string) => Kind["settings"];
  /** The keys of `primitiveSettings` after "computeNormals". One that is missing leaves the default. */
  readonly fields: readonly Field<Kind["settings"]>[];
}

export abstract class PrimitivePluginSerializer<
  Kind extends PrimitivePluginBaseClass,
> extends LibraryObjectSerializer<Kind> {
  /**
   * Subclasses set this in a field initializer, so it is still undefined while the constructor of
   * this class runs.
   */
  protected abstract readonly format: PrimitiveFormat<Kind>;

  /**
   * The unused parameters are there for subclasses that store geometry too, as the square plane
   * does for its decal.
   */
  serialize(
    _tracker: FileStatisticsTracker,
    object: Kind,
    _serializeBinaryData?: boolean,
    _helper?: DataSerializerHelper,
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    node.settings = {
      settingsId: object.settings.id,
      primitiveSettings: this.getPrimitiveNodeSettings(object.settings),
      additionalMatrix: serializeMatrix4(object.additionalMatrix),
      ...serializeMaterialList(
        object.getActiveMaterial(false),
        object.getMaterialList(),
        node.nodeDependencies,
      ),
    } satisfies PrimitiveNodeSettings;
    return { node, binaryDependencies: [] };
  }

  deserialize(
    node: LibraryObjectNode,
    object: Kind,
    _binaries?: Binaries,
    nodeDependencies: Dependencies = [],
    _helper?: DataDeserializerHelper,
  ): void {
    // A node without settings is read as an empty record, so the primitive gets default parameters
    // instead of failing.
    const record = (node.settings ?? {}) as PrimitiveNodeSettings;
    deserializeLibraryObject(object, node);
    applyMaterialList(object, deserializeMaterialList(record, nodeDependencies));
    if (record.additionalMatrix) deserializeMatrix4(object.additionalMatrix, record.additionalMatrix);
    // The settings passed here are new and don't carry the record's `settingsId`. Sharing depends
    // on the settings given to `makeInstance`, which must stay linked after this call.
    object.setSettings(this.getPrimitiveObjectSettings(record.primitiveSettings));
    deserializeUVMapping(object, node);
  }

  getPrimitiveNodeSettings(settings: Kind["settings"]): Record<string, unknown> {
    // "computeNormals" comes first and is not in the field table, so it is written but not read
    // back.
    return { computeNormals: settings.computeNormals, ...writeFields(this.format.fields, settings) };
  }

  /** Returns new settings. They compute normals, whatever the record says. */
  getPrimitiveObjectSettings(record: unknown): Kind["settings"] {
    return readFields(this.format.fields, record, this.makeSettingsInstance());
  }

  makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind {
    // The constructor takes undefined, not null, for absent settings. The name is skipped to reach
    // the id.
    return new this.format.object(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): Kind["settings"] {
    return new this.format.settings(id);
  }
}
