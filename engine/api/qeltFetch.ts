import { sleep } from "../../shared/sleep";
import { untilAborted } from "../core/async/abort";
import { concatUint8Arrays } from "../core/files/binary";
import {
  type Cloud,
  createCloudUrl,
  createCloudUrlWithWww,
  Env,
  getPageHostname,
  isLocalOrPlatformHost,
} from "../core/platform/cloud";
import { sendUpload } from "./sendUpload";

const MAX_ATTEMPTS = 3;
const FIRST_RETRY_DELAY_MS = 100;
/** How long a server may take to begin its answer, or to go on with it. */
const MAX_SILENCE_MS = 60_000;
/** A server or a proxy may take a whole upload before it begins to store it or to pass it on. */
const STORED_BYTES_PER_MS = 1000;

export function isNetworkError(error: unknown): boolean {
  if (error instanceof TypeError) return true;
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return typeof message === "string" && /fetch|network/.test(message);
}

/** Whether a request was given up because its server was silent for too long. */
export const isSilence = (error: unknown): boolean =>
  error instanceof DOMException && error.name === "TimeoutError";

/** The pieces of files that have arrived at this page, or left it. */
let movedPieces = 0;

/**
 * Fails, and frees the connection, when no file makes progress for too long. While one does, browsers let further
 * requests wait for it.
 */
async function whileFilesMove<T>(
  work: Promise<T>,
  freeConnection: () => void,
  maxSilence = MAX_SILENCE_MS,
): Promise<T> {
  for (;;) {
    const before = movedPieces;
    const limit = AbortSignal.timeout(maxSilence);
    try {
      return await untilAborted(work, limit);
    } catch (error) {
      if (limit.aborted && movedPieces > before) continue;
      freeConnection();
      throw error;
    }
  }
}

async function readAll(reader: ReadableStreamDefaultReader<Uint8Array>): Promise<ArrayBuffer> {
  const pieces: Uint8Array[] = [];
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    pieces.push(piece.value);
    movedPieces++;
  }
  return concatUint8Arrays(pieces).buffer;
}

/** Reads a file's answer, which may take as long as it needs, but not stall. */
export async function receiveBytes({ body }: Response): Promise<ArrayBuffer> {
  if (body === null) return new ArrayBuffer(0);
  const reader = body.getReader();
  return whileFilesMove(readAll(reader), () => void reader.cancel().catch(() => {}));
}

export const receiveText = async (response: Response): Promise<string> =>
  new TextDecoder().decode(await receiveBytes(response));

/** Before it lets a page follow a form's progress, the browser asks another server for a permission that few give. */
function canFollowUpload(url: string, body: Blob | FormData): boolean {
  if (typeof XMLHttpRequest === "undefined") return false;
  return body instanceof Blob || new URL(url, location.href).origin === location.origin;
}

const sizeOf = (body: Blob | FormData): number =>
  body instanceof Blob
    ? body.size
    : [...body.values()].reduce((sum, value) => sum + (value instanceof Blob ? value.size : value.length), 0);

/** Fails when the answer doesn't begin in time. An upload may take as long as it needs, but not stall. */
export async function fetchAnswer(url: string, options: RequestInit): Promise<Response> {
  const { body } = options;
  const isUpload = body instanceof Blob || body instanceof FormData;
  if (isUpload && !canFollowUpload(url, body)) return fetch(url, options);
  const request = new AbortController();
  const signal = options.signal ? AbortSignal.any([options.signal, request.signal]) : request.signal;
  const freeConnection = () => request.abort();
  if (!isUpload) return whileFilesMove(fetch(url, { ...options, signal }), freeConnection);
  const answer = sendUpload(url, { ...options, signal }, () => movedPieces++);
  return whileFilesMove(
    answer,
    freeConnection,
    MAX_SILENCE_MS + Math.ceil(sizeOf(body) / STORED_BYTES_PER_MS),
  );
}

/** Asks the server itself: the browser's cache may still know a file that is gone. */
export const fetchHead = (url: string): Promise<Response> =>
  fetchAnswer(url, { method: "HEAD", cache: "no-store" });

export async function checkAssetExists(url: string): Promise<boolean> {
  try {
    return (await fetchHead(url)).status === 200;
  } catch {
    return false;
  }
}

/** Retries network errors only: any response is returned, whatever its status. */
export async function fetchWithRetry(
  url: string,
  options: RequestInit,
  maxRetries = MAX_ATTEMPTS,
): Promise<Response> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await fetchAnswer(url, options);
    } catch (error) {
      if (!isNetworkError(error) || attempt + 1 >= maxRetries) throw error;
      await sleep(FIRST_RETRY_DELAY_MS * 2 ** attempt);
    }
  }
}

function getBaseUrl(input: string, cloud: Cloud): string {
  if (cloud) return createCloudUrlWithWww(cloud);
  const isForeignPage = getPageHostname() !== undefined && !isLocalOrPlatformHost();
  return isForeignPage && !input.startsWith("http") ? createCloudUrl(Env.Prod) : "";
}

/** Requests a path of an environment, or, without an environment, a full URL. */
export function qeltFetch(
  input: string,
  init: RequestInit,
  cloud?: Cloud,
  { enableRetrying = false } = {},
): Promise<Response> {
  return fetchWithRetry(getBaseUrl(input, cloud) + input, init, enableRetrying ? MAX_ATTEMPTS : 1);
}

/** The options of every REST request. */
export function fetchRequest(method = "GET", body?: string | FormData): RequestInit {
  return {
    method,
    mode: "cors",
    cache: "no-cache",
    credentials: "same-origin",
    redirect: "follow",
    referrerPolicy: "no-referrer",
    headers: typeof body === "string" ? { "Content-Type": "application/json" } : {},
    ...(body !== undefined && { body }),
  };
}

/** A GET request with the default options that is repeated after network errors. */
export function getWithRetry(input: string, cloud?: Cloud): Promise<Response> {
  return qeltFetch(input, fetchRequest(), cloud, { enableRetrying: true });
}

export function logFetchResponseError(response: Response): void {
  console.error(`Fetch error: ${response.status}`);
}

function requireSuccess(response: Response): Response {
  if (response.status < 400) return response;
  logFetchResponseError(response);
  throw new Error(`HTTP ${response.status}: ${response.statusText || "Request failed"}`);
}

export async function fetchResult<T = unknown>(response: Response): Promise<T> {
  return requireSuccess(response).json();
}

export async function fetchResultArrayBuffer(response: Response): Promise<ArrayBuffer> {
  return receiveBytes(requireSuccess(response));
}

export function chunkArrayInGroups<T>(arr: readonly T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(arr.length / size) }, (_, i) => arr.slice(i * size, (i + 1) * size));
}
