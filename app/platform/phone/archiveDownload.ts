import { type Zippable, zipSync } from "fflate";
import { fromBase64 } from "../../../shared/base64";
import { BINARY_FAILED, DOWNLOAD_FAILED, TOO_LARGE } from "../../../shared/downloadErrors";
import { isOrbidenHost } from "../../../shared/platformDomain";
import {
  archiveFetchCredentials,
  checkBinary,
  isNamedByHash,
  listSharedProjectArchiveEntries,
  parseSharedProjectPayload,
  type SharedProjectPayload,
} from "../../../shared/qelt3/fromSharedProject";
import { isHttpUrl } from "../../../shared/url/external";
import { assertFetchableUrl } from "../../../shared/url/fetchableUrl";
import { MAX_REDIRECTS, redirectTarget } from "../../../shared/url/redirectTarget";
import { summarizeUrl } from "../../../shared/url/summarizeUrl";
import { readBody } from "../../lib/readBody";
import type { PhoneShell } from "./phoneShell";
import { isSuccess } from "./platformRequests";

/** How long a server may send nothing. iPhones would take a time-out for the connection in its place. */
const READ_TIMEOUT_MS = 120000;
const MAX_INDIRECTIONS = 2;
/** An archive is held in memory. */
const MAX_BYTES = 2 ** 30;

/** The signatures of a normal, an empty and a spanned ZIP archive. */
const ZIP_SIGNATURES = ["80,75,3,4", "80,75,5,6", "80,75,7,8"];

type Bytes = Uint8Array<ArrayBuffer>;

export interface ArchiveDownload {
  readonly bytes: Bytes;
  /** Built here from the project's JSON, which holds every customizer. */
  readonly fromSharedProject: boolean;
}

export const isZip = (bytes: Uint8Array): boolean => ZIP_SIGNATURES.includes(bytes.subarray(0, 4).join());

