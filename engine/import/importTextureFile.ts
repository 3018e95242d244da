/*
 * Makes a picture, video or animation visible in the scene by putting it on a flat plane. The
 * texture is taken from the library if its bytes are there already, and created otherwise. Its
 * size then sets the proportions of the plane, and a new material shows it.
 */
import { ErrorImport } from "../core/errors";
import { blobsEqual } from "../core/files/binary";
import type { FileData } from "../core/files/files";
import { Vector3 } from "../core/math";
import { MaterialPBR } from "../materials/materialPbr";
import { showImage } from "../materials/showImage";
import { PrimitiveSquarePlane } from "../objects/primitives/primitiveSquarePlane";
import { SquarePlaneSettings } from "../objects/primitives/squarePlaneSettings";
import { createTextureFromFile } from "../textures/createTextureFromFile";
import type { QeltTexture } from "../textures/qeltTexture";
import { WrapMode } from "../textures/settings/textureConfig";
import { ImportResult } from "./importResult";

/** In millimetres; smaller images get one per pixel. */
export const IMAGE_PLANE_MAX_SIZE = 256;
const FAILURE = "Image cannot be loaded.";

/** The other extensions are those of JPEG. */
const TYPES: Readonly<Record<string, string>> = {
  png: "image/png",
  webp: "image/webp",
  avif: "image/avif",
  gif: "image/gif",
  json: "application/json",
  mp4: "video/mp4",
};

/** Returns a plane that shows the image, video or animation. */
export async function importTextureFile(
  file: FileData,
  libraryTextures: readonly QeltTexture[],
): Promise<ImportResult> {
  const texture = await findOrCreateTexture(file, libraryTextures);
  const size = texture.getOriginalSize();
  // A size of 0 or NaN becomes 2, which keeps the division below from failing; a negative one
  // loses its sign.
  const [width, height] = [Math.abs(size.width) || 2, Math.abs(size.height) || 2];
  // An image of 1024 x 512 gets the factor 0.25 and a plane of 256 x 128. One of 100 x 50 keeps
  // its size, since the factor never exceeds 1.
  const factor = Math.min(1, IMAGE_PLANE_MAX_SIZE / Math.max(width, height));
  const settings = new SquarePlaneSettings();
  settings.width = factor * width;
  settings.depth = factor * height;
  settings.roundnessRadius = 0;

  const material = new MaterialPBR();
  material.colorConfig.colorValue = new Vector3(1, 1, 1);
  showImage(material, texture, WrapMode.REPEAT);

  const plane = new PrimitiveSquarePlane(settings, texture.getName());
  plane.setActiveMaterial(null, material);
  return new ImportResult([plane]);
}

async function findOrCreateTexture(
  { file, name, extension }: FileData,
  candidates: readonly QeltTexture[],
): Promise<QeltTexture> {
  // Compares contents, not names, so a renamed copy reuses the texture, and the plane takes that
  // texture's name.
  for (const texture of candidates) if (await blobsEqual(texture.getBlob(), file)) return texture;
  // Entries of an archive have no type.
  const typed = file.type ? file : new Blob([file], { type: TYPES[extension] ?? "image/jpeg" });
  const texture = await createTextureFromFile({ file: typed, name, extension }).catch((cause) => {
    throw new ErrorImport(FAILURE, { cause });
  });
  // Creation can fail in two ways, by rejecting or by resolving with null; both end in the same
  // message.
  if (texture === null) throw new ErrorImport(FAILURE);
  return texture;
}
