import { createHash } from "node:crypto";
import { BINARY_FAILED, DOWNLOAD_FAILED } from "../../shared/downloadErrors";
import {
  archiveFetchCredentials,
  checkBinary,
  listSharedProjectArchiveEntries,
  parseSharedProjectPayload,
  type SharedProjectPayload,
} from "../../shared/qelt3/fromSharedProject";
import { assertFetchableUrl } from "../../shared/url/fetchableUrl";
import { MAX_REDIRECTS, redirectTarget } from "../../shared/url/redirectTarget";
import { summarizeDownloadUrl } from "../../shared/url/summarizeUrl";
import type { HttpClient, HttpResponse } from "../shell/hostShell";
import { type StoredZipEntry, storedZip } from "./storedZip";

/** A project archive that is being downloaded. */
export interface IncomingArchive {
  readonly chunks: AsyncIterable<Uint8Array>;
  /** Built here from the project's JSON, or received as it is. */
  readonly origin: "built" | "received";
}

const MAX_INDIRECTIONS = 2;
/** What the JSON of a project may hold. Parsing blocks the process: a small text of nothing but `[]` does for minutes. */
const MAX_TEXT_BYTES = 128 * 1024 * 1024;
const MAX_TEXT_VALUES = 4_000_000;
/** In JSON, each value but the first follows a comma or an opening bracket. */
const startsValue = (byte: number): boolean => byte === 0x2c || byte === 0x5b || byte === 0x7b;
/** How long a server may send nothing. Some accept a request and never answer, and others pack an archive first. */
const MAX_SILENCE_MS = 120_000;
const ZIP_SIGNATURE = [0x50, 0x4b, 0x03, 0x04];

const isZipBuffer = (bytes: Uint8Array): boolean => ZIP_SIGNATURE.every((byte, i) => bytes[i] === byte);

/** Passes a binary on, and throws if it isn't the named one. */
async function* verified(id: string, chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  const hash = createHash("sha1");
  for await (const chunk of chunks) {
    hash.update(chunk);
    yield chunk;
  }
  checkBinary(id, hash.digest());
}

async function* joined(first: Uint8Array, rest: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  yield first;
  yield* rest;
}

/** `fetch` reports a failed connection as a `TypeError`, in words for developers. */
const explainFailure = (error: unknown): unknown =>
  error instanceof TypeError
    ? new Error("The connection was lost. Check it and try again.", { cause: error })
    : error;

const noArchive = (): Error =>
  new Error("Downloaded payload is not a valid .qelt3 archive (expected ZIP header)");

async function readText(chunks: AsyncIterable<Uint8Array>): Promise<string> {
  const collected: Uint8Array[] = [];
  let size = 0;
  let values = 0;
  for await (const chunk of chunks) {
    collected.push(chunk);
    size += chunk.length;
    for (const byte of chunk) if (startsValue(byte)) values++;
    if (size > MAX_TEXT_BYTES || values > MAX_TEXT_VALUES) throw noArchive();
  }
  return Buffer.concat(collected).toString();
}

/** The start of a response that reports an error. */
async function previewOf(response: HttpResponse, length: number): Promise<string> {
  let text = "";
  try {
    for await (const chunk of response.body ?? []) {
      text += Buffer.from(chunk).toString();
      if (text.length >= length) break;
    }
  } catch {
    // What has arrived will do.
  }
  return text.slice(0, length).replace(/\s+/g, " ").trim() || "(empty)";
}

/** The archive URL that a JSON response names. */
function namedUrl(text: string): string | null {
  try {
    const record = JSON.parse(text);
    const url = record?.url || record?.downloadUrl;
    return typeof url === "string" && /^https?:\/\//i.test(url) ? url : null;
  } catch {
    return null;
  }
}

/** Fetches project archives and their binaries. */
export class ArchiveFetcher {
  /** Ends the current request unless it is refreshed. */
  private silence: NodeJS.Timeout | undefined;

  constructor(
    private readonly http: HttpClient,
    private readonly signal: AbortSignal,
  ) {}

