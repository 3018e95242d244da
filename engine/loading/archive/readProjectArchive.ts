/*
 * Turns an archive's entries into a graph of nodes and binaries. Entries are sorted by how their
 * names begin. Only when all are read are the binaries hashed and the ids and roots processed,
 * because both steps need complete lists; both change the graph in place. Reading a ZIP file takes
 * the same path and adds the archive's size.
 */
import { isRecord } from "../../../shared/qelt3/ids";
import type { NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { yieldToPage, yieldWhenBusy } from "../../core/async/yieldToPage";
import { arrayBufferToObject, type BinaryData } from "../../core/files/binary";
import { NamedArrayBuffer } from "../../core/files/files";
import { SerializationError } from "../../core/files/serializationError";
import { unzipEntries } from "../../core/files/zip";
import { FileBudget } from "../../core/limits/fileBudget";
import type { NamedBinary, ProjectNodeGraph } from "../projectNodeGraph";
import { LoadType, Prefix } from "./archiveLayout";
import { hashProjectBinaries } from "./hashProjectBinaries";
import { processUUIDsInSteps, type UUIDProcessing } from "./processProjectUUIDs";
import { legacyLocal1NodeToNodeInfo, legacyLocal2NodeToNodeInfo, repoNodeToNodeInfo } from "./repoNode";

/**
 * Each reader takes its own stored form. The parameter type never lets them share one table, and
 * is why readNode has to cast.
 */
const NODE_READERS: Record<LoadType, (stored: never, entryName: string) => NodeInfo> = {
  [LoadType.REPO]: repoNodeToNodeInfo,
  [LoadType.LEGACY_LOCAL_2]: legacyLocal2NodeToNodeInfo,
  [LoadType.LEGACY_LOCAL_1]: legacyLocal1NodeToNodeInfo,
};

function readNode(
  bytes: ArrayBuffer,
  entryName: string,
  { loadType, budget }: { readonly loadType: LoadType; readonly budget: FileBudget },
): NodeInfo {
  // Covers the conversion as well as the parsing, so a failure in either names its entry, as in
  // "nodes/a: It is not valid JSON".
  try {
    const stored = arrayBufferToObject(bytes, budget);
    if (!isRecord(stored)) throw new Error("It is not a JSON object");
    return NODE_READERS[loadType](stored as never, entryName);
  } catch (cause) {
    // The user sees this message, and the parser's own quotes the damaged bytes.
    const reason = cause instanceof SyntaxError ? "It is not valid JSON" : (cause as Error).message;
    throw new SerializationError(`The project archive is damaged: ${entryName}: ${reason}`, { cause });
  }
}

/** Builds the graph of an archive's entries, which may come in any order. Binaries are renamed to their hashes. */
export async function readProjectArchiveEntries(
  entries: Iterable<NamedBinary> | AsyncIterable<NamedBinary>,
  processing: UUIDProcessing,
  loadType: LoadType = LoadType.REPO,
): Promise<ProjectNodeGraph> {
  // All node entries share one budget instead of getting a new one each, so that it can apply to
  // the project as a whole.
  const reading = { loadType, budget: new FileBudget("The project") };
  const binaries: NamedBinary[] = [];
  // The graph holds this very array, so entries that hashProjectBinaries replaces in it are
  // replaced in the graph too.
  const graph: ProjectNodeGraph = { rootNodes: [], nodes: [], binaries };
  for await (const entry of entries) {
    const { name } = entry;
    if (name.endsWith("/")) continue;
    const bytes = "blob" in entry ? await entry.blob.arrayBuffer() : entry.arrayBuffer;
    if (name.startsWith(Prefix.BINARY)) {
      binaries.push(new NamedArrayBuffer(bytes, name.slice(Prefix.BINARY.length)));
    } else if (name.startsWith(Prefix.SHARED)) {
      // "shared/p/f" becomes "shared:p:f", the form that getSharedProjectId splits at the colons.
      binaries.push(new NamedArrayBuffer(bytes, name.replaceAll("/", ":")));
    } else if (name.startsWith(Prefix.NODE)) {
      const node = readNode(bytes, name, reading);
      // Noted before the ids are processed, since the node may get a new one there.
      if (node.type === NodeType.PROJECT) graph.originalRootId = node.id;
      graph.nodes.push(node);
    }
  }
  await hashProjectBinaries(graph.nodes, binaries);
  // The loop drives the work: each turn advances the generator by one step, and the map of ids
  // that it returns is not used here.
  for (const _ of processUUIDsInSteps(graph, processing)) await yieldWhenBusy();
  await yieldToPage();
  return graph;
}

/** Reads a ZIP file into a graph. It touches no scene, so a damaged archive rejects before anything has changed. */
export async function readProjectArchive(
  archive: BinaryData,
  processing: UUIDProcessing,
  loadType?: LoadType,
): Promise<ProjectNodeGraph> {
  const graph = await readProjectArchiveEntries(unzipEntries(archive), processing, loadType);
  return { ...graph, archiveSize: archive instanceof Blob ? archive.size : archive.byteLength };
}
