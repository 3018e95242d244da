/*
 * Answers each browser request from one of four sources: a stored call result, a custom scheme's
 * handler, a file in the page's folder, or the development server. `show` picks between the last
 * two and sets the URL mapping, so it has to run before the page is requested. `respond` checks
 * the host name first, then the token for paths under the shell prefix, and only then chooses the
 * source. The helpers that fetch a page's files return a network error instead of throwing, which
 * is how a failed page load reaches `onLoadFailed`.
 */
import { randomBytes } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, sep } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { fileURLToPath } from "node:url";
import type { SchemeResponse } from "../hostShell";
import type { ChromiumSession } from "./chromiumSession";
import { PAGE_HOST, PAGE_ORIGIN, PageUrls, SHELL_PATH } from "./pageUrls";
import { permissionsPolicy } from "./permissions";
import { sendFile } from "./sendFile";

/** Sent in addition to the host's policy. It blocks popups and external protocols, and allows what it lists. */
const SANDBOX =
  "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock";

const RESULTS_PATH = `${SHELL_PATH}/results/`;
const TOKEN_COOKIE = "shell-token";

export interface LoadFailure {
  readonly code: number;
  readonly description: string;
  readonly url: string;
}

/** Serves the app page, custom schemes and large call results. It listens on loopback only; user data takes a token. */
export class PageServer {
  readonly urls = new PageUrls();
  /**
   * Made anew for each server: 32 random bytes, written as 64 hex digits. Whoever opens the
   * browser has to set this cookie there, since the server doesn't send it.
   */
  readonly token = { name: TOKEN_COOKIE, value: randomBytes(32).toString("hex") };
  onLoadFailed: (failure: LoadFailure) => void = () => {};

  private readonly server = createServer((request, response) => {
    // A failure may come after the headers have gone out, when no error status can be sent any
    // more, so the connection is cut instead.
    this.respond(request, response).catch(() => response.destroy());
  });
  /**
   * Already resolved, so the page isn't delayed unless `holdPage` is called.
   */
  private prepared: Promise<unknown> = Promise.resolve();
  /** The path of the page itself. It is the browser's first request. */
  private pagePath = "";
  private readonly results = new Map<string, Uint8Array | string>();
  private lastResultId = 0;
  /** The page's own folder: no other file is served. */
  private folder = "";

  constructor(private readonly session: ChromiumSession) {}

  async start(): Promise<void> {
    await new Promise<void>((resolve, reject) => {
      // Port 0 lets the system choose a free port, which `port` can report once this has resolved.
      this.server.once("error", reject).listen(0, "127.0.0.1", resolve);
    });
  }

  get port(): number {
    // `address()` is null until the server listens, so reading the port before `start` has
    // finished throws.
    return (this.server.address() as AddressInfo).port;
  }

  close(): void {
    this.server.close();
    // `close` alone only stops new connections; a response still being streamed would keep its
    // connection open.
    this.server.closeAllConnections();
  }

  /** Delays the page's response until the window is ready. */
  holdPage(until: Promise<unknown>): void {
    this.prepared = until;
  }

