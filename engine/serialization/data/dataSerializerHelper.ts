import type { Matrix4 } from "../../core/math";
import type { DataSet } from "../../expressions/dataSet";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import type { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { HDRImage } from "../../materials/environment/hdrImage";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { SVGShapes } from "../../objects/svg/svgShapes";
import type { HDRImageTexture } from "../../textures/hdr/hdrImageTexture";
import { ORIGINAL_SIZE, type QeltTexture } from "../../textures/qeltTexture";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import { ImageTexture } from "../../textures/still/imageTexture";
import type { QeltFont } from "../../ui/model/qeltFont";
import { type SerializedGeometry, serialize } from "../geometry/geometryFormat";
import { type PrimitiveRecord, serializePlacement } from "../geometry/primitiveRecord";
import { getOrAddDependencyIndex, type NodeRecord } from "../nodeRecord";
import { writeFields } from "../records/fieldTable";
import { serializeMaterialList } from "../records/materialListRecord";
import { FILTER_FIELDS, SLOT_MAPPING_FIELDS, type TextureSlotRecord } from "../records/textureSlotRecord";
import type { PendingBinary } from "../serializer";
import type { FileStatisticsTracker } from "./fileStatisticsTracker";

const JPEG_QUALITY = 0.8;

export interface GeometryRequest {
  readonly tracker: FileStatisticsTracker;
  readonly geometry: QeltBufferGeometry | StructuredGeometry;
  /** The node that is being built, whose lists are appended to. */
  readonly parentObject: NodeRecord;
  /** For the statistics. */
  readonly parentObjectName: string;
  /** The placement of the primitive. */
  readonly matrix?: Matrix4;
  readonly serializeBinaryData?: boolean;
}

export interface GeometryResult {
  readonly primitive: PrimitiveRecord;
  readonly geometryBinData: Blob | null;
}

export interface BinaryResult {
  /** The id of the asset. The saver replaces it by the hash of the bytes. */
  readonly binaryDependencyFileName: string;
  readonly binaryDependencyPromiseBlob: PendingBinary;
}

/** Writes what nodes share or keep in binaries. It lives for one save, in which it encodes each geometry once. */
export class DataSerializerHelper {
  /** Whether images are written at their chosen resolution, in place of the files they were made from. */
  resizeTextures = false;
  /** By object: a save renames geometries to their hashes, so after an edit two different ones can have one id. */
  private readonly serializedGeometriesCache = new Map<GeometryRequest["geometry"], SerializedGeometry>();

  serializeGeometry(request: GeometryRequest): GeometryResult {
    const { tracker, geometry, parentObject, serializeBinaryData = true } = request;
    const id = geometry.getDatabaseId();
    let serialized = this.serializedGeometriesCache.get(geometry);
    if (!serialized || (serializeBinaryData && !serialized.bin)) {
      const buffer =
        geometry instanceof StructuredGeometry ? structuredGeometryToBuffer(geometry, id) : geometry;
      serialized = serialize(buffer, serializeBinaryData);
      this.serializedGeometriesCache.set(geometry, serialized);
      tracker.geometries.push([request.parentObjectName, serialized.bin?.size ?? 0]);
    }
    const { jsonObject, bin } = serialized;
    const binNodeDependencyIdx = parentObject.binaryDependencies.push(id) - 1;
    // Only the records of morph targets have arrays, which uses must not share.
    const record = jsonObject.morphTargetCount ? structuredClone(jsonObject) : jsonObject;
    return {
      primitive: { ...serializePlacement(request.matrix), geometry: { ...record, binNodeDependencyIdx } },
      geometryBinData: bin,
    };
  }

  serializeGeometryAndMaterial(
    request: GeometryRequest,
    activeMaterial: MaterialInterface | null,
    materialsList: readonly MaterialInterface[],
  ): GeometryResult {
    const materials = serializeMaterialList(
      activeMaterial,
      materialsList,
      request.parentObject.nodeDependencies,
    );
    const { primitive, geometryBinData } = this.serializeGeometry(request);
    return { primitive: { ...primitive, ...materials }, geometryBinData };
  }

  /** Adds the slot's texture to the dependencies of the parent node. */
  serializeTextureConfig(config: TextureConfig, parent: NodeRecord, uvType: UV_TYPE): TextureSlotRecord {
    const { texture } = config;
    return {
      version: 2,
      imageDependencyIdx: getOrAddDependencyIndex(texture, parent.nodeDependencies),
      wrapping: config.wrapping,
      uv: uvType,
      mapping: writeFields(SLOT_MAPPING_FIELDS, config.mapping),
      ...(texture?.canHaveFilters() && { postprocessing: writeFields(FILTER_FIELDS, config.filters) }),
    };
  }

  serializeTexture(texture: QeltTexture, serializeBinaryData = true): BinaryResult {
    return createResult(texture, serializeBinaryData, async () => {
      const { resolution } = texture;
      const isResized =
        this.resizeTextures && resolution !== ORIGINAL_SIZE && texture instanceof ImageTexture;
      return isResized && (await canDecode(texture))
        ? texture.getRescaledBlob(resolution, JPEG_QUALITY)
        : texture.getBlob();
    });
  }

  serializeHdrImage(hdr: HDRImage | HDRImageTexture, serializeBinaryData = true): BinaryResult {
    return createResult(hdr, serializeBinaryData, async () => {
      const original = hdr.getBlob();
      const rescaled = this.resizeTextures && (await canDecode(hdr)) ? await hdr.getRescaledBlob() : null;
      return rescaled && (hdr.resolution !== ORIGINAL_SIZE || rescaled.size < original.size)
        ? rescaled
        : original;
    });
  }

  serializeFont(font: QeltFont, serializeBinaryData = true): BinaryResult {
    return createResult(font, serializeBinaryData, () => font.getBlob());
  }

  serializeSVGShapes(shapes: SVGShapes, serializeBinaryData = true): BinaryResult {
    return createResult({ getDatabaseId: () => shapes.id }, serializeBinaryData, async () =>
      shapes.getBlob(),
    );
  }

  serializeDataSet(dataSet: DataSet): Blob {
    return new Blob([dataSet.toCsvString()], { type: "application/json" });
  }
}

function createResult(
  asset: { getDatabaseId(): string },
  serializeBinaryData: boolean,
  getBlob: () => Promise<Blob | null>,
): BinaryResult {
  return {
    binaryDependencyFileName: asset.getDatabaseId(),
    binaryDependencyPromiseBlob: serializeBinaryData ? getBlob() : null,
  };
}

/** An image that can't be decoded can't be resized either. Its file is then saved as it came. */
function canDecode(image: { load(): Promise<void> }): Promise<boolean> {
  return image.load().then(
    () => true,
    () => false,
  );
}
