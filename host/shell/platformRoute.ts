import { isOrbidenHost, PLATFORM_DOMAIN } from "../../shared/platformDomain";

/** Leads requests for the platform's domain to a server on this machine, when one stands in for it. */
export class PlatformRoute {
  constructor(private readonly localPlatform: string | undefined) {}

  /** Where a request really goes, with the headers that name the host it was meant for. */
  forRequest(url: string): { readonly url: string; readonly headers: Readonly<Record<string, string>> } {
    const { host, pathname, search } = new URL(url);
    if (!this.covers(host)) return { url, headers: {} };
    return {
      url: this.localPlatform + pathname + search,
      headers: { "X-Forwarded-Host": host, "X-Forwarded-Proto": "https" },
    };
  }

  /** The same page for a browser, which can't name the host in a header: it goes into the path. */
  forBrowser(url: string): string {
    const { host, pathname, search, hash } = new URL(url);
    if (!this.covers(host)) return url;
    const label = host.slice(0, -PLATFORM_DOMAIN.length - 1);
    const folder = label === "" || label === "www" ? "" : `/~${label}`;
    return this.localPlatform + folder + pathname + search + hash;
  }

  /** Patterns of the addresses that are led elsewhere, as the browser writes them. */
  get patterns(): readonly string[] {
    if (!this.localPlatform) return [];
    return [`https://${PLATFORM_DOMAIN}/*`, `https://*.${PLATFORM_DOMAIN}/*`];
  }

  private covers(host: string): boolean {
    return Boolean(this.localPlatform) && isOrbidenHost(host);
  }
}
