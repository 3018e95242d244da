import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { isOrbidenHost } from "../shared/platformDomain";
import { BodyTooLargeError, PlatformRequest, type PlatformResponse, text } from "./http";
import { html } from "./pages/html";
import { page } from "./pages/page";
import { Platform } from "./platform";
import { findRoute } from "./routes";
import { appPageFile } from "./services/appPage";

export interface PlatformOptions {
  /** 0 picks any free port. */
  readonly port: number;
  /** Holds the platform's state; created if missing. */
  readonly dataFolder: string;
  /** The built app page, served at "/". */
  readonly pageFolder?: string;
}

export interface LocalPlatform {
  readonly url: string;
  close(): Promise<void>;
  /** Restores the sample data and ends all sessions. */
  reset(): void;
  /** Makes requests with this path prefix get a status, or hang, until the returned function is called. */
  injectFault(pathStart: string, behaviour: number | "hang"): () => void;
  /** While offline every connection breaks, as if there were no network. */
  setOnline(online: boolean): void;
}

const LOOPBACK = "127.0.0.1";

/** Any other name is a foreign site whose DNS entry points at this machine. */
const OWN_HOST = /^(?:localhost|127\.0\.0\.1)(?::\d+)?$/i;

/** Pages on other local ports, such as the app's window. */
const LOCAL_ORIGIN = /^http:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/;

/** Whether a page of a foreign site sent a request that may change something; the browser adds the user's cookie. */
function isForged({ method = "GET", url = "", headers }: IncomingMessage): boolean {
  const { origin, cookie } = headers;
  if (["GET", "HEAD", "OPTIONS"].includes(method) || origin === undefined || isOwnOrigin(origin))
    return false;
  // A viewer in a shop's page may do what any visitor of a share page may.
  return !isForwarded(headers) || Boolean(cookie) || !url.startsWith("/api/qelt-");
}

const isOwnOrigin = (origin: string): boolean =>
  LOCAL_ORIGIN.test(origin) || (URL.canParse(origin) && isOrbidenHost(new URL(origin).hostname));

/** Only a request for a real platform host is. Browsers let no page set the header. */
const isForwarded = (headers: IncomingHttpHeaders): boolean => headers["x-forwarded-host"] !== undefined;

/** Shops' pages may read what needs no session, but on this machine only those that it serves itself. */
function crossOriginHeaders({ headers }: IncomingMessage): Record<string, string> {
  const { origin } = headers;
  // Without `Vary`, a response cached for an image element would fail a later `fetch`.
  if (origin === undefined || !(isOwnOrigin(origin) || isForwarded(headers))) return { Vary: "Origin" };
  return {
    "Access-Control-Allow-Origin": origin,
    ...(isOwnOrigin(origin) && { "Access-Control-Allow-Credentials": "true" }),
    "Access-Control-Allow-Headers": "Content-Type, x-amz-checksum-sha256",
    "Access-Control-Allow-Methods": "GET, POST, PUT",
    Vary: "Origin",
  };
}

const notFound = (request: PlatformRequest): PlatformResponse =>
  page(
    "Not found",
    html`<h1>There is nothing here</h1><p>Check the address, or go back to <a href="${request.urlOf("www", "/dashboard/")}">your account</a>.</p>`,
    { status: 404, request },
  );

export async function startPlatform(options: PlatformOptions): Promise<LocalPlatform> {
  const platform = new Platform(options.dataFolder);
  const faults = new Set<readonly [pathStart: string, behaviour: number | "hang"]>();
  const sockets = new Set<Socket>();
  let isOnline = true;

  async function route(request: PlatformRequest): Promise<PlatformResponse | null> {
    for (const [pathStart, behaviour] of faults) {
      if (!request.url.pathname.startsWith(pathStart)) continue;
      return behaviour === "hang" ? null : text("", behaviour);
    }
    const handler = findRoute(request);
    if (handler !== null) return handler(platform, request);
    const { label, url } = request;
    const hasFile = label === "www" || (label === "app" && url.pathname !== "/"); // share pages load their scripts
    return (hasFile && appPageFile(options.pageFolder, url.pathname)) || notFound(request);
  }

  async function respond(message: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!OWN_HOST.test(message.headers.host ?? "") || isForged(message)) {
      response.writeHead(403).end();
      return;
    }
    const crossOrigin = crossOriginHeaders(message);
    if (message.method === "OPTIONS") {
      response.writeHead(204, crossOrigin).end();
      return;
    }
    const result = await route(new PlatformRequest(message));
    if (result === null) return;
    const headers = { ...crossOrigin, ...result.headers } as Record<string, string>;
    response.writeHead(result.status, { "Content-Length": Buffer.byteLength(result.body ?? ""), ...headers });
    response.end(message.method === "HEAD" ? undefined : result.body);
  }

  const server = createServer((message, response) => {
    respond(message, response).catch((error: unknown) => {
      if (message.readableAborted && !message.complete) return; // the client has gone
      const status = error instanceof BodyTooLargeError ? 413 : error instanceof URIError ? 400 : 500;
      if (status === 500) console.error(`${message.method} ${message.url} failed`, error);
      response.writeHead(status).end();
    });
  });
  server.keepAliveTimeout = 0; // on a busy machine, closing an idle connection races with its next request
  server.on("connection", (socket) => {
    if (!isOnline) {
      socket.destroy();
      return;
    }
    sockets.add(socket);
    socket.once("close", () => sockets.delete(socket));
  });
  const hangUp = (): void => {
    for (const socket of sockets) socket.destroy();
  };

  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port, LOOPBACK, resolve);
  });
  const { port } = server.address() as AddressInfo;

  return {
    url: `http://${LOOPBACK}:${port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        hangUp();
      }),
    reset: () => platform.reset(),
    injectFault(pathStart, behaviour) {
      const fault = [pathStart, behaviour] as const;
      faults.add(fault);
      return () => faults.delete(fault);
    },
    setOnline(online) {
      isOnline = online;
      if (!online) hangUp();
    },
  };
}
