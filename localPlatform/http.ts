import type { IncomingMessage } from "node:http";
import { parseJson } from "../shared/parseJson";
import { PLATFORM_DOMAIN } from "../shared/platformDomain";
import { isRecord, type Json } from "../shared/qelt3/ids";

/** The platform's hosts, by the first label of their names. */
export type HostLabel = "www" | "app" | "public" | "cloudfront";

export interface PlatformResponse {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string | readonly string[]>>;
  readonly body?: string | Uint8Array;
}

const MEGABYTE = 1024 * 1024;

/** The server responds to it with status 413. */
export class BodyTooLargeError extends Error {}

/** A request and its URL: forwarded for a real platform host, or sent directly by a browser. */
export class PlatformRequest {
  readonly method: string;
  readonly label: string;
  readonly url: URL;
  /** The named segments of the matching route. */
  params: Readonly<Record<string, string>> = {};
  /** The domain that the request was forwarded for; null for a direct request. */
  readonly forwardedDomain: string | null;
  private readonly ownOrigin: string;

  constructor(private readonly message: IncomingMessage) {
    this.method = message.method ?? "GET";
    this.ownOrigin = `http://${message.headers.host}`;
    const url = new URL(message.url ?? "/", this.ownOrigin);
    const forwarded = message.headers["x-forwarded-host"];
    if (typeof forwarded === "string") {
      const host = forwarded.toLowerCase();
      const dot = host.indexOf(".");
      this.label = host === PLATFORM_DOMAIN ? "www" : host.slice(0, dot);
      this.forwardedDomain = host === PLATFORM_DOMAIN ? host : host.slice(dot + 1);
    } else {
      const [, label, path] = /^\/~([a-z]+)(\/.*)$/.exec(url.pathname) ?? [];
      this.label = label ?? "www";
      this.forwardedDomain = null;
      if (path !== undefined) url.pathname = path;
    }
    this.url = url;
  }

  /** The URL of a path on a platform host, in the form that this request's client can reach. */
  urlOf(label: HostLabel, path: string): string {
    if (this.forwardedDomain !== null) return `https://${label}.${this.forwardedDomain}${path}`;
    return label === "www" ? this.ownOrigin + path : `${this.ownOrigin}/~${label}${path}`;
  }

  header(name: string): string | undefined {
    const value = this.message.headers[name];
    return typeof value === "string" ? value : undefined;
  }

  cookie(name: string): string | undefined {
    const pairs = (this.header("cookie") ?? "").split("; ").map((pair) => pair.split("="));
    return pairs.find(([key]) => key === name)?.[1];
  }

  async bytes(maxBytes = 512 * MEGABYTE): Promise<Buffer<ArrayBuffer>> {
    const chunks: Buffer[] = [];
    let size = 0;
    // Reads to the end in any case: leaving the loop would close the connection without a response.
    for await (const chunk of this.message as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size <= maxBytes) chunks.push(chunk);
    }
    if (size > maxBytes) throw new BodyTooLargeError();
    return Buffer.concat(chunks);
  }

  /** The body as it arrives. */
  chunks(): AsyncIterable<Uint8Array> {
    return this.message;
  }

  async text(maxBytes = 32 * MEGABYTE): Promise<string> {
    return (await this.bytes(maxBytes)).toString("utf8");
  }

  /** The multipart body; empty if it is malformed. */
  async formData(): Promise<FormData> {
    const headers = { "Content-Type": this.header("content-type") ?? "" };
    return new Response(await this.bytes(), { headers }).formData().catch(() => new FormData());
  }

  /** The JSON body; empty unless it is an object. */
  async json(maxBytes?: number): Promise<Json> {
    const body = await this.text(maxBytes);
    const value = parseJson(body);
    return isRecord(value) ? value : {};
  }

  async form(): Promise<URLSearchParams> {
    return new URLSearchParams(await this.text());
  }
}

export function json(
  value: unknown,
  status = 200,
  headers: PlatformResponse["headers"] = {},
): PlatformResponse {
  return { status, headers: { "Content-Type": "application/json", ...headers }, body: JSON.stringify(value) };
}

export function text(body: string, status = 200): PlatformResponse {
  return { status, headers: { "Content-Type": "text/plain; charset=utf-8" }, body };
}

export function redirect(location: string, headers: PlatformResponse["headers"] = {}): PlatformResponse {
  return { status: 302, headers: { Location: location, ...headers } };
}
