/*
 * Converts a 3D text to a node and back. FIELDS drives both directions for the values that map key
 * by key, while mesh, materials, font and bevel have steps of their own. The font's data travels
 * beside the node: the settings hold an index, the node holds the name, and the result holds the
 * promise of the blob. On loading, the record goes through upgrade first, so the steps after it
 * deal with a single layout. The values are then collected in new settings, which the text takes
 * over in one call.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { Text3D } from "../../objects/text/text3D";
import { Text3DSettings, type TextBevel } from "../../objects/text/text3DSettings";
import { DEFAULT_FONTS } from "../../ui/model/qeltFont";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import { converted, type Field, inline, plain, readFields, writeFields } from "../records/fieldTable";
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
import {
  deserializeMeshCommon,
  type MeshCommonRecord,
  serializeMeshCommon,
} from "../records/meshCommonRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { serializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";
import { IndexToTextHeight, TextHeightToIndex } from "../ui/styleFields";

/**
 * Written into each node and compared in upgrade. Nodes up to 1 lack the matrix and nodes up to 2
 * lack bevelSettings; later ones differ from the current layout at most in a missing font size.
 */
const VERSION = 5;
/** Of nodes that store none. */
const OLD_FONT_SIZE = 100;

/**
 * Covers nodes of all versions at once, which is why each key is optional. Only upgrade and
 * composeOldMatrix read the keys of the old transform and bevel.
 */
interface TextRecord extends MaterialListRecord {
  readonly version?: number;
  readonly meshCommon?: MeshCommonRecord;
  readonly fontSize?: number;
  readonly fontFamily?: string;
  readonly weight?: string;
  readonly fontDependencyIdx?: number;
  readonly bevelSettings?: TextBevel;
  /** The URL of the font, from before fonts were binaries. */
  readonly fontPath?: string;
  // Up to version 1, in place of the matrix
  readonly position?: readonly number[];
  /**
   * Used for version 1 alone; a node of version 0 loads unrotated even if it has this.
   */
  readonly orientation?: readonly number[];
  readonly scale?: readonly number[];
  // Up to version 2
  readonly bevelEnabled?: boolean;
  readonly bevelSize?: number;
  readonly bevelSegments?: number;
  readonly bevelThickness?: number;
}

/**
 * Lets fields of the nested object stand in a table for the whole settings, so their keys lie
 * beside the others in the node instead of under a key of their own.
 */
const ofObject = (...fields: Field<Text3DSettings["object"]>[]) =>
  inline((settings: Text3DSettings) => settings.object, fields);
const ofFont = (...fields: Field<Text3DSettings["fontSettings"]>[]) =>
  inline((settings: Text3DSettings) => settings.fontSettings, fields);

/**
 * The second name given to a field is its stored key: expressionInput is stored as "text". The
 * matrix is read from an array of numbers, which is also the form that upgrade produces for old
 * nodes.
 */
const FIELDS: readonly Field<Text3DSettings>[] = [
  plain("expressionInput", "text"),
  ...ofObject(plain("curveSegments"), plain("steps"), plain("amount")),
  ...ofFont(plain("fontSize")),
  ...ofObject(plain("contourOffset")),
  ...ofFont(
    plain("distanceX"),
    plain("distanceY"),
    plain("textAlign"),
    converted("textHeight", TextHeightToIndex, IndexToTextHeight),
  ),
  ...ofObject(converted("matrix", serializeMatrix4, (stored: number[]) => new Matrix4().fromArray(stored))),
];

