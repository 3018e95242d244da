/*
 * Renames binaries to the hash of their contents in two passes: the first fills a map from old to
 * new names, the second rewrites the nodes' dependencies through it, which works only once every
 * binary is in the map.
 */
import type { NodeInfo } from "../../api/records/nodeInfo";
import { NamedArrayBuffer, NamedBlob } from "../../core/files/files";
import { computeHash } from "../../core/files/hash";
import { SerializationError } from "../../core/files/serializationError";
import type { NamedBinary } from "../projectNodeGraph";
import { getSharedProjectId } from "./archiveLayout";

async function nameByHash(binary: NamedBinary): Promise<NamedBinary> {
  const data = "blob" in binary ? binary.blob : binary.arrayBuffer;
  if (!data) throw new SerializationError(`Binary data is missing for "${binary.name}", it cannot be hashed`);
  if (getSharedProjectId(binary.name) !== null) return binary; // the environment reader parses these names
  const hash = await computeHash(data);
  return data instanceof Blob ? new NamedBlob(data, hash) : new NamedArrayBuffer(data, hash);
}

/** Replaces the list's entries by ones named by their SHA-1, and the names in the nodes with them. */
export async function hashProjectBinaries(
  nodes: readonly NodeInfo[],
  binaries: NamedBinary[],
): Promise<void> {
  const hashes = new Map<string, string>();
  for (const [i, binary] of binaries.entries()) {
    binaries[i] = await nameByHash(binary);
    // `binary` is still the former entry here, so this maps the old name to the new. A shared
    // binary maps to its own name, which spares its dependents the warning below.
    hashes.set(binary.name, binaries[i].name);
  }
  for (const { name, data } of nodes) {
    data.binaryDependencies = data.binaryDependencies.map((id) => {
      if (!hashes.has(id)) {
        console.warn(
          `Binary hashing: dependency "${id}" of node "${name}" has no mapping — preserving original hash.`,
        );
      }
      return hashes.get(id) ?? id;
    });
  }
}
