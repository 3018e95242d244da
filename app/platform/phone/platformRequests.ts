import type { NativeHttpAnswer, PhonePlugins } from "./phoneShell";

const COOKIE_HEADERS = ["set-cookie", "Set-Cookie", "setCookie", "SetCookie"];
const SYNC_PAUSE_MS = 1500;

export const isSuccess = (status: number): boolean => status >= 200 && status < 300;

/** The body of an answer as a record, whether the shell parsed it or left it as text; null for anything else. */
export function readJsonBody(data: unknown): object | null {
  if (typeof data !== "string") return typeof data === "object" ? data : null;
  try {
    const value: unknown = JSON.parse(data);
    return typeof value === "object" ? value : null;
  } catch {
    return null;
  }
}

function readSetCookies(headers: NativeHttpAnswer["headers"]): string[] {
  const value = headers[COOKIE_HEADERS.find((name) => name in headers) ?? ""];
  if (Array.isArray(value)) return value.filter((cookie) => typeof cookie === "string");
  return typeof value === "string" && value.trim() !== "" ? [value] : [];
}

/** Sends the platform's requests natively, and gives the web view the cookies that the answers set. */
export class PlatformRequests {
  private syncInFlight = false;
  private lastSyncKey = "";
  private lastSyncAt = 0;

  constructor(private readonly plugins: Pick<PhonePlugins, "CapacitorHttp" | "AuthCookies">) {}

  /** Leaves the web view's cookies alone: for requests that end the session. */
  postOnly(url: string, data: object): Promise<NativeHttpAnswer> {
    const headers = { "Content-Type": "application/json" };
    return this.plugins.CapacitorHttp.request({ method: "POST", url, headers, data });
  }

  async post(url: string, data: object): Promise<NativeHttpAnswer> {
    const answer = await this.postOnly(url, data);
    await this.syncCookiesFromResponse(url, answer);
    return answer;
  }

  async get(url: string): Promise<NativeHttpAnswer> {
    const answer = await this.plugins.CapacitorHttp.request({ method: "GET", url });
    await this.syncCookiesFromResponse(url, answer);
    return answer;
  }

  /** Asks for the head of a page and stays where a redirect would lead away. */
  head(url: string): Promise<NativeHttpAnswer> {
    return this.plugins.CapacitorHttp.request({ method: "HEAD", url, disableRedirects: true });
  }

  private async syncCookiesFromResponse(url: string, { headers }: NativeHttpAnswer): Promise<void> {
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
      // The session lives natively; the web view only does without it for its own requests.
    } finally {
      this.syncInFlight = false;
    }
  }
}
