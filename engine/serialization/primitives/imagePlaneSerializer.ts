/*
 * Converts image planes from several generations of the file format into square planes with a
 * freshly built material. Up to version 2 the image comes from the material of the node's
 * primitive, and later from a binary that the settings name. Both paths settle the plane's size
 * first and then meet in the same steps for the matrix, the material and the opacity. Only the
 * opacity may have to wait for the image, so that part can finish after reading has returned.
 */
import { SerializationError } from "../../core/files/serializationError";
import { Vector3 } from "../../core/math";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { type CropSettings, SquarePlaneSettings } from "../../objects/primitives/squarePlaneSettings";
import type { QeltTexture } from "../../textures/qeltTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import type { Binaries, Dependencies } from "../nodeRecord";
import { readSwitch } from "../records/fieldTable";
import { deserializeLibraryObject, type LibraryObjectNode } from "../records/libraryObjectNode";
import { deserializeMeshCommon, type MeshCommonRecord } from "../records/meshCommonRecord";
import type { TextureMappingRecord } from "../records/textureSlotRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { deserializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer } from "../serializer";

/** Where the transparency of an image plane comes from. */
export const OpacityTextureType = {
  ALPHA: 0,
  /** White is transparent. */
  WHITE: 1,
  /** Black is transparent. */
  BLACK: 2,
} as const;

/**
 * One shape for the settings of all versions, which is why each member is optional. The version
 * decides which of them are used.
 */
interface ImagePlaneRecord {
  readonly version?: number;
  readonly meshCommon?: MeshCommonRecord;
  readonly activeOpacityTextureIdx?: number;
  readonly emission?: boolean;
  // From version 2 on. In version 3 the size is that of the part that shows.
  readonly width?: number;
  readonly height?: number;
  readonly widthtSegments?: number;
  readonly heightSegments?: number;
  readonly additionalMatrix?: readonly number[];
  // From version 3 on. Before, the image is in the material of the node's primitive.
  readonly imageName?: string;
  readonly imageDependencyIdx?: number;
  /** In version 3. */
  readonly mapping?: TextureMappingRecord;
  /** From version 4 on. */
  readonly cropSettings?: CropSettings;
}

/** Reads the image planes of older projects into square planes, which is what they are then saved as. */
export class ImagePlaneSerializer extends LibraryObjectSerializer<PrimitiveSquarePlane> {
  serialize(): never {
    throw new SerializationError("Image planes are saved as square planes");
  }

  deserialize(
    node: LibraryObjectNode,
    plane: PrimitiveSquarePlane,
    binaries: Binaries = [],
    nodeDependencies: Dependencies = [],
    helper = new DataDeserializerHelper(),
  ): void {
    const record = (node.settings ?? {}) as ImagePlaneRecord;
    // Records without a version are treated as version 0.
    const version = record.version ?? 0;
    deserializeLibraryObject(plane, node);
    deserializeMeshCommon(plane, record.meshCommon);
    const settings = plane.getSettings();
    let image: QeltTexture | null;

    if (version <= 2) {
      const { g, m } = helper.deserializeGeometryAndMaterial(node, binaries, nodeDependencies, this);
      // Only the texture in the colour slot of a physically based material counts. With any other
      // material there is no image, and reading ends with just the common data applied.
      image = m instanceof MaterialPBR ? m.colorConfig.texture : null;
      if (!image) return;
      plane.setActiveMaterial(null, m);
      // Version 2 stores its size. The versions before it don't, so there the size is measured
      // from the old geometry, and without such a geometry the settings keep theirs.
      if (version === 2) readSize(record, settings);
      else if (g instanceof QeltBufferGeometry) measureSize(g, settings);
      plane.setSettings(settings);
    } else {
      settings.roundnessRadius = 0;
      if (version === 3) {
        // Version 3 describes the crop as a texture mapping, which has to be converted into a
        // rectangle.
        const { repeatX, repeatY, offsetX, offsetY } = helper.deserializeTextureMapping(record.mapping ?? {});
        // The stored size covers only the visible part, and dividing by the repeat restores the
        // full image: a width of 100 with repeatX 0.5 becomes 200.
        readSize(record, settings, repeatX, repeatY);
        // The mapping measures its offset from the opposite vertical edge, hence the flip. An
        // offsetY of 0.25 with a repeatY of 0.5 leaves 1 - 0.25 - 0.5 = 0.25 as the y of the crop.
        settings.cropSettings = { x: offsetX, y: 1 - offsetY - repeatY, width: repeatX, height: repeatY };
      } else {
        readSize(record, settings);
        if (record.cropSettings) settings.cropSettings = record.cropSettings;
      }
      plane.setSettings(settings);
      deserializeUVMapping(plane, node);
      const { imageName, imageDependencyIdx } = record;
      image = helper.deserializeImageTexture(
        imageName,
        node.binaryDependencies,
        binaries,
        imageDependencyIdx,
      );
    }

    if (version >= 2 && record.additionalMatrix)
      deserializeMatrix4(plane.additionalMatrix, record.additionalMatrix);
    // Up to version 2 a missing choice means alpha. In later versions it stays undefined, and the
    // opacity slot is then left alone.
    const opacityType =
      record.activeOpacityTextureIdx ?? (version <= 2 ? OpacityTextureType.ALPHA : undefined);
    // Only the newer versions can arrive here without an image. Their plane keeps its size, crop
    // and matrix but gets no material from this method.
    if (!image) return;
    // The material is there at once, so that it joins the library together with the plane.
    const material = createMaterial(image, readSwitch(record.emission, false));
    plane.setActiveMaterial(null, material);
    // Not awaited, as reading is synchronous. The catch keeps a failed load from becoming an
    // unhandled rejection, and the plane keeps its material.
    setOpacity(material, image, opacityType).catch((error) =>
      console.warn(`The image of "${node.name}" failed to load:`, error),
    );
  }

