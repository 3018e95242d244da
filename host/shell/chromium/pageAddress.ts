export const PAGE_HOST = "localhost";
/** Where the browser finds the app's page. The shell's own server answers there, whatever port it listens on. */
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** Below it lies what has no file: answers of the host, and the schemes. */
export const SHELL_PATH = "/.shell";

/**
 * The path under which the page server answers for an address of a custom scheme; null for other addresses.
 * The page runs this function's text: it may use nothing but its arguments.
 */
export function schemePath(url: string, schemes: readonly string[], shellPath: string): string | null {
  const match = /^([^:/?#]+):\/*([^#]*)/.exec(url);
  if (match === null || !schemes.includes(match[1].toLowerCase())) return null;
  return `${shellPath}/${match[1].toLowerCase()}/${match[2]}`;
}

/** Translates between the addresses that the host knows and those under which the browser sees them. */
export class PageAddress {
  /** What the page's origin stands for: the machine's files, or a development server. */
  base = "file://";

  toBrowser(url: string): string {
    return url.startsWith(`${this.base}/`) ? PAGE_ORIGIN + url.slice(this.base.length) : url;
  }

  toHost(url: string): string {
    return url.startsWith(`${PAGE_ORIGIN}/`) ? this.base + url.slice(PAGE_ORIGIN.length) : url;
  }
}
