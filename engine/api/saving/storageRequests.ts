/** Single requests to the storage of binaries, with their retries. */

import { sleep } from "../../../shared/sleep";
import { getPageHostname } from "../../core/platform/cloud";
import { getUrlOfHash } from "../../core/platform/contentUrls";
import { chunkArrayInGroups, fetchAnswer, fetchHead, isSilence } from "../qeltFetch";

/**
 * Three delays allow up to four attempts, with 3.25 seconds of waiting in total.
 */
const BINARY_PUT_RETRY_DELAYS_MS = [250, 1000, 2000];
/**
 * The upload step searches error messages for this text to tell a failed verification from a
 * failed upload, so the messages built below must keep it.
 */
export const VERIFICATION_FAILED = "Post-upload verification failed";

export interface BinaryPutFailure {
  readonly kind: "http" | "network";
  readonly status?: number;
  readonly statusText?: string;
  readonly message: string;
}

export interface BinaryPutFailureRecord extends Pick<BinaryPutFailure, "kind" | "status"> {
  readonly name: string;
  readonly hash: string;
}

/**
 * Carries the structured failure along with the message, so that the retry rule and the failure
 * records can read the status without parsing text.
 */
class BinaryPutError extends Error {
  constructor(readonly putFailure: BinaryPutFailure) {
    super(putFailure.message);
  }
}

/**
 * An undefined status means that no HTTP answer came. So a network error, 429 or 503 is worth
 * another try, while 403 is final.
 */
export const isTransientPutFailure = (status?: number): boolean =>
  status === undefined || status === 429 || status >= 500;

async function withRetries(
  attempt: () => Promise<void>,
  isTransient = (error: unknown) => !isSilence(error),
): Promise<void> {
  for (const delay of BINARY_PUT_RETRY_DELAYS_MS) {
    try {
      // The await matters: returning the bare promise would let its rejection skip the catch, and
      // nothing would be retried.
      return await attempt();
    } catch (error) {
      if (!isTransient(error)) throw error;
      await sleep(delay);
    }
  }
  // The last attempt runs outside the try, so its error reaches the caller whatever its kind.
  return attempt();
}

export function putBinaryWithRetry(
  uploadUrl: string,
  blob: Blob,
  sha256Checksum: string,
  binaryName: string,
): Promise<void> {
  const failed = `Failed to upload binary ${binaryName} to S3:`;
  const headers = { "Content-Type": "application/octet-stream", "x-amz-checksum-sha256": sha256Checksum };
  const put = async () => {
    const response = await fetchAnswer(uploadUrl, { method: "PUT", body: blob, headers }).catch((error) => {
      // Silence passes through unwrapped. That keeps it recognizable to settleInChunks, and the
      // retry rule below, which accepts nothing but BinaryPutError, ends the attempts at once.
      if (isSilence(error)) throw error;
      const message = error instanceof Error ? error.message : `${failed} network error`;
      throw new BinaryPutError({ kind: "network", message });
    });
    if (response.ok) return;
    const { status, statusText } = response;
    // An unreadable error body must not hide the HTTP failure, so it counts as empty text.
    const text = await response.text().catch(() => "");
    const reason = text.includes("checksum")
      ? "Checksum validation failed - the binary may be corrupted."
      : text;
    throw new BinaryPutError({
      kind: "http",
      status,
      statusText,
      message: `${failed} ${statusText}. ${reason}`,
    });
  };
  return withRetries(
    put,
    (error) => error instanceof BinaryPutError && isTransientPutFailure(error.putFailure.status),
  );
}

export function getBinaryPutFailureRecord(
  name: string,
  hash: string,
  reason: unknown,
): BinaryPutFailureRecord {
  // Errors raised outside the PUT itself, such as a missing upload URL or a silent server, carry
  // no status and are recorded as network failures.
  if (!(reason instanceof BinaryPutError)) return { name, hash, kind: "network" };
  return { name, hash, status: reason.putFailure.status, kind: reason.putFailure.kind };
}

/**
 * Reduces the records to distinct values. Failures with 403, 403 and no status give failedStatuses
 * of "403" and "network", and the kind "mixed" if the last one is a network failure. An empty list
 * gives "http".
 */
export function summarizeBinaryPutFailures(failures: readonly BinaryPutFailureRecord[]) {
  const kinds = [...new Set(failures.map(({ kind }) => kind))];
  return {
    failedStatuses: [...new Set(failures.map(({ status }) => String(status ?? "network")))],
    errorKind: kinds.length > 1 ? ("mixed" as const) : (kinds[0] ?? "http"),
  };
}

export const isBrowserLocalDevelopment = (): boolean =>
  ["localhost", "127.0.0.1"].includes(getPageHostname() ?? "");

/** The query gets past caches that remember the binary as missing. */
export const getBinaryVerificationHeadUrl = (hash: string): string => `${getUrlOfHash(hash)}?v=${Date.now()}`;

export async function verifyBinaryExistsInS3(hash: string): Promise<void> {
  // On a local page this resolves without any request, so an upload there counts as verified once
  // the PUT succeeds.
  if (isBrowserLocalDevelopment()) return;
  const failed = `${VERIFICATION_FAILED} for binary hash ${hash}:`;
  // Uses the default retry rule, so unlike an upload, even a 404 is tried again. The URL is built
  // inside the attempt to give each retry a fresh timestamp.
  await withRetries(async () => {
    const response = await fetchHead(getBinaryVerificationHeadUrl(hash)).catch((error) => {
      throw error instanceof Error ? error : new Error(`${failed} network error`);
    });
    if (!response.ok) throw new Error(`${failed} HTTP ${response.status} ${response.statusText}`);
  });
}

/**
 * Runs the task for a chunk of items at a time. The results are in the items' order. No failure stops anything, except
 * that a silent server gets no further chunk.
 */
export async function settleInChunks<Item, Value>(
  items: readonly Item[],
  chunkSize: number,
  task: (item: Item) => Promise<Value>,
): Promise<{ values: Value[]; failures: { item: Item; reason: unknown }[] }> {
  const values: Value[] = [];
  const failures: { item: Item; reason: unknown }[] = [];
  // A chunk starts only after the previous one has settled completely, so the chunk size is also
  // the limit on tasks running at once.
  for (const chunk of chunkArrayInGroups(items, chunkSize)) {
    // allSettled keeps the order of its input, which lets the index lead back to the failed item.
    // Failed items leave no gap in the values, so those can't be matched to the items by index.
    for (const [i, result] of (await Promise.allSettled(chunk.map(task))).entries()) {
      if (result.status === "fulfilled") values.push(result.value);
      else failures.push({ item: chunk[i], reason: result.reason });
    }
    // Items of the chunks that were not started appear in neither list. A caller that sees no
    // failures can rely on every item having been run.
    if (failures.some(({ reason }) => isSilence(reason))) break;
  }
  return { values, failures };
}
