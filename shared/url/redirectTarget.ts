const REDIRECTS: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);

/** How many redirects one request may follow. */
export const MAX_REDIRECTS = 20;

/** The URL that a response redirects to; null if it doesn't. */
export function redirectTarget(
  url: string,
  { status, headers }: { readonly status: number; readonly headers: Pick<Headers, "get"> },
): string | null {
  const location = REDIRECTS.has(status) ? headers.get("location") : null;
  return location ? new URL(location, url).href : null;
}