  makeInstance(
    id: string,
    settings?: SquarePlaneSettings | null,
    instanceId?: string | null,
  ): PrimitiveSquarePlane {
    return new PrimitiveSquarePlane(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): SquarePlaneSettings {
    return new SquarePlaneSettings(id);
  }
}

/** The settings ignore a size that is no finite number. */
function readSize(
  record: ImagePlaneRecord,
  settings: SquarePlaneSettings,
  shownWidth = 1,
  shownHeight = 1,
): void {
  // A missing size becomes NaN, which the settings ignore, so they keep their former value. The
  // divisors of 1 leave the stored size unchanged except in version 3.
  settings.width = (record.width ?? Number.NaN) / shownWidth;
  settings.depth = (record.height ?? Number.NaN) / shownHeight;
  settings.widthSegments = record.widthtSegments ?? 1;
  settings.depthSegments = record.heightSegments ?? 1;
}

/**
 * Relies on the vertex order of the old planes: vertex 1 lies across the width from vertex 0, and
 * vertex 4 across the depth. Each vertex takes three numbers, so vertex 4 starts at index 12.
 */
function measureSize({ vertices }: QeltBufferGeometry, settings: SquarePlaneSettings): void {
  const getCorner = (corner: number) => new Vector3().fromArray(vertices, 3 * corner);
  settings.width = getCorner(0).distanceTo(getCorner(1));
  settings.depth = getCorner(0).distanceTo(getCorner(4));
}

/**
 * The image sits in both slots, and the flag decides which one shows. With emission the base
 * colour is black and the multiplier 1, so the plane glows unlit. Without it the base colour is
 * white and the multiplier 0.
 */
function createMaterial(image: QeltTexture, emission: boolean): MaterialPBR {
  const material = new MaterialPBR();
  material.colorConfig.texture = image;
  material.emissionConfig.texture = image;
  material.emissionMultiplier = emission ? 1 : 0;
  material.baseColor = new Vector3().setScalar(emission ? 0 : 1);
  return material;
}

/**
 * White and black are settled before the first await, so their opacity is in place when the call
 * returns. Only alpha waits for the image.
 */
async function setOpacity(
  material: MaterialPBR,
  image: QeltTexture,
  type: number | undefined,
): Promise<void> {
  if (type === OpacityTextureType.WHITE || type === OpacityTextureType.BLACK) {
    material.opacityConfig.texture = image;
    // Opacity is taken from the brightness here. If white is to be transparent, a white pixel must
    // go from 1 to 0, hence the inversion, while black is 0 already.
    material.opacityConfig.filters.invert = type === OpacityTextureType.WHITE;
    material.opacityFromRGB = true;
  } else if (type === OpacityTextureType.ALPHA) {
    // Whether the image has an alpha channel is known only once it has loaded.
    await image.load();
    // An image with white alpha is opaque throughout and needs no opacity texture.
    if (!image.hasWhiteAlpha()) material.opacityConfig.texture = image;
  }
}
