/*
 * Brings a set of named binaries into storage and yields the hash for each name. Known shared
 * binaries skip all requests; the others are hashed and looked up in storage, and those not found
 * go through upload links, a PUT and a verification. Each stage settles its chunks before failures
 * are raised, so one error can name several binaries. The phase given to the error tells which
 * stage failed, and the completion report is sent only after all stages succeed.
 */
import { errorMessage } from "../../../shared/errorMessage";
import { limitConcurrency } from "../../core/async/limitConcurrency";
import type { NamedBlob } from "../../core/files/files";
import { computeHash, computeSHA256Base64 } from "../../core/files/hash";
import type { Cloud } from "../../core/platform/cloud";
import { getUrlOfHash } from "../../core/platform/contentUrls";
import { mutateField } from "../graphql/rootFields";
import { fields } from "../graphql/selections";
import { fetchHead } from "../qeltFetch";
import { isKnownSharedBinaryHash } from "./sharedBinaries";
import {
  getBinaryPutFailureRecord,
  putBinaryWithRetry,
  settleInChunks,
  summarizeBinaryPutFailures,
  VERIFICATION_FAILED,
  verifyBinaryExistsInS3,
} from "./storageRequests";
import {
  type BinaryUploadDiagnostics,
  type FailureDetails,
  reportBinaryUploadComplete,
  throwBinaryUploadFailure,
} from "./uploadDiagnostics";

const S3_CHECK_CHUNK_SIZE = 20;
const UPLOAD_CHUNK_SIZE = 5;

/** Hashing holds three copies of a binary. For a whole chunk at once, allocating them takes longer than the digests. */
const queueHashing = limitConcurrency(2);

const FAILURE_MESSAGES = {
  pre_head: "Failed to check S3 existence for",
  put: "Failed to upload",
  post_head: `${VERIFICATION_FAILED} for`,
};

interface UploadItem {
  readonly name: string;
  readonly blob: Blob;
  readonly hash: string;
  readonly sha256Checksum: string;
  readonly isStored: boolean;
}

type Diagnostics = BinaryUploadDiagnostics | undefined;

/**
 * With diagnostics, throwBinaryUploadFailure raises the error and the last line is not reached.
 * Without them, a plain error lists the names, except after a failed verification, where the
 * message gives just the count.
 */
function fail(
  diagnostics: Diagnostics,
  phase: keyof typeof FAILURE_MESSAGES,
  details: FailureDetails,
): never {
  const names = details.failedBinaryNames ?? [];
  const message = `${FAILURE_MESSAGES[phase]} ${names.length} binaries`;
  if (diagnostics) throwBinaryUploadFailure(diagnostics, phase, message, details);
  throw new Error(phase === "post_head" ? message : `${message}:\n${names.join("\n")}`);
}

/**
 * Both arrays come from the same items, so equal indexes describe the same binary.
 */
const identify = (items: readonly { name: string; hash: string }[]): FailureDetails => ({
  failedBinaryNames: items.map(({ name }) => name),
  failedHashes: items.map(({ hash }) => hash),
});

async function checkStorage({ name, blob }: NamedBlob): Promise<UploadItem> {
  const [hash, sha256Checksum] = await queueHashing(async () => {
    // One read of the bytes serves both digests: the first identifies the binary, the second
    // becomes the checksum header of the PUT.
    const bytes = await blob.arrayBuffer();
    return Promise.all([computeHash(bytes), computeSHA256Base64(bytes)]);
  });
  // The lookup runs outside the hashing queue, so waiting for the network holds no hashing slot.
  // An answer that is not ok marks the binary for upload, while a rejected request fails the
  // check.
  const { ok } = await fetchHead(getUrlOfHash(hash));
  return { name, blob, hash, sha256Checksum, isStored: ok };
}

async function upload(queue: readonly UploadItem[], cloud: Cloud, diagnostics: Diagnostics): Promise<void> {
  const binaries = queue.map(({ hash, sha256Checksum }) => ({ hash, sha256Checksum }));
  const field = [{ binaries }, fields("hash uploadUrl key")] as const;
  const links = await mutateField<{ hash: string; uploadUrl: string }[]>("generateUploadLinks", field, cloud);
  // Links are matched by hash, so the order in which the service returns them does not matter.
  const urls = new Map(links.map(({ hash, uploadUrl }) => [hash, uploadUrl]));

  // Binaries with different names can have the same contents and hash. The first task to claim a
  // hash uploads it, and the others finish at once. No await may come between the test and the
  // claim, or two tasks of a chunk could both upload.
  const claimed = new Set<string>();
  const { failures } = await settleInChunks(
    queue,
    UPLOAD_CHUNK_SIZE,
    async ({ name, blob, hash, sha256Checksum }) => {
      const url = urls.get(hash);
      if (!url) throw new Error(`No upload URL found for hash: ${hash}`);
      if (claimed.has(hash)) return;
      claimed.add(hash);
      await putBinaryWithRetry(url, blob, sha256Checksum, name);
      await verifyBinaryExistsInS3(hash);
    },
  );

  // Failed uploads take precedence: if some binaries were not sent and others failed verification,
  // the error covers only the unsent ones.
  const unsent = failures
    .filter(({ reason }) => !errorMessage(reason).includes(VERIFICATION_FAILED))
    .map(({ item, reason }) => getBinaryPutFailureRecord(item.name, item.hash, reason));
  if (unsent.length > 0)
    fail(diagnostics, "put", { ...identify(unsent), ...summarizeBinaryPutFailures(unsent) });
  if (failures.length > 0) fail(diagnostics, "post_head", identify(failures.map(({ item }) => item)));
}

/** Uploads the binaries that storage lacks, and resolves with the hash of each binary's name. */
export async function uploadBinariesIfNeeded(
  binaries: readonly NamedBlob[],
  cloud?: Cloud,
  diagnostics?: BinaryUploadDiagnostics,
): Promise<Map<string, string>> {
  const hashes = new Map<string, string>();
  // Holds one binary per name. When a name repeats, the first binary is used and later ones are
  // dropped without comparing their contents.
  const own = new Map<string, NamedBlob>();
  for (const binary of binaries) {
    // A shared binary is recognized by having its hash as its name, so the name maps to itself.
    if (isKnownSharedBinaryHash(binary.name)) hashes.set(binary.name, binary.name);
    else if (!own.has(binary.name)) own.set(binary.name, binary);
  }

  const { values: items, failures } = await settleInChunks(
    [...own.values()],
    S3_CHECK_CHUNK_SIZE,
    checkStorage,
  );
  if (failures.length > 0) {
    // Only names are given, because a check may have failed before its hash was known.
    fail(diagnostics, "pre_head", { failedBinaryNames: failures.map(({ item }) => item.name || "unknown") });
  }
  for (const { name, hash } of items) hashes.set(name, hash);

  const queue = items.filter(({ isStored }) => !isStored);
  if (queue.length > 0) await upload(queue, cloud, diagnostics);
  // With one shared binary and four others, of which storage lacks two, this reports 2 uploaded
  // and 5 - 2 = 3 skipped.
  reportBinaryUploadComplete(diagnostics, queue.length, hashes.size - queue.length);
  return hashes;
}
