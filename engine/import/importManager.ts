/*
 * Takes dropped or fetched files through one pipeline: archives are unpacked, the names decide
 * which files are loaded, and a route is run for each of those in turn. The remaining files stay
 * available as side files, such as buffers and images. Results are collected and added to the
 * library in one step after the loop. Routes that fill the library themselves, such as that of
 * projects, return nothing and are left out of this step.
 */
import { ErrorImport } from "../core/errors";
import { type FileData, NamedBlob } from "../core/files/files";
import { isZipFile } from "../core/files/fileTypes";
import { isMadeByMacOS, unzipEntries } from "../core/files/zip";
import { html } from "../core/page/html";
import { getOrAdd } from "../core/values/getOrAdd";
import type { SceneLibrary } from "../library/sceneLibrary";
import { QeltImportType } from "../loading/load/importType";
import type { ProjectLoader } from "../loading/projectLoader";
import { addLibraryObjects } from "./addLibraryObjects";
import { isProjectFileName } from "./extensions";
import { filterFiles } from "./filterFiles";
import { ImportResult } from "./importResult";
import { IMPORT_ROUTES } from "./importRoutes";

/** The one way in for files: unpacks archives, routes each file by its extension and fills the library. */
export class ImportManager {
  constructor(
    private readonly qeltLoader: ProjectLoader,
    private readonly library: SceneLibrary,
  ) {}

  /**
   * Models reach the library together, after the last one was read, so a failure adds none of them. Once `signal` is
   * aborted, the library is left alone. `mode` only concerns projects.
   */
  async import(
    files: readonly (Blob | ArrayBuffer)[],
    mode: QeltImportType = QeltImportType.WITH_ADDING_TO_LIBRARY,
    signal?: AbortSignal,
  ): Promise<ImportResult> {
    // The map leads from each unpacked blob to its archive, by identity. It works as long as the
    // same blob objects are passed on through the filter.
    const [allFiles, archives] = await unpackArchives(files);
    const { filesToLoad, filesToTransform, unsupportedFileExtensions } = filterFiles(allFiles);
    reportTransformable(filesToTransform);
    reportUnsupported([...unsupportedFileExtensions]);

    // Several archives may have a file at one path, so those that came with the model go first.
    const ownFirst = new Map<Blob | undefined, readonly NamedBlob[]>();
    const results: ImportResult[] = [];
    for (const file of filesToLoad) {
      // Files are read one after another, so an abort takes effect before the next one starts.
      signal?.throwIfAborted();
      const archive = archives.get(file.file);
      // The list is built once per archive and shared by its models. Loose files have no archive
      // and share the key undefined.
      const sideFiles = getOrAdd(ownFirst, archive, () => {
        const own = allFiles.filter(({ blob }) => archives.get(blob) === archive);
        // A set keeps the first place of a repeated item, so the own files lead and the rest
        // follow without duplicates. For a model from the second of two archives with a lamp.bin
        // each, the second lamp.bin comes first.
        return [...new Set([...own, ...allFiles])];
      });
      const result = await this.importSingleFile(sideFiles, file, mode, signal);
      if (result) results.push(result);
    }
    const objects = results.flatMap((result) => result.objects);
    const animations = results.flatMap((result) => result.animations);
    // An import of projects alone ends up with empty lists and skips this, as the loader has done
    // the work.
    if (objects.length > 0 || animations.length > 0)
      await addLibraryObjects({ rootLos: objects, animations }, this.library, { signal });
    return new ImportResult(
      objects,
      animations,
      results.flatMap((result) => result.gaussianSplats),
    );
  }

  async importSingleFile(
    allFiles: readonly NamedBlob[],
    file: FileData,
    mode: QeltImportType = QeltImportType.WITH_ADDING_TO_LIBRARY,
    signal?: AbortSignal,
  ): Promise<ImportResult | undefined> {
    // The first route that lists the extension wins. An extension without a route and one whose
    // importer is null, like "usdz", both end in the error below.
    const importFile = IMPORT_ROUTES.find(([extensions]) => extensions.includes(file.extension))?.[1];
    if (!importFile) throw new Error(`Loader: no importer for extension "${file.extension}"`);
    const { library, qeltLoader } = this;
    return (await importFile({ file, allFiles, mode, library, qeltLoader, signal })) ?? undefined;
  }
}

/** Entries stay in memory, where their paths are only names: one that leads out of the archive reaches nothing. */
async function unpackArchives(
  files: readonly (Blob | ArrayBuffer)[],
): Promise<[files: NamedBlob[], archives: ReadonlyMap<Blob, Blob>]> {
  const unpacked: NamedBlob[] = [];
  const archives = new Map<Blob, Blob>();
  for (const item of files) {
    const file = new NamedBlob(item instanceof Blob ? item : new Blob([item]));
    // Must come before unpacking: such a companion file can be named like an archive without being
    // one.
    if (isMadeByMacOS(file.name)) continue;
    // A project is a ZIP archive too, but stays packed here because its own route reads the
    // entries.
    if (!isZipFile(file.blob) || isProjectFileName(file.name)) {
      unpacked.push(file);
      continue;
    }
    try {
      for await (const { arrayBuffer, name } of unzipEntries(file.blob)) {
        // A name that ends in a slash is a folder and has no content.
        if (name.endsWith("/")) continue;
        // Entries aren't examined again, so an archive inside an archive stays packed.
        const entry = new NamedBlob(new Blob([arrayBuffer]), name);
        unpacked.push(entry);
        archives.set(entry.blob, file.blob);
      }
    } catch (cause) {
      throw new ErrorImport(html`The archive ${file.name} can't be unpacked. It may be corrupted.`, {
        cause,
      });
    }
  }
  return [unpacked, archives];
}

function reportTransformable(files: readonly NamedBlob[]): void {
  if (files.length === 0) return;
  console.warn("We are not yet ready to send files to assimp -> qelt-import:");
  for (const { name } of files) console.warn(`    - ${name}`);
}

function reportUnsupported(extensions: readonly string[]): void {
  if (extensions.length === 0) return;
  const list = extensions.map((extension) => `<strong>${extension}</strong>`).join(", ");
  console.error(`We do not support import of ${list} file format${extensions.length > 1 ? "s" : ""}`);
}
