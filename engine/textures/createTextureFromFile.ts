/*
 * Turns an imported file into a texture that is ready to use. The file is first brought into a
 * common form with a name and an extension, and WebP and AVIF become PNG. A table then picks the
 * maker by media type, or a second one by extension. The maker's texture is loaded before it is
 * returned, so a failure in any step rejects, while null only means that no maker fits.
 */
import { type FileData, processImportedData } from "../core/files/files";
import { createSVGBlobFromSVGElement } from "../core/files/svgFile";
import { createHDRZip } from "../core/files/zip";
import { GIFTexture } from "./animated/gifTexture";
import { LottieTexture } from "./animated/lottieTexture";
import { MP4Texture } from "./animated/mp4Texture";
import { convertImageToPngBlob } from "./convertImageToPngBlob";
import { HDRImageTexture } from "./hdr/hdrImageTexture";
import { ORIGINAL_SIZE, type QeltTexture } from "./qeltTexture";
import { ImageTexture } from "./still/imageTexture";
import { createValidSVGElement } from "./svg/createValidSVGElement";
import { SVGTexture } from "./svg/svgTexture";

/**
 * May answer at once or later, since the caller awaits either. Makers that have no use for the
 * normal map flag leave it out.
 */
type Maker = (file: FileData, forNormalMap?: boolean) => QeltTexture | Promise<QeltTexture>;

/**
 * A blob's type can't be changed, so the bytes go into a new blob and the given record stays as it
 * was.
 */
const retype = (data: FileData, type: string): FileData => ({
  ...data,
  file: new Blob([data.file], { type }),
});

const makeImage: Maker = ({ file, name }, forNormalMap) =>
  new ImageTexture(file, name, undefined, undefined, forNormalMap);

const makeLottie: Maker = (file) => new LottieTexture(retype(file, "application/json").file, file.name);

/**
 * The texture gets a zip made from the file, not the file itself.
 */
const makeHDR: Maker = async (file) => new HDRImageTexture(await createHDRZip(file), file.name);

const MAKERS_BY_TYPE: ReadonlyMap<string, Maker> = new Map<string, Maker>([
  ["text/plain", makeLottie],
  ["application/json", makeLottie],
  [
    "image/gif",
    ({ file, name }, forNormalMap) => new GIFTexture(file, name, undefined, undefined, forNormalMap),
  ],
  ["video/mp4", ({ file, name }) => new MP4Texture(file, name)],
  ["image/png", makeImage],
  ["image/jpeg", makeImage],
  // The media type that untyped files get for a JPEG extension; encoders don't accept it.
  ["image/jpg", (file, forNormalMap) => makeImage(retype(file, "image/jpeg"), forNormalMap)],
  [
    "image/svg+xml",
    async ({ file, name }) => {
      // Stores the SVG written out again from the parsed element, not the bytes that were
      // imported.
      const svg = createSVGBlobFromSVGElement(await createValidSVGElement(file));
      return new SVGTexture(svg, name, undefined, ORIGINAL_SIZE);
    },
  ],
]);

/** For generic media types. */
const MAKERS_BY_EXTENSION: ReadonlyMap<string, Maker> = new Map([
  ["exr", makeHDR],
  ["hdr", makeHDR],
  ["jpg", makeImage],
  ["png", makeImage],
]);

const TYPES_TO_CONVERT = ["image/webp", "image/avif"];
const EXTENSIONS_TO_CONVERT = ["webp", "avif"];

/** Resolves with a loaded texture of the file, or null for unsupported file types. */
export async function createTextureFromFile(
  file: Blob | FileData,
  name = "",
  _ogUrl?: string,
  uploadToNormalMap?: boolean,
): Promise<QeltTexture | null> {
  let data = file instanceof Blob ? await processImportedData(file, name) : file;
  // One match is enough, so an untyped "pic.webp" is converted too. Its extension becomes "png"
  // along with the bytes, or later lookups would still see the old format.
  if (TYPES_TO_CONVERT.includes(data.file.type) || EXTENSIONS_TO_CONVERT.includes(data.extension)) {
    data = { file: await convertImageToPngBlob(data.file), name: data.name, extension: "png" };
  }
  // The media type wins: a GIF named "a.png" but typed image/gif becomes a GIF texture. The
  // extension decides only when the type has no maker.
  const make = MAKERS_BY_TYPE.get(data.file.type) ?? MAKERS_BY_EXTENSION.get(data.extension);
  if (make === undefined) return null;
  const texture = await make(data, uploadToNormalMap);
  await texture.load();
  return texture;
}
