import { parseJson } from "../../../shared/parseJson";
import type { NativeHttpResponse, PhonePlugins } from "./phoneShell";

const COOKIE_HEADERS = ["set-cookie", "Set-Cookie", "setCookie", "SetCookie"];
const SYNC_PAUSE_MS = 1500;
/** How long a screen may wait for an answer that is only a yes or a no. */
export const MAX_CHECK_MS = 15_000;
/** For other requests. Some networks accept them and never answer, and the phone sets no limit by itself. */
const MAX_REQUEST_MS = 60_000;

const withLimit = (ms: number) => ({ connectTimeout: ms, readTimeout: ms });

export const isSuccess = (status: number): boolean => status >= 200 && status < 300;

/** A response body as an object, whether or not the shell has parsed it; null for anything else. */
export function readJsonBody(data: unknown): object | null {
  const body = typeof data === "string" ? parseJson(data) : data;
  return typeof body === "object" ? body : null;
}

function readSetCookies(headers: NativeHttpResponse["headers"]): string[] {
  const value = headers[COOKIE_HEADERS.find((name) => name in headers) ?? ""];
  if (Array.isArray(value)) return value.filter((cookie) => typeof cookie === "string");
  return typeof value === "string" && value.trim() !== "" ? [value] : [];
}

/** Sends platform requests natively, and copies the cookies of the responses to the web view. */
export class PlatformRequests {
  private syncInFlight = false;
  private lastSyncKey = "";
  private lastSyncAt = 0;

  constructor(private readonly plugins: Pick<PhonePlugins, "CapacitorHttp" | "AuthCookies">) {}

  /** Leaves the web view's cookies alone: for requests that end the session. */
  postOnly(url: string, data: object, limitMs = MAX_REQUEST_MS): Promise<NativeHttpResponse> {
    const headers = { "Content-Type": "application/json" };
    return this.plugins.CapacitorHttp.request({ method: "POST", url, headers, data, ...withLimit(limitMs) });
  }

  async post(url: string, data: object, limitMs?: number): Promise<NativeHttpResponse> {
    const response = await this.postOnly(url, data, limitMs);
    await this.syncCookiesFromResponse(url, response);
    return response;
  }

  async get(url: string): Promise<NativeHttpResponse> {
    const response = await this.plugins.CapacitorHttp.request({
      method: "GET",
      url,
      ...withLimit(MAX_REQUEST_MS),
    });
    await this.syncCookiesFromResponse(url, response);
    return response;
  }

  /** Sends a HEAD request without following redirects. */
  head(url: string): Promise<NativeHttpResponse> {
    const options = { disableRedirects: true, ...withLimit(MAX_CHECK_MS) };
    return this.plugins.CapacitorHttp.request({ method: "HEAD", url, ...options });
  }

  private async syncCookiesFromResponse(url: string, { headers }: NativeHttpResponse): Promise<void> {
    const setCookies = readSetCookies(headers);
    if (setCookies.length === 0 || this.syncInFlight) return;
    const key = `${url}::${setCookies.join("\n")}`;
    if (Date.now() - this.lastSyncAt < SYNC_PAUSE_MS || key === this.lastSyncKey) return;
    this.syncInFlight = true;
    try {
      await this.plugins.AuthCookies.syncOrbidenCookies({ url, setCookies });
      this.lastSyncKey = key;
      this.lastSyncAt = Date.now();
    } catch {
      // The native session is unaffected; only the web view's own requests lack the cookies.
    } finally {
      this.syncInFlight = false;
    }
  }
}
