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
import { PAGE_HOST, PAGE_ORIGIN, PageAddress, SHELL_PATH } from "./pageAddress";
import { permissionsPolicy } from "./permissions";
import { sendFile } from "./sendFile";

/**
 * Sent beside the host's own policy. The browser then opens no window and no outside program for the page; the
 * page still may do all that the list names.
 */
const SANDBOX =
  "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock";

const ANSWERS = `${SHELL_PATH}/answers/`;
const TOKEN_COOKIE = "shell-token";

export interface LoadFailure {
  readonly code: number;
  readonly description: string;
  readonly url: string;
}

/**
 * Gives the browser the app's page, the contents of custom schemes, and large answers of the host. It listens on
 * this machine only and answers nobody but the browser that was given the token.
 */
export class PageServer {
  readonly address = new PageAddress();
  readonly token = { name: TOKEN_COOKIE, value: randomBytes(32).toString("hex") };
  onLoadFailed: (failure: LoadFailure) => void = () => {};

  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch(() => response.destroy());
  });
  private prepared: Promise<unknown> = Promise.resolve();
  /** The path of the page itself. It is the browser's first request, before it has the token. */
  private pagePath = "";
  private readonly answers = new Map<string, Uint8Array | string>();
  private lastAnswer = 0;
  /** The page's own folder: no other file is served. */
  private folder = "";

  constructor(private readonly session: ChromiumSession) {}

  async start(): Promise<void> {
    await new Promise<void>((resolve, reject) => {
      this.server.once("error", reject).listen(0, "127.0.0.1", resolve);
    });
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  /** Lets the browser ask for the page while its window is still being prepared. */
  holdPage(until: Promise<unknown>): void {
    this.prepared = until;
  }

  /** Makes a page and all that lies beside it available, and answers its address in the browser. */
  show(url: string): string {
    const { protocol, origin } = new URL(url);
    const isFile = protocol === "file:";
    this.address.base = isFile ? "file://" : origin;
    this.folder = isFile ? dirname(fileURLToPath(url)) : "";
    const address = this.address.toBrowser(url);
    this.pagePath = address.slice(PAGE_ORIGIN.length).replace(/#.*$/, "");
    return address;
  }

  /** Keeps a value until the page fetches it, once, from the answered address. */
  store(value: Uint8Array | string): string {
    const address = ANSWERS + ++this.lastAnswer;
    this.answers.set(address, value);
    return address;
  }

  dropStored(): void {
    this.answers.clear();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { headers, url = "/" } = request;
    if (headers.host !== PAGE_HOST) return end(response, 403, "Forbidden");
    const { name, value } = this.token;
    if (url === this.pagePath) await this.prepared;
    else if (!headers.cookie?.split("; ").includes(`${name}=${value}`))
      return end(response, 403, "Forbidden");
    if (url.startsWith(ANSWERS)) return this.sendStored(url, response);
    if (url.startsWith(`${SHELL_PATH}/`)) return this.sendScheme(schemeAddress(url), response);

    const address = this.address.toHost(`http://${PAGE_HOST}${url}`);
    const redirected = this.session.redirect(address);
    if (redirected !== null) return this.sendScheme(redirected, response);
    for (const [header, text] of Object.entries(this.session.addedHeaders(address))) {
      response.appendHeader(header, text);
    }
    response.appendHeader("Content-Security-Policy", SANDBOX);
    response.setHeader("Permissions-Policy", permissionsPolicy(this.session.grants));
    const isPage = headers["sec-fetch-dest"] === "document";
    const failure = await (this.folder ? this.sendFile(address, response) : forward(address, response));
    if (failure && isPage) this.onLoadFailed({ ...failure, url: address });
  }

  private async sendFile(address: string, response: ServerResponse): Promise<NetError | null> {
    const path = fileURLToPath(address.replace(/[?#].*$/, ""));
    if (path.startsWith(this.folder + sep) && (await sendFile(path, response))) return null;
    end(response, 404, "Not Found");
    return FILE_NOT_FOUND;
  }

  private async sendScheme(url: string, response: ServerResponse): Promise<void> {
    const { status, headers, body }: SchemeResponse = await this.session.answerScheme(url);
    response.statusCode = status;
    for (const [name, value] of Object.entries(headers ?? {})) response.setHeader(name, value);
    if (typeof body === "string") return end(response, status, body);
    if (!(await sendFile(body.file, response))) response.destroy();
  }

  private sendStored(address: string, response: ServerResponse): void {
    const value = this.answers.get(address);
    this.answers.delete(address);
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
const schemeAddress = (url: string): string => url.slice(SHELL_PATH.length + 1).replace("/", ":///");

/** Passes a request on to the development server. */
async function forward(address: string, response: ServerResponse): Promise<NetError | null> {
  const answer = await fetch(address).catch(() => null);
  if (answer === null) {
    end(response, 502, "Bad Gateway");
    return CONNECTION_REFUSED;
  }
  response.statusCode = answer.status;
  const type = answer.headers.get("Content-Type");
  if (type) response.setHeader("Content-Type", type);
  if (answer.body) await pipeline(Readable.fromWeb(answer.body as ReadableStream), response);
  else response.end();
  return null;
}
