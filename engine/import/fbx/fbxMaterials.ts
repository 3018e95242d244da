/*
 * Builds MaterialPBR objects, with their textures, out of the material objects of an FBX document.
 * The constructor first collects a blob for the usable videos, taken from the embedded content or
 * from a file that the context finds. A later call of `get` walks the children of a material: the
 * relationship picks a slot, the texture fills its wrapping and mapping, and its video leads to
 * the blob. Plain factors come after the textures, because several of them depend on whether a
 * slot has a map. The three maps let materials and slots with the same source share one result.
 */
import { base64ToBlob } from "../../core/files/binary";
import { getExtensionFromFileName, getFileNameFromPath } from "../../core/files/fileNames";
import { getOrAdd } from "../../core/values/getOrAdd";
import type { FbxValue } from "../../formats/fbx/fbxRecord";
import { MaterialPBR } from "../../materials/materialPbr";
import type { ConfigName } from "../../materials/textureSlots";
import { type TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import type { ImageTexture } from "../../textures/still/imageTexture";
import { IMAGE_EXTENSIONS } from "../extensions";
import type { ImportContext } from "../model/importerBase";
import { setMappingFromBottom } from "../model/setMappingFromBottom";
import type { FbxDocument, FbxObject } from "./fbxDocument";

/**
 * Gives the Blob its type. `parseImage` rejects embedded content whose extension has no entry
 * here.
 */
const EMBEDDED_IMAGE_TYPES = new Map([
  ["bmp", "image/bmp"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["png", "image/png"],
  ["tif", "image/tiff"],
]);

/** By the material property that a texture is connected to. */
const SLOTS = new Map<string | undefined, ConfigName>([
  ["DiffuseColor", "colorConfig"],
  ["Maya|baseColor", "colorConfig"],
  ["Maya|TEX_color_map", "colorConfig"],
  ["EmissiveColor", "emissionConfig"],
  ["TransparentColor", "opacityConfig"],
  ["NormalMap", "normalConfig"],
  ["Maya|TEX_normal_map", "normalConfig"],
  ["AOMap", "ambientOcclusionConfig"],
  ["Maya|TEX_ao_map", "ambientOcclusionConfig"],
  ["RoughnessMap", "roughnessConfig"],
  ["Maya|TEX_roughness_map", "roughnessConfig"],
  ["MetallicMap", "metalnessConfig"],
  ["Maya|TEX_metallic_map", "metalnessConfig"],
]);

/**
 * With `||`, an empty relative name falls back to the other one too, not just a missing one.
 */
const getFileName = (video: FbxObject) =>
  video.getString("RelativeFilename") || video.getString("Filename") || "";

/** Creates the materials of a file, and their textures, when they are first asked for. */
export class FbxMaterials {
  /**
   * By file name too, since often only one of the videos with a name embeds the image. Null for one that can't be used.
   */
  private readonly images = new Map<FbxObject | string, Blob | null>();
  /**
   * Keyed by the blob object, so two videos that lead to the same blob share one texture. Wrapping
   * and mapping belong to the slot and can still differ.
   */
  private readonly textures = new Map<Blob, ImageTexture>();
  private readonly materials = new Map<FbxObject, MaterialPBR>();

  constructor(
    document: FbxDocument,
    private readonly context: ImportContext,
  ) {
    this.parseImages(document.getAll("Video"));
  }

  get(source: FbxObject): MaterialPBR {
    return getOrAdd(this.materials, source, () => this.parseMaterial(source));
  }

  private parseImages(videos: readonly FbxObject[]): void {
    const { images, context } = this;
    for (const video of videos) {
      // Text files give strings here and binary data comes as arrays. Numbers and empty parts hold
      // no image, so a video with nothing else counts as not embedded and is left to the second
      // loop.
      const content = video
        .getValues("Content")
        .filter((part) => typeof part !== "number" && typeof part !== "bigint" && part.length > 0);
      if (content.length === 0) continue;
      const image = parseImage(getFileName(video), content);
      // The null is stored as well. It makes `has` true below, so an embedded image that can't be
      // read is reported once and not searched for as a file.
      if (!image) context.unreadableImages.add(getFileNameFromPath(getFileName(video)));
      images.set(video, image).set(getFileName(video), image);
    }
    // This needs a loop of its own, after the first. If a video without content comes before one
    // that embeds the same file name, a single pass would report the file as missing.
    for (const video of videos) {
      const fileName = getFileName(video);
      if (images.has(fileName)) continue;
      const file = context.findFile(fileName);
      // Cuts a Windows path down to its name: "C:\art\wood.png" becomes "wood.png". Without a
      // backslash, `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole name.
      if (!file) context.missingFiles.add(fileName.slice(fileName.lastIndexOf("\\") + 1));
      else if (IMAGE_EXTENSIONS.includes(getExtensionFromFileName(file.name)))
        images.set(fileName, file.blob);
      else context.unreadableImages.add(getFileNameFromPath(file.name));
    }
  }

  private parseMaterial(source: FbxObject): MaterialPBR {
    const material = new MaterialPBR();
    if (source.attrName) material.setName(source.attrName);
    for (const { object, relationship } of source.children) {
      const slot = SLOTS.get(relationship);
      if (slot) this.fillSlot(material[slot], getTexture(object));
      else console.warn("FBXLoader: %s map is not supported, skipping texture.", relationship);
    }
    // A color map that the context finds transparent also serves as the opacity map, unless the
    // file connects one of its own.
    const { colorConfig, opacityConfig } = material;
    if (colorConfig.texture && !opacityConfig.texture)
      this.context.ifTransparent(colorConfig.texture, () => opacityConfig.copy(colorConfig));
    // Has to follow the loop over the children, since it looks at which slots have a texture.
    readFactors(material, source);
    return material;
  }

  private fillSlot(slot: TextureConfig, source: FbxObject | undefined): void {
    // Also ends here for a layered texture without layers, for which `getTexture` returns
    // undefined.
    if (source?.className !== "Texture") return;
    // A missing mode counts as 0, which is repeat.
    slot.wrapping = source.getNumber("WrapModeU") ? WrapMode.CLAMP : WrapMode.REPEAT;
    // Joining and splitting gives the same numbers whether they come apart or in one string: [2,
    // 3, 1] and ["2,3,1"] both end as 2, 3, 1.
    const scaling = source.getProperty("Scaling")?.values.join().split(",").map(Number);
    // A factor that is 0 or not a number becomes 1. The mapping is set before the image is looked
    // up, so the slot has it even if no image is found.
    setMappingFromBottom(
      slot,
      scaling?.map((factor) => factor || 1),
      source.getVector("Translation")?.toArray(),
    );
    const [video] = source.getChildren("Video");
    // The video's own image comes first. Where that is null or absent, the entry under the file
    // name can still supply one from another video or from a file.
    const blob = video && (this.images.get(video) ?? this.images.get(getFileName(video)));
    if (!blob) return;
    // The texture takes its name from the first texture object that asks for this blob.
    const texture = getOrAdd(this.textures, blob, () => this.context.createTexture(blob, source.attrName));
    slot.texture = texture;
  }
}

/** Text files hold an image as Base64, in one string or several. */
function parseImage(fileName: string, content: readonly FbxValue[]): Blob | null {
  const extension = getExtensionFromFileName(fileName);
  const type = EMBEDDED_IMAGE_TYPES.get(extension);
  if (!type) {
    console.warn(`FBXLoader: Image type ${extension} is not supported.`);
    return null;
  }
  // Base64 that can't be decoded costs this one image, not the whole import. Strings are decoded
  // one by one, and the Blob joins the parts in order.
  try {
    return new Blob(
      content.map((part) => (typeof part === "string" ? base64ToBlob(part) : (part as BlobPart))),
      { type },
    );
  } catch (error) {
    console.warn(`The embedded image ${fileName} is left out:`, error);
    return null;
  }
}

function getTexture(object: FbxObject): FbxObject | undefined {
  if (object.className !== "LayeredTexture") return object;
  console.warn("FBXLoader: Layered textures are not supported. Only the first layer is used.");
  return object.children[0]?.object;
}

function readFactors(material: MaterialPBR, source: FbxObject): void {
  // The property is used as a color only if one of its two types says so. "Diffuse" takes
  // precedence, and without either the material keeps its own base color.
  const diffuse = source.getProperty("DiffuseColor");
  const isColor = diffuse?.type === "Color" || diffuse?.type2 === "Color";
  const color = source.getVector("Diffuse") ?? (isColor && source.getVector("DiffuseColor"));
  if (color) material.baseColor = color;
  const emissive =
    source.getVector("Emissive") ??
    (source.getProperty("EmissiveColor")?.type === "Color" && source.getVector("EmissiveColor"));
  if (emissive) material.emissionColor = emissive;

  // A map is multiplied by its factor, so it needs one even where the file gives none.
  const oneWith = ({ texture }: TextureConfig) => (texture ? 1 : undefined);
  /** Maya ignores a value whose map is in use. */
  const getMayaNumber = (name: string) =>
    source.getNumber(`Maya|use_${name}_map`) ? 1 : source.getNumber(`Maya|${name}`);
  // An explicit factor wins over the Maya property. If Maya uses a map, the result is 1, which
  // leaves the values of the map unchanged.
  const roughness = source.getNumber("RoughnessFactor") ?? getMayaNumber("roughness");
  const metalness = source.getNumber("MetallicFactor") ?? getMayaNumber("metallic");
  const isLambert = source.getString("ShadingModel")?.toLowerCase() === "lambert";
  // Undefined leaves the material's own value in place, while 0 is a real value and is set. An
  // emissive color without a factor gets 1. A Lambert material without a roughness gets 1 even if
  // it has no map.
  const factors = [
    [material.opacityExp, source.getNumber("Opacity")],
    [material.emissionMultiplierExp, source.getNumber("EmissiveFactor") ?? (emissive ? 1 : undefined)],
    [material.normalScaleExp, source.getNumber("NormalFactor") ?? oneWith(material.normalConfig)],
    [material.roughnessValueExp, roughness ?? (isLambert ? 1 : oneWith(material.roughnessConfig))],
    [material.metalnessValueExp, metalness ?? oneWith(material.metalnessConfig)],
  ] as const;
  for (const [expression, value] of factors) if (value !== undefined) expression.cachedValue = value;
  if (material.ambientOcclusionConfig.texture) material.ambientOcclusionMultiplier = 1;
}
