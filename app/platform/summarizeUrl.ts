/** What may be logged or shown of a download's address: its query often holds a signature. */
export function summarizeUrl(url: string): string {
  if (!URL.canParse(url)) return `(invalid-url)${url.slice(0, 160)}`;
  const { host, pathname } = new URL(url);
  return host + pathname;
}
