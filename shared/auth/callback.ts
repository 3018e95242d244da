/*
 * Turns a deep link into a sign-in outcome by matching its protocol, host and path against the
 * callback URL, then reading its query. A link that can't be parsed, leads elsewhere or carries
 * neither code nor error yields "unknown" instead of throwing.
 */
import { AUTH_CALLBACK_URL, type CallbackError, KNOWN_CALLBACK_ERRORS } from "./urls";

/** The outcome that the hosted sign-in page returns in its deep link. */
export type AuthCallback =
  | { readonly kind: "code"; readonly code: string }
  | { readonly kind: "error"; readonly code: CallbackError; readonly email?: string }
  | { readonly kind: "unknown" };

const callback = new URL(AUTH_CALLBACK_URL);

export function parseAuthCallback(url: string): AuthCallback {
  if (!URL.canParse(url)) return { kind: "unknown" };
  const { protocol, host, pathname, searchParams } = new URL(url);
  if (protocol !== callback.protocol || host !== callback.host || pathname !== callback.pathname) {
    return { kind: "unknown" };
  }
  // A code wins over an error; an empty one counts as absent, so "?code=&error=x" is an error.
  const code = searchParams.get("code");
  if (code) return { kind: "code", code };
  const error = searchParams.get("error");
  if (!error) return { kind: "unknown" };
  const email = searchParams.get("email");
  return {
    kind: "error",
    code: KNOWN_CALLBACK_ERRORS.find((known) => known === error) ?? "unknown",
    ...(email && { email }),
  };
}