export class Text3DSerializer extends LibraryObjectSerializer<Text3D> {
  /** A text without a font is written without a binary. */
  serialize(
    tracker: FileStatisticsTracker,
    text: Text3D,
    serializeBinaryData = true,
    helper = new DataSerializerHelper(),
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(text, nodeDependencies);
    const { id, font, bevelSettings } = text.settings;
    // Index 0 relies on the font's name being the first entry of node.binaryDependencies, where it
    // is pushed below. -1 stands for no font and goes with the early return.
    node.settings = {
      version: VERSION,
      meshCommon: serializeMeshCommon(text),
      settingsId: id,
      ...writeFields(FIELDS, text.settings),
      fontFamily: font?.getFamilyName() ?? "",
      fontDependencyIdx: font ? 0 : -1,
      weight: font?.getWeight() ?? "",
      ...serializeMaterialList(text.getActiveMaterial(false), text.getMaterialList(), node.nodeDependencies),
      ...(bevelSettings && { bevelSettings }),
    };
    if (!font) return { node, binaryDependencies: [] };

    const { binaryDependencyFileName: name, binaryDependencyPromiseBlob } = helper.serializeFont(
      font,
      serializeBinaryData,
    );
    // The name is recorded even when no blob comes back. The returned list then holds null in its
    // place, so position 0 means the font in both lists.
    node.binaryDependencies.push(name);
    // Counting waits for the blob without delaying the caller, and the blob is passed on
    // unchanged. One that turns out missing counts as 0 bytes.
    const counted = binaryDependencyPromiseBlob?.then((blob) => {
      tracker.fonts.push([name, blob?.size ?? 0]);
      return blob;
    });
    return { node, binaryDependencies: [counted ?? null] };
  }

  deserialize(
    node: LibraryObjectNode,
    text: Text3D,
    binaries: Binaries = [],
    nodeDependencies: Dependencies = [],
    helper = new DataDeserializerHelper(),
  ): void {
    // Takes the settings either as an object or as an array with the object first. Null, undefined
    // or an empty array gives an empty record, which upgrade then treats as version 0.
    const record = upgrade(([node.settings].flat()[0] ?? {}) as TextRecord);
    deserializeLibraryObject(text, node);
    deserializeMeshCommon(text, record.meshCommon);
    applyMaterialList(text, deserializeMaterialList(record, nodeDependencies));

    const { fontFamily = "", weight = "", fontPath, fontDependencyIdx = -1 } = record;
    // A stored URL wins over the binary. Without either, the index is -1.
    const font = fontPath
      ? helper.deserializeFontOld(fontFamily, String(weight), fontPath)
      : helper.deserializeFont(fontFamily, weight, fontDependencyIdx, node.binaryDependencies, binaries);
    // A node without a text reads as an empty one. Starting from new settings keeps values of the
    // text's previous settings from mixing with the stored ones.
    const settings = readFields(FIELDS, { text: "", ...record }, new Text3DSettings());
    settings.font = font ?? DEFAULT_FONTS.openSans;
    settings.bevelSettings = record.bevelSettings ?? null;
    text.setSettings(settings);
    deserializeUVMapping(text, node);
  }

  makeInstance(id: string, settings?: Text3DSettings | null, instanceId?: string | null): Text3D {
    return new Text3D(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): Text3DSettings {
    return new Text3DSettings(id);
  }
}

/** Returns a record in the current layout. */
function upgrade(record: TextRecord): TextRecord {
  // A node without a version counts as 0 and goes through both conversions below.
  const version = record.version ?? 0;
  const { bevelSize: size = 0, bevelSegments: segments = 1, bevelThickness: thickness = 0 } = record;
  // The additions follow the stored keys and so replace them. A font size of 0 counts as missing
  // and becomes 100. For an old node with bevelEnabled and a bevelSize of 2 but nothing else, the
  // bevel is size 2, segments 1, thickness 0; with the switch off it is undefined, which
  // deserialize turns into null.
  return {
    ...record,
    fontSize: record.fontSize || OLD_FONT_SIZE,
    ...(version <= 1 && { matrix: composeOldMatrix(record).toArray() }),
    ...(version <= 2 && {
      contourOffset: 0,
      bevelSettings: record.bevelEnabled ? { size, segments, thickness } : undefined,
    }),
  };
}

/**
 * Missing parts fall back to the origin, no rotation (a quaternion with w = 1) and a scale of 1,
 * so a node with none of them gets the identity matrix.
 */
function composeOldMatrix({ version, position, orientation, scale }: TextRecord): Matrix4 {
  return new Matrix4().compose(
    new Vector3().fromArray(position ?? [0, 0, 0]),
    new Quaternion().fromArray((version === 1 && orientation) || [0, 0, 0, 1]),
    new Vector3().fromArray(scale ?? [1, 1, 1]),
  );
}
