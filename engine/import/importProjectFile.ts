/*
 * Reads a project archive into a graph of nodes with fresh ids and lets the project loader build
 * the content from it. The extension decides how the entries are obtained and whether the project
 * is accepted. Nothing is returned, because the loader puts the content into the library. Errors
 * are wrapped with a message about the file, except after an abort.
 */
import { isProjectNodeType } from "../api/records/nodeType";
import { unzipEntries } from "../core/files/zip";
import { LoadType } from "../loading/archive/archiveLayout";
import { UUIDProcessing } from "../loading/archive/processProjectUUIDs";
import { readProjectArchiveEntries } from "../loading/archive/readProjectArchive";
import { QeltImportType } from "../loading/load/importType";
import type { SceneLoadedData } from "../loading/load/projectNodeLoader";
import type { NamedBinary } from "../loading/projectNodeGraph";
import type { ImportRequest } from "./importRoutes";

/**
 * Just the REPO type reaches the loader; the two others are read and then refused with the message
 * about old files.
 */
export const PROJECT_EXTENSION_LOAD_TYPES: Readonly<Record<string, LoadType>> = {
  qelt3: LoadType.REPO,
  project: LoadType.LEGACY_LOCAL_1,
  qeltexport: LoadType.LEGACY_LOCAL_2,
};

const OLD_FILE =
  "The imported file was old. Re-export your model to avoid problems in the future when the support for old model files will be dropped.";

/** Hands a project archive, under new ids, to the loader, which fills the library. */
export async function importProjectFile({
  file,
  allFiles,
  library,
  qeltLoader,
  mode,
  signal,
}: ImportRequest): Promise<void> {
  try {
    const loadType = PROJECT_EXTENSION_LOAD_TYPES[file.extension];
    // A REPO file is itself the archive, while for the older types the files of the import serve
    // as the entries.
    const entries = loadType === LoadType.REPO ? unzipEntries(file.file) : allFiles;
    const graph = await readProjectArchiveEntries(
      untilAborted(entries, signal),
      UUIDProcessing.RECREATE_IMPORT,
      loadType,
    );
    if (loadType !== LoadType.REPO) throw new Error(OLD_FILE);
    // The archive of a single item has one root. Several are what a lost project leaves.
    if (graph.rootNodes.length > 1 && !graph.nodes.some(({ type }) => isProjectNodeType(type)))
      throw new Error("Loader could not find the scene node.");
    graph.archiveSize = file.file.size;
    const sceneData = await qeltLoader.synchronousLoad(mode, graph.rootNodes[0], graph, { signal });
    if (mode !== QeltImportType.WITH_ADDING_TO_LIBRARY)
      qeltLoader.initSceneLoadedData(sceneData as SceneLoadedData | undefined);
    // Maps the id found in a node's data to the id of the node itself, and skips nodes that lack
    // either. It runs after the load, so a failed one records no ids.
    for (const { data, instanceId } of graph.nodes)
      if (data.instanceId && instanceId) library.storedInstanceIds.set(data.instanceId, instanceId);
  } catch (cause) {
    // Once the signal is aborted, its reason replaces whatever was caught, so an abort isn't
    // blamed on the file.
    signal?.throwIfAborted();
    throw new Error(`There is something wrong with your file. ${cause}`, { cause });
  }
}

/** A large archive isn't unpacked to its end for a viewer that is gone. */
async function* untilAborted(
  entries: Iterable<NamedBinary> | AsyncIterable<NamedBinary>,
  signal?: AbortSignal,
) {
  // Accepts plain and async iterables alike. Throwing inside the loop also closes the source, so
  // no further entries are requested.
  for await (const entry of entries) {
    signal?.throwIfAborted();
    yield entry;
  }
}
