/*
 * Builds PBR materials and their textures from the materials of a glTF file. A material is read in
 * layers: the metallic-roughness values, then either specular-glossiness or the other extensions,
 * then the maps that both share, and last the unlit case and the flags. Later steps read or
 * replace what earlier ones set, so the order counts. Materials and textures are kept by index and
 * shared between the meshes that use them. Conversions that need loaded images are handed to the
 * import context and may end after the material was returned.
 */
import { Vector3 } from "../../core/math";
import { html } from "../../core/page/html";
import { getOrAdd } from "../../core/values/getOrAdd";
import { GAMMA, MILLIMETERS_PER_UNIT, SamplerWrap } from "../../formats/gltf/constants";
import type { GltfMaterial, GltfSpecularGlossiness, GltfTextureInfo } from "../../formats/gltf/gltfJson";
import { AlphaMode } from "../../materials/materialEnums";
import { MaterialPBR } from "../../materials/materialPbr";
import {
  convertSpecGlossTexturesToMetalRough,
  convertSpecGlossToMetalRough,
} from "../../textures/image/specGloss";
import { type TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import type { ImageTexture } from "../../textures/still/imageTexture";
import type { ImportContext } from "../model/importerBase";
import { numberOr } from "./gltfAccessors";
import type { GltfFile } from "./gltfFile";

/**
 * The default of the factors. It has four numbers, so that the alpha at index 3 is 1 as well.
 */
const WHITE = [1, 1, 1, 1];

/**
 * The key may be undefined, since a sampler needn't state its modes. What isn't listed here
 * becomes REPEAT in fillSlot.
 */
const WRAP_MODES = new Map<number | undefined, WrapMode>([
  [SamplerWrap.CLAMP, WrapMode.CLAMP],
  [SamplerWrap.MIRRORED_REPEAT, WrapMode.MIRRORED_REPEAT],
]);

/** Without a mode a material is opaque: the alpha of its image is often leftover data. */
const usesAlpha = (alphaMode: GltfMaterial["alphaMode"]) => alphaMode === "BLEND" || alphaMode === "MASK";
/** The factors of a file are linear, and may be rounded to just below 0. */
export const toDisplayColor = (linear: readonly number[]) =>
  new Vector3().fromArray([0, 1, 2].map((i) => Math.max(numberOr(linear[i], 1), 0) ** (1 / GAMMA)));

/** Creates materials and textures when they are first asked for, so that unused variants cost no decoding. */
export class GltfMaterials {
  /**
   * By index in the file: primitives with the same material index get the same instance, so a
   * change to it shows on all of them.
   */
  private readonly materials = new Map<number, MaterialPBR>();
  /**
   * By image and not by texture, so that two textures which differ only in their sampler share
   * one. Wrapping and transform therefore belong to the slot of a material.
   */
  private readonly texturesByImage = new Map<number, ImageTexture>();

  constructor(
    private readonly file: GltfFile,
    private readonly context: ImportContext,
  ) {}

  get(index: number | undefined): MaterialPBR | null {
    // A missing index is looked up as -1 and finds nothing, as does one past the end; both give
    // null. Once a source is found the index must be a number, on which the cast below relies.
    const source = this.file.json.materials?.[index ?? -1];
    return source
      ? getOrAdd(this.materials, index as number, () => this.qeltMaterialFromGltfMaterial(source))
      : null;
  }

  private qeltMaterialFromGltfMaterial(source: GltfMaterial): MaterialPBR {
    const specularGlossiness = source.extensions?.KHR_materials_pbrSpecularGlossiness;
    const material = new MaterialPBR();
    if (source.name) material.setName(String(source.name));
    // Without a factor the multiplier keeps the default of its class, so an emissive texture alone
    // doesn't make a material glow.
    if (source.emissiveFactor) {
      material.emissionColor = toDisplayColor(source.emissiveFactor);
      material.emissionMultiplier = 1;
    }
    // This has to come first, also for specular-glossiness, which then replaces the factors set
    // here.
    this.readMetallicRoughness(material, source);
    if (specularGlossiness) this.readSpecularGlossiness(material, specularGlossiness, source);
    else this.readExtensions(material, source);

    material.ambientOcclusionMultiplier = numberOr(source.occlusionTexture?.strength, 1);
    material.normalScaleExp.cachedValue = numberOr(source.normalTexture?.scale, 1);
    this.fillSlot(material.normalConfig, source.normalTexture);
    this.fillSlot(material.ambientOcclusionConfig, source.occlusionTexture);
    if (source.emissiveTexture) material.emissionConfig.colorValue = material.emissionColor;
    this.fillSlot(material.emissionConfig, source.emissiveTexture);
    // The images of specular-glossiness come later, into slots that an unlit material leaves empty.
    if (source.extensions?.KHR_materials_unlit && !specularGlossiness) makeUnlit(material);
    // Tinted glass with a thickness is the surface of a body. Its backs, drawn too, would absorb all light from afar.
    const isTinted = Math.min(...material.refractAbsorptionColor.toArray()) < 1;
    // These values come from readExtensions. An attenuation colour of [0.5, 1, 1] with a distance,
    // a transmission of 1 and a thickness of 0.01 make a tinted body, which stays single-sided
    // even if doubleSided is true.
    const isTintedBody = isTinted && material.refract > 0 && material.thicknessValue > 0;
    if (source.doubleSided !== undefined) material.doubleSided = source.doubleSided === true && !isTintedBody;
    // An opaque material gets BLEND as well. What keeps it opaque is its opacity of 1, and that
    // its alpha never reaches the opacity slot.
    material.alphaMode = source.alphaMode === "MASK" ? AlphaMode.MASK : AlphaMode.BLEND;
    material.alphaCutoff = numberOr(source.alphaCutoff, material.alphaCutoff);
    return material;
  }

  private readMetallicRoughness(
    material: MaterialPBR,
    { pbrMetallicRoughness: pbr = {}, alphaMode }: GltfMaterial,
  ): void {
    const { baseColorFactor = WHITE } = pbr;
    material.baseColor = toDisplayColor(baseColorFactor);
    // A factor of [1, 1, 1, 0.3] gives an opacity of 0.3 with BLEND or MASK, but 1 without a mode.
    material.opacityExp.cachedValue = usesAlpha(alphaMode) ? baseColorFactor[3] : 1;
    // Both default to 1, as in the glTF standard, so a material that says nothing is a rough
    // metal.
    material.metalnessValueExp.cachedValue = pbr.metallicFactor ?? 1;
    material.roughnessValueExp.cachedValue = pbr.roughnessFactor ?? 1;
    if (pbr.baseColorTexture) material.colorConfig.colorValue = material.baseColor;
    const texture = this.fillSlot(material.colorConfig, pbr.baseColorTexture);
    if (texture && usesAlpha(alphaMode)) {
      const slot = material.colorConfig.clone(); // an unlit material empties its own
      // Only an image with some transparency gets into the opacity slot, and the copy takes its
      // transform and wrapping along.
      this.context.ifTransparent(texture, () => material.opacityConfig.copy(slot));
    }
    // glTF packs both into one image, roughness in green and metalness in blue, so two slots get
    // the same texture.
    this.fillSlot(material.metalnessConfig, pbr.metallicRoughnessTexture);
    this.fillSlot(material.roughnessConfig, pbr.metallicRoughnessTexture);
  }

  private readExtensions(material: MaterialPBR, { extensions = {}, doubleSided }: GltfMaterial): void {
    const { KHR_materials_volume: volume, KHR_materials_clearcoat: clearcoat } = extensions;
    material.IOR = numberOr(extensions.KHR_materials_ior?.ior, 1.5);
    material.thicknessValue = numberOr(volume?.thicknessFactor, 0) * MILLIMETERS_PER_UNIT;
    material.refractAbsorptionDepth = numberOr(volume?.attenuationDistance, 0) * MILLIMETERS_PER_UNIT;
    // A missing distance is infinite, and a sheet that shows both sides has no inside.
    const isSheet = doubleSided === true && material.thicknessValue === 0;
    // With a distance of 0.5 and no thickness, a double-sided material is a sheet and stays clear,
    // while a single-sided one absorbs.
    const isAbsorbing = material.refractAbsorptionDepth > 0 && !isSheet;
    // White is still exactly 1 after the conversion, so the later test for a tint below 1 doesn't
    // mistake a clear material for a tinted one.
    material.refractAbsorptionColor = toDisplayColor((isAbsorbing && volume?.attenuationColor) || WHITE);
    this.fillSlot(material.thicknessConfig, volume?.thicknessTexture);
    material.refract = numberOr(extensions.KHR_materials_transmission?.transmissionFactor, 0);
    material.clearcoat = numberOr(clearcoat?.clearcoatFactor, 0);
    material.clearcoatRoughness = numberOr(clearcoat?.clearcoatRoughnessFactor, 0);
  }

  private readSpecularGlossiness(
    material: MaterialPBR,
    source: GltfSpecularGlossiness,
    { alphaMode }: GltfMaterial,
  ): void {
    // The factors are converted at once, without waiting for images. Only the textures follow
    // later, in convert.
    const factors = convertSpecGlossToMetalRough(
      source.diffuseFactor,
      source.specularFactor,
      source.glossinessFactor,
    );
    material.baseColor = toDisplayColor(factors.baseColor.toArray());
    material.opacityExp.cachedValue = usesAlpha(alphaMode) ? factors.opacity : 1;
    material.metalnessValueExp.cachedValue = factors.metallic;
    material.roughnessValueExp.cachedValue = factors.roughness;

    const { diffuseTexture, specularGlossinessTexture } = source;
    const [diffuse, specular] = [
      this.loadTexture(diffuseTexture),
      this.loadTexture(specularGlossinessTexture),
    ];
    const convert = async () => {
      // Both have to be loaded before their blobs and their alpha are asked for. An absent one is
      // skipped here and passed on as null.
      await Promise.all([diffuse?.load(), specular?.load()]);
      const images = await convertSpecGlossTexturesToMetalRough(
        diffuse?.getBlob() ?? null,
        specular?.getBlob() ?? null,
      );
      const base = this.context.createTexture(images.baseColorBlob, "convertedBase");
      const metalRough = this.context.createTexture(images.metallicRoughnessBlob, "convertedMetallnes");
      // When only one of the two images exists, its reference also supplies the transform and
      // wrapping for the other result.
      this.fillSlot(material.colorConfig, diffuseTexture ?? specularGlossinessTexture, base);
      this.fillSlot(material.metalnessConfig, specularGlossinessTexture ?? diffuseTexture, metalRough);
      // The comparison with false matters: without a diffuse image the result is undefined, and
      // the opacity slot stays as it is.
      if (diffuse?.hasWhiteAlpha() === false && usesAlpha(alphaMode))
        this.fillSlot(material.opacityConfig, diffuseTexture, base);
      // The extension keeps glossiness in the alpha of this image. Where that is white throughout,
      // the factor already says everything and no roughness map is needed.
      if (specular?.hasWhiteAlpha() === false)
        this.fillSlot(material.roughnessConfig, specularGlossinessTexture, metalRough);
    };
    // The method can't wait, because get returns its material synchronously. So the running
    // promise goes to the context.
    if (diffuse || specular) this.context.addImageWork(convert());
  }

  /** Gives a slot the texture of a reference, or another one in its place, with its transform and wrapping. */
  private fillSlot(
    slot: TextureConfig,
    info: GltfTextureInfo | undefined,
    texture = this.loadTexture(info),
  ): ImageTexture | null {
    // The slot stays untouched without a reference, even if a texture was passed.
    if (!info) return null;
    const { extensionsUsed, textures, samplers } = this.file.json;
    const transform = info.extensions?.KHR_texture_transform;
    // A transform counts only when the file also declares the extension, as the standard demands.
    if (transform && extensionsUsed?.includes("KHR_texture_transform")) {
      const { offset = [0, 0], scale = [1, 1], rotation = 0 } = transform;
      const { mapping } = slot;
      mapping.offsetXExp.cachedValue = offset[0];
      mapping.offsetYExp.cachedValue = offset[1];
      mapping.repeatXExp.cachedValue = scale[0];
      mapping.repeatYExp.cachedValue = scale[1];
      mapping.rotationExp.cachedValue = rotation;
    }
    // A slot has one mode for both directions; where they differ, repeating does the least harm.
    const { wrapS, wrapT } = samplers?.[textures?.[info.index]?.sampler ?? -1] ?? {};
    // Two missing modes are equal too and give REPEAT, the default of glTF. When they differ, the
    // slot keeps the mode it has.
    if (wrapS === wrapT) slot.wrapping = WRAP_MODES.get(wrapS) ?? WrapMode.REPEAT;
    // A null is stored as well, so a missing image empties the slot.
    slot.texture = texture;
    return texture;
  }

  /** One texture per image; null when the image is missing. */
  private loadTexture(info: GltfTextureInfo | undefined): ImageTexture | null {
    const { source, extensions } = this.file.json.textures?.[info?.index ?? -1] ?? {};
    // The WebP or AVIF image goes first, as the plain source beside it is meant as a fallback.
    // With a source of 9 and a WebP source of 0, image 0 is used.
    const image =
      extensions?.EXT_texture_webp?.source ?? extensions?.EXT_texture_avif?.source ?? source ?? -1;
    const file = this.file.imageFiles[image];
    // Only a texture without a source that can be read gets this far with extensions. The first of
    // them is named in the warning.
    const [unread] = image === -1 ? Object.keys(extensions ?? {}) : [];
    if (unread) this.context.warnings.add(html`Images that need ${unread} are left out.`);
    if (!file) return null;
    return getOrAdd(this.texturesByImage, image, () => this.context.createTexture(file.blob, file.name));
  }
}

/** The colour is emitted, in place of any emission, by a black and rough metal that reflects nothing. */
function makeUnlit(material: MaterialPBR): void {
  // Slot and colour go to the emission before they are emptied below. In the reverse order the
  // material would emit black.
  material.emissionConfig = material.colorConfig;
  material.emissionMultiplier = 1;
  material.emissionColor = material.baseColor;
  material.colorConfig.texture = null;
  material.baseColor = new Vector3();
  material.metalnessValueExp.cachedValue = 1;
  material.roughnessValueExp.cachedValue = 1;
}