  /** Serves a page and its folder, and returns the page's URL in the browser. */
  show(url: string): string {
    const { protocol, origin } = new URL(url);
    const isFile = protocol === "file:";
    this.urls.base = isFile ? "file://" : origin;
    // An empty folder is also the sign that `respond` should forward requests to the development
    // server.
    this.folder = isFile ? dirname(fileURLToPath(url)) : "";
    const target = this.urls.toBrowser(url);
    this.pagePath = target.slice(PAGE_ORIGIN.length).replace(/#.*$/, "");
    return target;
  }

  /** Stores a value and returns the URL from which the page can fetch it once. */
  store(value: Uint8Array | string): string {
    // The first value gets `/.shell/results/1`. The counter isn't reset by `dropStored`, so an old
    // URL can't lead to a newer value.
    const target = RESULTS_PATH + ++this.lastResultId;
    this.results.set(target, value);
    return target;
  }

  dropStored(): void {
    this.results.clear();
  }

  private async respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { headers, url = "/" } = request;
    // An exact match: the same name with a port is refused too.
    if (headers.host !== PAGE_HOST) return end(response, 403, "Forbidden");
    const { name, value } = this.token;
    if (url === this.pagePath) await this.prepared;
    // The app's own files aren't secret, and the engine fetches its assets without credentials.
    if (url.startsWith(`${SHELL_PATH}/`) && !headers.cookie?.split("; ").includes(`${name}=${value}`))
      return end(response, 403, "Forbidden");
    // Must precede the next check, whose prefix also matches result paths and would treat
    // `results` as a scheme.
    if (url.startsWith(RESULTS_PATH)) return this.sendStored(url, response);
    if (url.startsWith(`${SHELL_PATH}/`)) return this.sendScheme(schemeUrl(url), response);

    const target = this.urls.toHost(`http://${PAGE_HOST}${url}`);
    const redirected = this.session.redirect(target);
    if (redirected !== null) return this.sendScheme(redirected, response);
    // Appended rather than set, so that a content security policy among these headers stays beside
    // the sandbox policy below. Browsers enforce every such policy they receive.
    for (const [header, text] of Object.entries(this.session.addedHeaders(target))) {
      response.appendHeader(header, text);
    }
    response.appendHeader("Content-Security-Policy", SANDBOX);
    response.setHeader("Permissions-Policy", permissionsPolicy(this.session.grants));
    // Browsers send `document` for top-level navigations only, so a missing image or frame isn't
    // reported as a failed page.
    const isPage = headers["sec-fetch-dest"] === "document";
    const failure = await (this.folder ? this.sendFile(target, response) : forward(target, response));
    if (failure && isPage) this.onLoadFailed({ ...failure, url: target });
  }

  private async sendFile(target: string, response: ServerResponse): Promise<NetError | null> {
    // The URL parser resolves `..` and `%2e%2e` here, so the folder check below sees the path that
    // will be opened.
    const path = fileURLToPath(target.replace(/[?#].*$/, ""));
    // The separator matters: without it, the folder `/app/page` would also admit
    // `/app/page-old/x`.
    if (path.startsWith(this.folder + sep) && (await sendFile(path, response))) return null;
    end(response, 404, "Not Found");
    return FILE_NOT_FOUND;
  }

  private async sendScheme(url: string, response: ServerResponse): Promise<void> {
    const { status, headers, body }: SchemeResponse = await this.session.fetchScheme(url);
    // Status and headers are set before the body because `sendFile` builds on them: it keeps a
    // given content type and replaces the status with 206 or 416 for a range.
    response.statusCode = status;
    for (const [name, value] of Object.entries(headers ?? {})) response.setHeader(name, value);
    if (typeof body === "string") return end(response, status, body);
    if (!(await sendFile(body.file, response))) response.destroy();
  }

  private sendStored(target: string, response: ServerResponse): void {
    const value = this.results.get(target);
    // Removed before it is sent, so a repeated request gets a 404 and large values don't pile up.
    this.results.delete(target);
    // Compared with undefined because an empty string is a valid stored value.
    response.statusCode = value === undefined ? 404 : 200;
    response.setHeader("Cache-Control", "no-store");
    response.end(value);
  }
}

type NetError = Omit<LoadFailure, "url">;

const FILE_NOT_FOUND: NetError = { code: -6, description: "ERR_FILE_NOT_FOUND" };
const CONNECTION_REFUSED: NetError = { code: -102, description: "ERR_CONNECTION_REFUSED" };

function end(response: ServerResponse, status: number, text: string): void {
  response.statusCode = status;
  if (!response.hasHeader("Content-Type")) response.setHeader("Content-Type", "text/plain; charset=utf-8");
  response.end(text);
}

/** Undoes `schemePath`. */
const schemeUrl = (url: string): string => url.slice(SHELL_PATH.length + 1).replace("/", ":///");

/** Proxies a request to the development server. */
async function forward(target: string, response: ServerResponse): Promise<NetError | null> {
  // `fetch` rejects when no response arrives, not for an error status. A 404 from the development
  // server is therefore passed on as it is and isn't reported as a load failure.
  const upstream = await fetch(target).catch(() => null);
  if (upstream === null) {
    end(response, 502, "Bad Gateway");
    return CONNECTION_REFUSED;
  }
  response.statusCode = upstream.status;
  // Other headers are left out. `fetch` has already decompressed the body, so the upstream's
  // encoding and length might no longer describe it.
  const type = upstream.headers.get("Content-Type");
  if (type) response.setHeader("Content-Type", type);
  if (upstream.body) await pipeline(Readable.fromWeb(upstream.body as ReadableStream), response);
  else response.end();
  return null;
}
