/**
 * The error of a request that was refused. A firewall on the way refuses with a page of its own, which says nothing
 * about the user's session.
 */
export function apiError(status: number, isPage: boolean): Error {
  return new Error(`API error: ${status}${status === 403 && isPage ? " (blocked)" : ""}`);
}

export const isPage = ({ headers }: { readonly headers: Pick<Headers, "get"> }): boolean =>
  /html/i.test(headers.get("content-type") ?? "");
