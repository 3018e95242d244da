import { isOrbidenHost, PLATFORM_DOMAIN } from "../../shared/platformDomain";

/** Routes requests for the platform's domain to the local platform, if one is configured. */
export class PlatformRoute {
  constructor(private readonly localPlatform: string | undefined) {}

  /** The actual URL of a request, with headers that name the original host. */
  forRequest(url: string): { readonly url: string; readonly headers: Readonly<Record<string, string>> } {
    const { host, pathname, search } = new URL(url);
    if (!this.covers(host)) return { url, headers: {} };
    return {
      url: this.localPlatform + pathname + search,
      headers: { "X-Forwarded-Host": host, "X-Forwarded-Proto": "https" },
    };
  }

  /** The URL for the system browser, which can't send the host in a header, so it goes into the path. */
  forBrowser(url: string): string {
    const { host, pathname, search, hash } = new URL(url);
    if (!this.covers(host)) return url;
    const label = host.slice(0, -PLATFORM_DOMAIN.length - 1);
    const folder = label === "" || label === "www" ? "" : `/~${label}`;
    return this.localPlatform + folder + pathname + search + hash;
  }

  /** The routed URLs, as the browser's interception patterns. */
  get patterns(): readonly string[] {
    if (!this.localPlatform) return [];
    return [`https://${PLATFORM_DOMAIN}/*`, `https://*.${PLATFORM_DOMAIN}/*`];
  }

  private covers(host: string): boolean {
    return Boolean(this.localPlatform) && isOrbidenHost(host);
  }
}
