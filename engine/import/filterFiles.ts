/*
 * Decides by file extension which of the given files to import. `filterFiles` looks for models,
 * then for transformable files, then for images, and the first group found settles the result. If
 * there is none, it returns the extensions, so that the caller can name them.
 */
import type { FileData, NamedBlob } from "../core/files/files";
import { GEOMETRY_EXTENSION, isTransformableExtension, TEXTURE_FILE_EXTENSIONS } from "./extensions";
import { SUPPORTED_IMPORT_EXTENSIONS } from "./importRoutes";

/** At most one of the three is filled. */
export interface FilteredFiles {
  readonly filesToLoad: readonly FileData[];
  readonly filesToTransform: readonly NamedBlob[];
  readonly unsupportedFileExtensions: ReadonlySet<string>;
}

const NOTHING: FilteredFiles = {
  filesToLoad: [],
  filesToTransform: [],
  unsupportedFileExtensions: new Set(),
};

function toFileData({ blob, name }: NamedBlob): FileData {
  const pieces = name.split(".");
  let extension = pieces.pop()?.toLowerCase() ?? "";
  // The geometry extension may be followed by one more. Both are then taken off the name, and the
  // geometry extension is the one that counts.
  if (pieces.at(-1) === GEOMETRY_EXTENSION) {
    pieces.pop();
    extension = GEOMETRY_EXTENSION;
  }
  return { file: blob, name: pieces.join("."), extension };
}

/** Picks the files to import. Images count only when there is no model, which they would otherwise accompany. */
export function filterFiles(namedBlobs: readonly NamedBlob[]): FilteredFiles {
  const files = namedBlobs.map(toFileData);
  const models = files.filter(
    ({ extension }) => SUPPORTED_IMPORT_EXTENSIONS.has(extension) || extension === GEOMETRY_EXTENSION,
  );
  if (models.length > 0) return { ...NOTHING, filesToLoad: models };
  // One such file is enough to pass on the whole input, with the names unsplit.
  if (files.some(({ extension }) => isTransformableExtension(extension)))
    return { ...NOTHING, filesToTransform: namedBlobs };
  const images = files.filter(({ extension }) => TEXTURE_FILE_EXTENSIONS.includes(extension));
  if (images.length > 0) return { ...NOTHING, filesToLoad: images };
  return { ...NOTHING, unsupportedFileExtensions: new Set(files.map(({ extension }) => extension)) };
}
