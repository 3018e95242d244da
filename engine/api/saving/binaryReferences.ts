/*
 * Resolves the binary names used by nodes to hashes and asks storage about those that nothing has
 * vouched for yet. Names are resolved for all nodes first, so an unknown name ends the check
 * before any request. The remaining hashes are then looked up in chunks, and the missing ones are
 * reported together in one error. With diagnostics, failures go through throwBinaryUploadFailure;
 * without them, a plain ErrorWithExtras is thrown.
 */
import type { RepoNode } from "../../loading/archive/repoNode";
import { ErrorWithExtras, type Extras } from "../errors";
import {
  isKnownSharedBinaryHash,
  isSha1Hash,
  sharedAssetsMapping,
  sharedEnvironmentsMapping,
} from "./sharedBinaries";
import { settleInChunks, verifyBinaryExistsInS3 } from "./storageRequests";
import {
  BINARY_UPLOAD_FEATURE,
  type BinaryUploadDiagnostics,
  SAMPLE_SIZE,
  throwBinaryUploadFailure,
} from "./uploadDiagnostics";

const REFERENCED_HASH_VERIFY_CHUNK_SIZE = 20;
const phase = "referenced_verify";

/**
 * From a binary's name to its hash, as uploadBinariesIfNeeded returns it.
 */
export type BinaryHashes = ReadonlyMap<string, string>;

export function resolveBinaryDependencyToHash(name: string, hashes: BinaryHashes): string | null {
  // The upload's own hash goes first, then a name that is itself a SHA-1 hash, and last the two
  // tables of shared binaries. Null means that none of them knows the name.
  const own = hashes.get(name) || (isSha1Hash(name) && name);
  return own || (sharedAssetsMapping.get(name) ?? sharedEnvironmentsMapping.get(name) ?? null);
}

/**
 * Builds the error without throwing it, so that a caller can also take just its message. phase
 * comes last and can't be replaced through extras.
 */
export function unresolvedDependency(
  nodeId: string,
  binaryDependency: string,
  extras?: Extras,
): ErrorWithExtras {
  const message = `Unresolved binary dependency "${binaryDependency}" for node ${nodeId}`;
  return new ErrorWithExtras(message, { nodeId, binaryDependency, ...extras, phase });
}

/** Checks that storage has the binaries that the nodes use but the payload left out. */
export async function verifyReferencedBinaryDependencies(
  nodes: readonly Pick<RepoNode, "id" | "binaryDependencies">[],
  hashes: BinaryHashes,
  diagnostics?: BinaryUploadDiagnostics,
): Promise<void> {
  const feature = BINARY_UPLOAD_FEATURE;
  // The hashes of this save's upload need no second check.
  const verified = new Set(hashes.values());
  // A set, so a hash that ten nodes use is asked for once.
  const unverified = new Set<string>();
  for (const { id, binaryDependencies } of nodes) {
    for (const name of binaryDependencies) {
      const hash = resolveBinaryDependencyToHash(name, hashes);
      if (hash === null) {
        const error = unresolvedDependency(id, name, { feature });
        if (diagnostics)
          throwBinaryUploadFailure(diagnostics, phase, error.message, { failedBinaryNames: [name] });
        throw error;
      }
      if (!isKnownSharedBinaryHash(hash) && !verified.has(hash)) unverified.add(hash);
    }
  }

  const { failures } = await settleInChunks(
    [...unverified],
    REFERENCED_HASH_VERIFY_CHUNK_SIZE,
    verifyBinaryExistsInS3,
  );
  if (failures.length === 0) return;
  const failedHashes = failures.map(({ item }) => item);
  const count = String(failedHashes.length);
  // Keeps the message short: the count covers every missing hash, the sample at most SAMPLE_SIZE
  // of them.
  const sample = failedHashes.slice(0, SAMPLE_SIZE).join(", ");
  const message = `Referenced binary not found in storage: ${count} missing (sample: ${sample})`;
  // The diagnostics get the full list of failed hashes, not just the sample.
  if (diagnostics) throwBinaryUploadFailure(diagnostics, phase, message, { failedHashes });
  const missing = { missingCount: count, missingHashesSample: sample };
  throw new ErrorWithExtras(message, {
    ...missing,
    feature,
    phase,
    failedCount: count,
    failedHashesSample: sample,
  });
}
