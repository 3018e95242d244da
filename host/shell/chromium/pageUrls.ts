export const PAGE_HOST = "localhost";
/** The app page's origin in the browser. It is mapped to the page server, whatever port that listens on. */
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** The path prefix of stored call results and custom schemes. */
export const SHELL_PATH = "/.shell";

/**
 * The page server's path for a URL of a custom scheme; null for other URLs. This function's source is injected
 * into the page, so it may use only its arguments.
 */
export function schemePath(url: string, schemes: readonly string[], shellPath: string): string | null {
  const match = /^([^:/?#]+):\/*([^#]*)/.exec(url);
  if (match === null || !schemes.includes(match[1].toLowerCase())) return null;
  return `${shellPath}/${match[1].toLowerCase()}/${match[2]}`;
}

/** Translates between the URLs that the host uses and those that the browser sees. */
export class PageUrls {
  /** What the page's origin maps to: the file system or a development server. */
  base = "file://";

  toBrowser(url: string): string {
    return url.startsWith(`${this.base}/`) ? PAGE_ORIGIN + url.slice(this.base.length) : url;
  }

  toHost(url: string): string {
    return url.startsWith(`${PAGE_ORIGIN}/`) ? this.base + url.slice(PAGE_ORIGIN.length) : url;
  }
}
