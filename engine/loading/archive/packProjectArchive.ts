/*
 * Turns a project's binaries and nodes into one ZIP file, with each node as indented JSON under
 * its id.
 */
import { NamedArrayBuffer, NamedBlob } from "../../core/files/files";
import { unifiedZipFilesPromise } from "../../core/files/zip";
import type { NamedBinary } from "../projectNodeGraph";
import type { ProjectPayload } from "../projectPayload";
import { yieldEvery } from "../yieldEvery";
import { Prefix } from "./archiveLayout";

/** Writes a ".qelt3" file: the binaries, then the nodes. Equal payloads give equal bytes. */
export async function packProjectArchive(
  { binaries, nodes }: Pick<ProjectPayload, "binaries" | "nodes">,
  includeSharedBinaries = false,
): Promise<Blob> {
  const entries: NamedBinary[] = [];
  for (const binary of binaries) {
    // Ordinary binaries get the folder in front, so "x" becomes "binaries/x". Shared ones are left
    // out unless asked for, and then keep their name, since it already starts with the prefix that
    // the reader looks for.
    if (!binary.name.startsWith(Prefix.SHARED))
      entries.push(new NamedBlob(binary.blob, Prefix.BINARY + binary.name));
    else if (includeSharedBinaries) entries.push(binary);
  }
  const encoder = new TextEncoder();
  for (const [i, node] of nodes.entries()) {
    entries.push(
      new NamedArrayBuffer(encoder.encode(JSON.stringify(node, null, 2)).buffer, Prefix.NODE + node.id),
    );
    await yieldEvery(i);
  }
  return unifiedZipFilesPromise(entries);
}
