/** The part of a URL that is safe to log: its query often holds a signature. */
export function summarizeDownloadUrl(url: string): { readonly host: string; readonly path: string } {
  if (!URL.canParse(url)) return { host: "(invalid-url)", path: url.slice(0, 160) };
  const { host, pathname } = new URL(url);
  return { host, path: pathname };
}

export function summarizeUrl(url: string): string {
  const { host, path } = summarizeDownloadUrl(url);
  return host + path;
}