/** The bytes of a native response, which the shell delivers as bytes, base64, text or parsed JSON. */
function nativePayloadToBytes(data: unknown): Bytes {
  if (data instanceof ArrayBuffer) return new Uint8Array(data);
  if (ArrayBuffer.isView(data)) {
    return new Uint8Array(data.buffer as ArrayBuffer, data.byteOffset, data.byteLength).slice();
  }
  const encoder = new TextEncoder();
  if (typeof data === "object" && data !== null) return encoder.encode(JSON.stringify(data));
  if (typeof data !== "string") throw new Error("Unexpected native HTTP payload");
  if (/^\s*(?:[{[]|https?:\/\/)/i.test(data)) return encoder.encode(data);
  try {
    return fromBase64(data);
  } catch {
    return encoder.encode(data);
  }
}

/** The phone reads some URLs in another way than the page, which has judged them. Their normal form leaves no doubt. */
function toNativeUrl(url: string): string {
  const normal = new URL(url);
  normal.hash = "";
  return normal.href;
}

/** Fetches archives on the device, or builds them there from a project's JSON. */
export class ArchiveDownloader {
  constructor(
    private readonly shell: PhoneShell,
    private readonly signal: AbortSignal,
  ) {}

  /** Resolves for any response, whatever its status. */
  async nativeFetchBytes(
    url: string,
    binaryId?: string,
  ): Promise<{ readonly status: number; readonly bytes: Bytes }> {
    const { signal } = this;
    signal.throwIfAborted();
    assertFetchableUrl(url);
    try {
      for (let redirects = 0; this.fetchesNatively(url, binaryId); redirects++) {
        if (redirects > MAX_REDIRECTS) throw new Error("Too many redirects");
        const { status, data, headers } = await this.shell.Plugins.CapacitorHttp.request({
          method: "GET",
          url: toNativeUrl(url),
          responseType: "arraybuffer",
          readTimeout: READ_TIMEOUT_MS,
          disableRedirects: true, // the next URL may have to be requested without cookies
        });
        signal.throwIfAborted(); // it can't stop a native request
        const location = String(headers.location ?? headers.Location ?? "");
        const target = redirectTarget(url, { status, headers: { get: () => location } });
        if (target === null) {
          // The phone parses JSON, so only the web view has the bytes that a hash names.
          const isParsed = String(headers["content-type"]).toLowerCase().includes("application/json");
          if (isParsed && isSuccess(status) && isNamedByHash(binaryId)) break;
          return { status, bytes: nativePayloadToBytes(data) };
        }
        assertFetchableUrl(target);
        url = target;
      }
      const credentials = this.isIphone ? "omit" : archiveFetchCredentials(url, binaryId);
      // The web view's cache also answers with what came for the viewer's cookies.
      const cache = isNamedByHash(binaryId) ? "default" : "no-store";
      const response = await fetch(url, { credentials, cache, signal });
      const body = await readBody(response, MAX_BYTES);
      return { status: response.status, bytes: new Uint8Array(await body.arrayBuffer()) };
    } catch (error) {
      signal.throwIfAborted();
      const { message } = error as Error;
      throw new Error(`${DOWNLOAD_FAILED}: ${message} (${summarizeUrl(url)})`, { cause: error });
    }
  }

  async fetchArchiveBytes(url: string, depth = 0): Promise<ArchiveDownload> {
    if (depth > MAX_INDIRECTIONS) throw new Error("Download redirection depth exceeded");
    const { status, bytes } = await this.nativeFetchBytes(url);
    if (!isSuccess(status)) throw new Error(`${DOWNLOAD_FAILED}: ${status}`);
    if (isZip(bytes)) return { bytes, fromSharedProject: false };
    return this.archiveFromTextPayload(new TextDecoder().decode(bytes).trim(), url, depth);
  }

  private async archiveFromTextPayload(text: string, url: string, depth: number): Promise<ArchiveDownload> {
    if (/^https?:\/\/\S+$/i.test(text)) return this.fetchArchiveBytes(text, depth + 1);
    const payload = parseSharedProjectPayload(text);
    if (payload) return { bytes: await this.buildArchiveFromSharedProject(payload), fromSharedProject: true };
    const archiveUrl = readArchiveUrl(text);
    if (archiveUrl) return this.fetchArchiveBytes(archiveUrl, depth + 1);
    const bytes = readBase64Archive(text);
    if (bytes) return { bytes, fromSharedProject: false };
    throw new Error(`Downloaded payload is not a valid .qelt3 archive (${summarizeUrl(url)})`);
  }

  private async buildArchiveFromSharedProject(payload: SharedProjectPayload): Promise<Bytes> {
    const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(payload);
    const entries: Zippable = { "binaries/": new Uint8Array(), "nodes/": new Uint8Array() };
    const encoder = new TextEncoder();
    for (const { id, contents } of nodeFiles) entries[`nodes/${id}`] = encoder.encode(contents);
    let size = 0;
    for (const [id, url] of binaryUrls) {
      const { status, bytes } = await this.nativeFetchBytes(url, id);
      if (!isSuccess(status)) throw new Error(`${BINARY_FAILED}: ${status}`);
      size += bytes.length;
      if (size > MAX_BYTES) throw new Error(`The project is ${TOO_LARGE}`);
      checkBinary(id, new Uint8Array(await crypto.subtle.digest("SHA-1", bytes)));
      entries[`binaries/${id}`] = bytes;
    }
    return zipSync(entries, { level: 0 });
  }

  private get isIphone(): boolean {
    return (this.shell.isNativePlatform?.() ?? true) && this.shell.getPlatform() === "ios";
  }

  /** The web view of an iPhone sends no cookies to the platform, and native requests always do. */
  private fetchesNatively(url: string, binaryId?: string): boolean {
    const takesCookies = archiveFetchCredentials(url, binaryId) === "include";
    const host = new URL(url).hostname.replace(/\.$/, ""); // "example.com." is the same host
    return this.isIphone && (takesCookies || !isOrbidenHost(host));
  }
}

function readArchiveUrl(text: string): string | null {
  try {
    const { url, downloadUrl } = JSON.parse(text);
    const archiveUrl = url || downloadUrl;
    return isHttpUrl(archiveUrl) ? archiveUrl : null;
  } catch {
    return null;
  }
}

function readBase64Archive(text: string): Bytes | null {
  if (text.length < 8 || !/^[A-Za-z0-9+/=\s]+$/.test(text)) return null;
  try {
    const bytes = fromBase64(text);
    return isZip(bytes) ? bytes : null;
  } catch {
    return null;
  }
}
