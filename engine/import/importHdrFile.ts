/*
 * Reads one environment image and writes it, with a preview, into the background options it is
 * given. All reading is done before the first option changes, so a failed or aborted import leaves
 * them as they were. It resolves with nothing, which tells the caller that there are no objects to
 * add.
 */
import { ErrorImport } from "../core/errors";
import type { FileData } from "../core/files/files";
import { createHDRZip } from "../core/files/zip";
import type { HDRBGOptions } from "../materials/environment/hdrBgOptions";
import { HDRImage } from "../materials/environment/hdrImage";
import { createHDRPreviewCanvas } from "../textures/hdr/hdrPreview";
import type { ImportProgress } from "./model/importFiles";

/** Makes the file the image of an environment. The type of the background stays. */
export async function importHdrFile(
  file: FileData,
  hdrOptions: HDRBGOptions,
  { progress, signal }: { progress?: ImportProgress; signal?: AbortSignal } = {},
): Promise<void> {
  const { hdrImage, thumbnailLink } = await readEnvironment(file, progress).catch((cause) => {
    throw new ErrorImport("HDR file failed to load", { cause });
  });
  // Stands after the catch, so an abort isn't wrapped as a failed HDR file. No await follows, so
  // the three options change together.
  signal?.throwIfAborted();
  hdrOptions.hdrImage = hdrImage;
  hdrOptions.thumbnailLink = thumbnailLink;
  hdrOptions.name = file.name;
}

async function readEnvironment(file: FileData, progress?: ImportProgress) {
  progress?.("Reading imported data");
  const archive = await createHDRZip(file);
  progress?.("Loading HDR data");
  const hdrImage = new HDRImage(archive, file.name);
  const pixels = await hdrImage.loadProcessed();
  if (pixels === null) throw new Error("The image has no pixels");
  return { hdrImage, thumbnailLink: createHDRPreviewCanvas(pixels).toDataURL("image/png") };
}
