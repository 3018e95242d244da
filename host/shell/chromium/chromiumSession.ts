/*
 * Keeps what the host has decided about the page's requests and permissions, where the code that
 * carries it out can look it up. The setters only store their argument, and a later call replaces
 * an earlier one. Until they are called, nothing is redirected, no headers are added and every
 * permission is granted.
 */
import type { CookieStore, HttpClient, SchemeResponse, ShellSession } from "../hostShell";
import type { Grants } from "./permissions";

type SchemeHandler = (url: string) => Promise<SchemeResponse>;

/** The host's configuration of the page's requests and permissions. */
export class ChromiumSession implements ShellSession {
  schemes: readonly string[] = [];
  redirect: (url: string) => string | null = () => null;
  addedHeaders: (url: string) => Readonly<Record<string, string>> = () => ({});
  grants: Grants = () => true;
  private readonly handlers = new Map<string, SchemeHandler>();

  constructor(
    readonly http: HttpClient,
    readonly cookies: CookieStore,
  ) {}

  declarePrivilegedSchemes(schemes: readonly string[]): void {
    // Replaces the list, so all schemes belong in one call.
    this.schemes = schemes;
  }

  handleScheme(scheme: string, handler: SchemeHandler): void {
    this.handlers.set(scheme, handler);
  }

  onBeforeRequest(redirect: (url: string) => string | null): void {
    this.redirect = redirect;
  }

  onResponseHeaders(addHeaders: (url: string) => Readonly<Record<string, string>>): void {
    this.addedHeaders = addHeaders;
  }

  setPermissionHandler(grants: Grants): void {
    this.grants = grants;
  }

  async fetchScheme(url: string): Promise<SchemeResponse> {
    // The protocol "app-asset:" loses its colon to match the registered name. URL parsing lowers
    // the case, so a handler registered in capitals would never be found.
    const handler = this.handlers.get(new URL(url).protocol.slice(0, -1));
    return handler ? handler(url) : { status: 404, body: "Not Found" };
  }
}
