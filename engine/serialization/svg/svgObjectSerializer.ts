/*
 * Stores an SVG object as a library node with its shape settings, and its shape data as a separate
 * binary written and read by the helpers. One field table serves both directions for the settings.
 * Reading builds new settings, gives them the shape data, applies the table and only then hands
 * them to the object.
 */
import { SVGObject } from "../../objects/svg/svgObject";
import { SVGObjectSettings, SVGShapesOffsetType } from "../../objects/svg/svgObjectSettings";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import { converted, type Field, plain, readFields, storedField, writeFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { serializeMeshCommon } from "../records/meshCommonRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { deserializeMatrix4, serializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

interface SVGObjectRecord {
  readonly additionalMatrix?: readonly number[];
  readonly shapesSettings?: unknown;
}

/**
 * Property names come first and stored keys last where they differ, so `layerOffset` is stored as
 * "offset". A falsy offset type reads as `visibility`. The texture resolution belongs to the shape
 * data and not to the settings, hence -1 is written when there is no data.
 */
const SHAPES_FIELDS: readonly Field<SVGObjectSettings>[] = [
  plain("layerOffset", "offset"),
  converted(
    "layerOffsetType",
    (type: SVGShapesOffsetType) => type,
    (stored: SVGShapesOffsetType) => stored || SVGShapesOffsetType.visibility,
    "offsetType",
  ),
  plain("curveSegments", "segments"),
  plain("depth"),
  storedField(
    "textureResolution",
    ({ data }) => data?.textureResolution ?? -1,
    (stored: number, { data }) => {
      // Without shape data there is nowhere to put the resolution, and a stored 0 leaves the
      // data's own value alone.
      if (data && stored) data.textureResolution = stored;
    },
  ),
];

export class SVGObjectSerializer extends LibraryObjectSerializer<SVGObject> {
  serialize(
    _tracker: FileStatisticsTracker,
    object: SVGObject,
    serializeBinaryData = true,
    helper = new DataSerializerHelper(),
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    const { settings } = object;
    node.settings = {
      version: 1,
      meshCommon: serializeMeshCommon(object),
      additionalMatrix: serializeMatrix4(object.additionalMatrix),
      settingsId: settings.id,
      shapesSettings: writeFields(SHAPES_FIELDS, settings),
    };
    // The saver refuses a binary without a name.
    if (!settings.data) return { node, binaryDependencies: [] };
    // The helper returns name and blob together; both are added once, which keeps the node's names
    // in step with the returned binaries.
    const binary = helper.serializeSVGShapes(settings.data, serializeBinaryData);
    node.binaryDependencies.push(binary.binaryDependencyFileName);
    return { node, binaryDependencies: [binary.binaryDependencyPromiseBlob] };
  }

  deserialize(
    node: LibraryObjectNode,
    object: SVGObject,
    binaries: Binaries = [],
    _nodeDependencies?: Dependencies,
    helper = new DataDeserializerHelper(),
  ): void {
    // A node may lack settings altogether. The empty object then leaves the matrix as it is and
    // the table without stored values.
    const { additionalMatrix, shapesSettings } = (node.settings ?? {}) as SVGObjectRecord;
    deserializeLibraryObject(object, node);
    if (additionalMatrix) deserializeMatrix4(object.additionalMatrix, additionalMatrix);
    const settings = new SVGObjectSettings();
    // Has to come before `readFields`, since the texture resolution is written into this data and
    // would be dropped if it were still unset.
    settings.data = helper.deserializeSVGShapes(node.name, node.binaryDependencies, binaries);
    object.setSettings(readFields(SHAPES_FIELDS, shapesSettings, settings));
    deserializeUVMapping(object, node);
  }

  makeInstance(id: string, settings?: SVGObjectSettings | null, instanceId?: string | null): SVGObject {
    // Turns null into undefined, because only undefined makes a default parameter apply.
    return new SVGObject(settings ?? undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): SVGObjectSettings {
    return new SVGObjectSettings(id);
  }
}
