/*
 * Translates materials into glTF, together with the textures, samplers and images that they need.
 * `getMaterialIdx` is the way in; each texture slot then passes through `refer`, `getTextureIdx`
 * and `getImageIdx`, and each kind of entry is looked up before a new one is appended, so shared
 * images are stored once. Everything goes straight into the shared JSON. `imageFiles` is complete
 * only when the last material has been asked for.
 */
import type { NamedBlob } from "../../core/files/files";
import { clamp01 } from "../../core/math/scalars";
import type { GltfJson, GltfMaterial, GltfTextureInfo } from "../../formats/gltf/gltfJson";
import { UV_TYPE } from "../../geometry/geometry";
import type { ExportGltfOptions } from "../exportSettings";
import { type ExportData, getTexture, toTextureFile } from "../model/exportData";
import {
  type ExportMaterialData,
  ExportMaterialDataPBR,
  type ExportTextureConfig,
} from "../model/exportMaterialData";
import { toLinear } from "./camerasAndLights";
import { append, type GltfBuffer } from "./gltfBuffer";

/** Escapes what would make a file name read as another URI. */
export function toUri(fileName: string): string {
  // "50%#1.png" becomes "50%25%231.png". The percent sign has to be escaped too, or a name that
  // contains "%20" would be read as one with a space.
  return fileName.replace(/[%#]/g, encodeURIComponent);
}

/** Writes materials and their images when they are first asked for. glTF allows most factors only from 0 to 1. */
export class GltfMaterialWriter {
  /** Those that aren't embedded. */
  readonly imageFiles: NamedBlob[] = [];
  private readonly materials: ReadonlyMap<string, ExportMaterialData>;
  private readonly materialIndices = new Map<string, number>();
  private readonly imageIndices = new Map<string, number>();

  /** Without a buffer, the images become files of their own. */
  constructor(
    private readonly json: GltfJson,
    private readonly imageBuffer: GltfBuffer | null,
    private readonly data: ExportData,
    private readonly options: ExportGltfOptions,
  ) {
    this.materials = new Map(data.materials.map((material) => [material.id, material]));
  }

  /**
   * An unknown id gives undefined, and the primitive then has the default material of glTF. The
   * list in the JSON is created only for a known material, which is how `getOutputJSON` notices
   * that there are none.
   */
  getMaterialIdx(id: string): number | undefined {
    const material = this.materials.get(id);
    if (material && !this.materialIndices.has(id)) {
      this.json.materials ??= [];
      this.materialIndices.set(id, append(this.json.materials, this.createMaterial(material)));
    }
    return this.materialIndices.get(id);
  }

  private createMaterial(material: ExportMaterialData): GltfMaterial {
    const { name, color, opacity } = material;
    // glTF expects linear colour factors. Opacity is no colour and is only clamped.
    const baseColorFactor = [...toLinear(color), clamp01(opacity)];
    // Other materials have just a colour, so blending follows from their opacity, while a PBR
    // material brings its own alpha mode. Left undefined, the mode is opaque by default.
    if (!(material instanceof ExportMaterialDataPBR))
      return {
        name,
        pbrMetallicRoughness: { baseColorFactor },
        alphaMode: opacity < 1 ? "BLEND" : undefined,
      };

    // glTF has one texture for roughness and metalness together. The roughness slot is taken if it
    // has a texture, else the metallic one.
    const { roughnessConfig, metallicConfig, alphaMode } = material;
    return {
      name,
      pbrMetallicRoughness: {
        baseColorFactor,
        baseColorTexture: this.refer(material.baseColorConfig),
        metallicRoughnessTexture: this.refer(roughnessConfig?.textureId ? roughnessConfig : metallicConfig),
        metallicFactor: clamp01(material.metallicFactor),
        roughnessFactor: clamp01(material.roughnessFactor),
      },
      normalTexture: this.refer(material.normalConfig, { scale: material.normalFactor }),
      emissiveTexture: this.refer(material.emissiveConfig),
      emissiveFactor: toLinear(material.emissiveFactor),
      occlusionTexture: this.refer(material.occlusionConfig, {
        strength: clamp01(material.occlusionFactor),
      }),
      lightmapTexture: this.refer(this.options.lightMap ? material.lightmapConfig : undefined, {
        strength: material.lightmapStrength,
        environmentBaked: this.options.lightMapEnvironmentBaked ?? false,
        srgb: true,
        extensions: undefined,
      }),
      extensions: this.createExtensions(material),
      alphaMode,
      alphaCutoff: alphaMode === "MASK" ? material.alphaCutoff : undefined,
      doubleSided: material.doubleSided,
    };
  }

  private createExtensions(material: ExportMaterialDataPBR): GltfMaterial["extensions"] {
    const { transmissionFactor, thicknessFactor, attenuationDistance, clearcoatFactor } = material;
    const { unitMeters } = this.data.header;
    const extensions: GltfMaterial["extensions"] = {};
    if (transmissionFactor !== 0) {
      extensions.KHR_materials_transmission = { transmissionFactor: clamp01(transmissionFactor) };
      // Below 1, glTF permits only the special value 0, so an index of 0.8 is written as 1.
      extensions.KHR_materials_ior = { ior: Math.max(material.ior, 1) };
    }
    // Volume describes the inside of a body that lets light through, so it needs transmission as
    // well as thickness. Lengths are converted to metres: a thickness of 5 at 0.01 m per unit is
    // written as 0.05. A distance of 0 is left out, which in glTF means infinite, so that nothing
    // is absorbed.
    if (transmissionFactor !== 0 && thicknessFactor !== 0) {
      extensions.KHR_materials_volume = {
        thicknessFactor: thicknessFactor * unitMeters,
        thicknessTexture: this.refer(material.thicknessConfig),
        ...(attenuationDistance !== 0 && {
          attenuationDistance: attenuationDistance * unitMeters,
          attenuationColor: toLinear(material.attenuationColor),
        }),
      };
    }
    if (clearcoatFactor !== 0) {
      const clearcoatRoughnessFactor = clamp01(material.clearcoatRoughnessFactor);
      extensions.KHR_materials_clearcoat = { clearcoatFactor, clearcoatRoughnessFactor };
    }
    return extensions;
  }

  /** The engine maps textures exactly as `KHR_texture_transform` does. */
  private refer<More extends object>(
    slot?: ExportTextureConfig,
    more?: More,
  ): (GltfTextureInfo & More) | undefined {
    if (!slot?.textureId) return undefined;
    const { offset, scale, rotation } = slot;
    // `more` comes last and can replace what stands before it: the lightmap passes undefined
    // `extensions` and so gets no texture transform. Offset and scale are copied, so the JSON
    // shares no arrays with the material.
    return {
      index: this.getTextureIdx(slot),
      extensions: { KHR_texture_transform: { offset: [...offset], scale: [...scale], rotation } },
      texCoord: slot.uv === UV_TYPE.TEXCOORD1 ? 1 : 0,
      ...(more as More),
    };
  }

  private getTextureIdx({ textureId, textureWrap: wrap }: ExportTextureConfig): number {
    const { json } = this;
    const source = this.getImageIdx(textureId);
    json.samplers ??= [];
    json.textures ??= [];
    // Comparing `wrapS` is enough, since each sampler is written with the same value for both
    // directions.
    let sampler = json.samplers.findIndex(({ wrapS }) => wrapS === wrap);
    if (sampler < 0) sampler = append(json.samplers, { wrapS: wrap, wrapT: wrap });
    // A texture is a pair of image and sampler. One image used with two wrap modes gives two
    // textures but still a single image.
    const index = json.textures.findIndex(
      (texture) => texture.source === source && texture.sampler === sampler,
    );
    return index < 0 ? append(json.textures, { sampler, source }) : index;
  }

  private getImageIdx(textureId: string): number {
    const known = this.imageIndices.get(textureId);
    // Index 0 is valid, so a plain truth test would write the first image again.
    if (known !== undefined) return known;
    const texture = getTexture(this.data.textures, textureId);
    const file = toTextureFile(texture);
    if (!this.imageBuffer) this.imageFiles.push(file);
    // An image has either a buffer view or a URI, never both. An embedded one has no file name to
    // tell its format, so glTF requires the MIME type there.
    const place = this.imageBuffer
      ? { bufferView: this.imageBuffer.addFile(file.blob) }
      : { uri: toUri(file.name) };
    this.json.images ??= [];
    const index = append(this.json.images, { ...place, mimeType: texture.mimeType });
    this.imageIndices.set(textureId, index);
    return index;
  }
}
