import { limitConcurrency } from "../../core/async/limitConcurrency";
import { ErrorExport } from "../../core/errors";
import { NamedBlob } from "../../core/files/files";
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import { downScaleImageData } from "../../textures/image/downscale";
import {
  createBlobFromImageData,
  encodePixels,
  getImageDataFromCanvasElement,
  getImageDataFromImageElement,
  imageDataHasWhiteAlpha,
  loadImageFromNamedBlob,
} from "../../textures/image/pixelBuffers";
import { type QeltTexture, TextureType } from "../../textures/qeltTexture";
import type { ExportTextureSettings } from "../exportSettings";
import type { ProcessedTexture } from "./exportData";
import type { ExportMaterialData } from "./exportMaterialData";
import {
  JPEG,
  PNG,
  packMaterialTextures,
  type SeparateTexture,
  type TextureOptions,
} from "./packMaterialTextures";
import { replaceWhitespace, toFileName, UniqueNames } from "./uniqueNames";

/** A few images at a time: each may take hundreds of megabytes. They wait for textures that are still being decoded. */
const queueFile = limitConcurrency(4);

/** How far into a JPEG file its EXIF segment is looked for. */
const EXIF_SEARCH_BYTES = 256;

/** Makes an image file for every texture that the materials use, and gives their slots the ids of these files. */
export async function processTextures(
  materials: readonly ExportMaterialData[],
  sources: ReadonlyMap<string, QeltTexture>,
  options: TextureOptions,
): Promise<Map<string, ProcessedTexture>> {
  // One that is still loading would be packed as plain white.
  await Promise.allSettled([...sources.values()].map((texture) => texture.load()));
  const { packed, separate } = await packMaterialTextures(materials, sources, options);

  // Many file systems ignore the case, so one file would replace the other there.
  const names = new UniqueNames(undefined, (name) => name.toLowerCase());
  const process = async (id: string, sourceName: string, getFile: () => Blob | Promise<Blob>) => {
    const name = names.take(replaceWhitespace(toFileName(sourceName)) || "texture");
    const file = await queueFile(async () => prepareFile(new NamedBlob(await getFile(), name), options));
    return [id, { file, mimeType: await getImageBlobMimeType(file), name }] as const;
  };
  const separateFiles = separate.map((entry) =>
    process(entry.id, entry.texture.getName(), () => fetchImage(entry)),
  );
  const packedFiles = [...packed].map(([id, { name, file }]) => process(id, name, () => file));
  return new Map(await Promise.all([...packedFiles, ...separateFiles]));
}

/** The filtered image as PNG or JPEG. */
async function fetchImage({ texture, filters }: SeparateTexture): Promise<Blob> {
  try {
    await texture.load();
    const original = filters.isDefault() && (await getUsableOriginal(texture));
    if (original) return original;
    const filter = { settings: filters, isNormal: false };
    // A GIF would hand over its file, which no 3D format takes.
    if (texture.getType() !== TextureType.GIF) return await texture.getProcessedBlob(filter, null, true);
    const frame = texture.getTextureData(filter) as HTMLCanvasElement;
    return await createBlobFromImageData(getImageDataFromCanvasElement(frame), PNG);
  } catch (error) {
    console.error("Fetching @processTexture", error);
    throw error;
  }
}

/** The texture's own file, if every reader decodes it to the pixels that the scene shows. */
async function getUsableOriginal(texture: QeltTexture): Promise<Blob | null> {
  const isScaled = texture.resolution > 0 && texture.resolution < texture.getOriginalResolution();
  const blob = texture.getType() === TextureType.IMAGE && !isScaled ? texture.getBlob() : null;
  if (!blob) return null;
  const type = await getImageBlobMimeType(blob);
  const mayBeRotated = (await blob.slice(0, EXIF_SEARCH_BYTES).text()).includes("Exif");
  return (type === PNG || type === JPEG) && !mayBeRotated ? new Blob([blob], { type }) : null;
}

/** Applies the size limit and the quality. */
async function prepareFile(file: NamedBlob, { maxSize, qualityLevel }: ExportTextureSettings): Promise<Blob> {
  if (maxSize === -1 && qualityLevel === 1) return file.blob;
  const image = await loadImageFromNamedBlob(file);
  const scale = maxSize === -1 ? 1 : Math.min(maxSize / Math.max(image.naturalWidth, image.naturalHeight), 1);
  if (scale === 1 && qualityLevel === 1) return file.blob;

  const pixels = getImageDataFromImageElement(image);
  const type = qualityLevel === 1 || !imageDataHasWhiteAlpha(pixels) ? file.blob.type : JPEG;
  const blob = await encodePixels(downScaleImageData(pixels, scale), type, qualityLevel);
  if (!blob) throw new ErrorExport(`The image "${file.name}" can't be encoded.`);
  return blob;
}
