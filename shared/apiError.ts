import { signedOutCode } from "./auth/session";

/**
 * The error of a request that was refused. The platform may say in the body alone that nobody is signed in. A firewall
 * on the way refuses with a page of its own, which says nothing about the user's session.
 */
export function apiError(status: number, isPage: boolean, body?: unknown): Error {
  const reason = signedOutCode(body) ?? (status === 403 && isPage ? "blocked" : null);
  return new Error(`API error: ${status}${reason === null ? "" : ` (${reason})`}`);
}

/** Whether a request was refused because nobody is signed in. The only redirects refused lead to the sign-in page. */
export const isSignedOutError = (error: unknown): boolean =>
  /API error: (?:3\d\d|40[13]|4\d\d \((?:UNAUTHENTICATED|FORBIDDEN)\))$/.test(String(error));

export const isPage = ({ headers }: { readonly headers: Pick<Headers, "get"> }): boolean =>
  /html/i.test(headers.get("content-type") ?? "");

/** The JSON of a successful response. Some networks answer in place of the platform, with a page of their own. */
export async function readAnswer(response: Pick<Response, "json">): Promise<unknown> {
  try {
    return await response.json();
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    throw new Error("Your network answered in place of the platform. It may ask you to sign in.", {
      cause: error,
    });
  }
}