  /** Resolves a URL to an archive. The response may be the archive, another URL, or the JSON to build it from. */
  async fetchArchive(url: string, depth = 0): Promise<IncomingArchive> {
    if (depth > MAX_INDIRECTIONS) throw new Error("Download redirection depth exceeded");
    const response = await this.request(url);
    if (!response.ok) {
      const { status, statusText, headers } = response;
      const { host, path } = summarizeDownloadUrl(url);
      const contentType = headers.get("content-type");
      const bodyPreview = await previewOf(response, 400);
      const details = { status, statusText, depth, host, path, contentType, bodyPreview };
      console.error("[download:qelt3] archive HTTP error", details);
      throw new Error(`${DOWNLOAD_FAILED}: ${status} ${host}${path}`);
    }

    const chunks = this.chunksOf(response);
    const head = (await chunks.next()).value ?? new Uint8Array();
    if (isZipBuffer(head)) {
      return { chunks: joined(head, chunks), origin: "received" };
    }

    const text = (await readText(joined(head, chunks))).trim();
    if (/^https?:\/\/\S+$/i.test(text)) return this.fetchArchive(text, depth + 1);
    const sharedProject = parseSharedProjectPayload(text);
    if (sharedProject) return { chunks: this.buildZipFromSharedProject(sharedProject), origin: "built" };
    const next = namedUrl(text);
    if (next) return this.fetchArchive(next, depth + 1);
    throw noArchive();
  }

  /** A shared project's JSON from the first URL that returns it. */
  async fetchSharedProjectSnapshot(urls: readonly string[]): Promise<SharedProjectPayload | null> {
    for (const url of urls) {
      const sharedProject = await this.fetchSnapshot(url).catch(() => null);
      if (sharedProject) return sharedProject;
    }
    return null;
  }

  private async fetchSnapshot(url: string): Promise<SharedProjectPayload | null> {
    const response = await this.request(url);
    const chunks = this.chunksOf(response);
    const head = (await chunks.next()).value ?? new Uint8Array();
    if (response.ok && !isZipBuffer(head))
      return parseSharedProjectPayload(await readText(joined(head, chunks)));
    await chunks.return();
    return null;
  }

  private buildZipFromSharedProject(sharedProject: SharedProjectPayload): AsyncIterable<Uint8Array> {
    return storedZip(this.archiveEntries(sharedProject));
  }

  private async *archiveEntries(sharedProject: SharedProjectPayload): AsyncGenerator<StoredZipEntry> {
    const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(sharedProject);
    yield { name: "binaries/", chunks: [] };
    yield { name: "nodes/", chunks: [] };
    // If nodes share an id, the last one wins and takes the position of the first.
    for (const [id, contents] of new Map(nodeFiles.map((file) => [file.id, file.contents]))) {
      yield { name: `nodes/${id}`, chunks: [Buffer.from(contents)] };
    }
    for (const [id, url] of binaryUrls) {
      yield { name: `binaries/${id}`, chunks: verified(id, await this.fetchBinary(id, url)) };
    }
  }

  private async fetchBinary(id: string, url: string): Promise<AsyncIterable<Uint8Array>> {
    const response = await this.request(url, id);
    if (response.ok) return this.chunksOf(response);
    const { status } = response;
    const { host, path } = summarizeDownloadUrl(url);
    const bodyPreview = await previewOf(response, 240);
    console.error("[download:qelt3] binary HTTP error", { status, host, path, bodyPreview });
    throw new Error(`${BINARY_FAILED}: ${status} ${host}${path}`);
  }

  /**
   * Follows redirects manually, so that every URL is checked and gets only its own cookies. The project's author chooses
   * the URL of a binary, so that response can't change the session.
   */
  private async request(url: string, binaryId?: string): Promise<HttpResponse> {
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      assertFetchableUrl(url);
      const credentials = archiveFetchCredentials(url, binaryId);
      const keepsCookies = credentials === "include" && binaryId === undefined;
      const signal = AbortSignal.any([this.signal, this.watchForSilence()]);
      const response = await this.http
        .fetch(url, { credentials, keepsCookies, redirect: "manual", signal })
        .catch((error) => Promise.reject(explainFailure(error)));
      this.silence?.refresh();
      const target = redirectTarget(url, response);
      if (target === null) return response;
      await response.body?.cancel();
      url = target;
    }
    throw new Error("Download redirection depth exceeded");
  }

  /** Returns the signal for the next request. Requests follow each other, so one timer serves them all. */
  private watchForSilence(): AbortSignal {
    const stalled = new AbortController();
    const stop = () => stalled.abort(new Error("The server has stopped sending the project"));
    clearTimeout(this.silence);
    this.silence = setTimeout(stop, MAX_SILENCE_MS).unref();
    return stalled.signal;
  }

  /** A body's chunks, the first of which is long enough to show a signature. */
  private async *chunksOf({ body }: HttpResponse): AsyncGenerator<Uint8Array, void> {
    let head: Uint8Array | null = new Uint8Array();
    try {
      for await (const chunk of body ?? []) {
        this.silence?.refresh();
        if (head === null) {
          yield chunk;
          continue;
        }
        head = head.length === 0 ? chunk : Buffer.concat([head, chunk]);
        if (head.length < ZIP_SIGNATURE.length) continue;
        yield head;
        head = null;
      }
    } catch (error) {
      throw explainFailure(error);
    }
    if (head !== null) yield head;
  }
}
