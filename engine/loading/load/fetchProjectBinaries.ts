import { sleep } from "../../../shared/sleep";
import { chunkArrayInGroups, fetchAnswer, receiveBytes } from "../../api/qeltFetch";
import type { NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { binaryIdFromUrl } from "../../api/requests/binaries";
import { untilAborted } from "../../core/async/abort";
import { NamedArrayBuffer } from "../../core/files/files";
import { DataSet, fetchDatasetFromLink } from "../../expressions/dataSet";
import { DataSerializerHelper } from "../../serialization/data/dataSerializerHelper";
import { hashProjectBinaries } from "../archive/hashProjectBinaries";
import type { NamedBinary } from "../projectNodeGraph";
import type { BinaryFetchFailure } from "./loadOutcome";

/** The waits before the second, third and fourth attempt. */
export const BINARY_FETCH_RETRY_DELAYS_MS = [250, 1000, 2000];
export const BINARY_FETCH_MAX_ATTEMPTS = BINARY_FETCH_RETRY_DELAYS_MS.length + 1;
const BATCH_SIZE = 200;
/** How long the scene waits for the table behind a link. */
const MAX_TABLE_MS = 60_000;

export const isServerErrorStatus = (status: number | null): boolean =>
  status !== null && status >= 500 && status <= 599;

/** Storage says 403 for a file that it doesn't have, too. */
export const isMissingBinaryStatus = (status: number | null): boolean => status === 403 || status === 404;

export class BinaryFetchError extends Error {
  override readonly name = "BinaryFetchError";

  constructor(
    readonly binaryId: string,
    readonly url: string,
    readonly status: number | null,
    readonly attempts: number,
    lastError: string,
  ) {
    super(`Failed to fetch binary ${binaryId} after ${attempts} attempts: ${lastError}`);
  }
}

const describe = (error: unknown, fallback: string): string =>
  error instanceof Error ? error.message : String(error ?? fallback);

/** Ends the path of nearly every binary: the SHA-1 of its bytes. */
const HASH_IN_PATH = /^[^?#]*\/[0-9a-f]{40}(?:[?#]|$)/;

/** Missing files are tried again as well: a file that was just uploaded takes a moment to appear. */
export async function fetchBinaryWithRetry(
  url: string,
  binaryId: string,
  signal?: AbortSignal,
): Promise<ArrayBuffer> {
  for (let attempt = 1; ; attempt++) {
    let status: number | null = null;
    let lastError: string;
    try {
      // The project's author chose the URL, so it gets no cookies, nor what the browser has kept of a page that had them.
      const cache = HASH_IN_PATH.test(url) ? "default" : "no-store";
      const response = await fetchAnswer(url, { credentials: "omit", cache, signal });
      if (response.ok) return await receiveBytes(response);
      status = response.status;
      lastError = `HTTP ${status} ${response.statusText}`;
    } catch (error) {
      lastError = describe(error, "Network error");
    }
    signal?.throwIfAborted();
    const isFinal =
      status !== null && status >= 400 && !isMissingBinaryStatus(status) && !isServerErrorStatus(status);
    if (isFinal || attempt === BINARY_FETCH_MAX_ATTEMPTS) {
      throw new BinaryFetchError(binaryId, url, status, attempt, lastError);
    }
    await sleep(BINARY_FETCH_RETRY_DELAYS_MS[attempt - 1]);
  }
}

/** Fetches the table behind a data set's link and makes it the node's binary. A failure only warns. */
export async function prefetchLinkedDataSet({ type, data }: NodeInfo): Promise<NamedArrayBuffer | null> {
  if (type !== NodeType.DATASET || !data.link) return null;
  try {
    const limit = AbortSignal.timeout(MAX_TABLE_MS);
    const linked = await untilAborted(fetchDatasetFromLink(String(data.link)), limit);
    if (!linked) return null;
    const dataSet = new DataSet(linked.tableInfo.columns, linked.tableInfo.rowCount);
    const bytes = await new DataSerializerHelper().serializeDataSet(dataSet).arrayBuffer();
    data.binaryDependencies = [dataSet.databaseId];
    return new NamedArrayBuffer(bytes, dataSet.databaseId);
  } catch (error) {
    console.warn(`Failed to prefetch linked dataset from "${data.link}":`, error);
    return null;
  }
}

export interface BinaryFetchOptions {
  /** Bytes by the last part of their URL. The binaries of `cachedTypes` are added to it. */
  readonly cache: Map<string, ArrayBuffer>;
  readonly cachedTypes: ReadonlySet<NodeType>;
  /** Binaries that come with the graph and need no request. */
  readonly present?: readonly NamedBinary[];
  /** Ends all requests, and rejects. */
  readonly signal?: AbortSignal;
}

export interface FetchedBinaries {
  /** The bytes that came over the network. */
  size: number;
  readonly binaries: NamedBinary[];
  readonly failures: BinaryFetchFailure[];
}

/** Requests each binary that the nodes name by URL once, and lists it in the nodes under its content hash. */
export async function fetchProjectBinaries(
  nodes: readonly NodeInfo[],
  { cache, cachedTypes, present = [], signal }: BinaryFetchOptions,
): Promise<FetchedBinaries> {
  const result: FetchedBinaries = { size: 0, binaries: [...present], failures: [] };
  const known = new Set(present.map(({ name }) => name));
  const jobs: { binaryId: string; url: string; isCached: boolean }[] = [];

  const tables = await Promise.all(nodes.map(prefetchLinkedDataSet));
  for (const [index, node] of nodes.entries()) {
    const table = tables[index];
    if (table) {
      result.binaries.push(table);
      result.size += table.arrayBuffer.byteLength;
      continue;
    }
    const { binaryUrls = [], binaryDependencies } = node.data;
    for (const [i, url] of binaryUrls.entries()) {
      if (known.has(binaryDependencies[i]) && present.length > 0) continue;
      const binaryId = binaryIdFromUrl(url);
      binaryDependencies[i] = binaryId;
      if (known.has(binaryId)) continue;
      known.add(binaryId);
      const cached = cache.get(binaryId);
      if (cached) result.binaries.push(new NamedArrayBuffer(cached, binaryId));
      else jobs.push({ binaryId, url, isCached: cachedTypes.has(node.type) });
    }
  }

  for (const batch of chunkArrayInGroups(jobs, BATCH_SIZE)) {
    const requests = batch.map(async ({ binaryId, url, isCached }) => {
      try {
        const bytes = await fetchBinaryWithRetry(url, binaryId, signal);
        result.size += bytes.byteLength;
        result.binaries.push(new NamedArrayBuffer(bytes, binaryId));
        if (isCached) cache.set(binaryId, bytes);
      } catch (error) {
        signal?.throwIfAborted();
        const { status, attempts, message } = error as BinaryFetchError;
        result.failures.push({ binaryId, url, status, attempts, lastError: message });
      }
    });
    await Promise.all(requests);
  }

  // Pages on insecure origins have no digests; their binaries keep the names of their URLs.
  if (globalThis.crypto?.subtle) await hashProjectBinaries(nodes, result.binaries);
  return result;
}
