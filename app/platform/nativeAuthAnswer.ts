import {
  type NativeAuthFailure,
  type NativeAuthResult,
  toNativeAuthErrorCode,
} from "../../shared/auth/native";

/** The platform's code for a sign-up ticket that has run out. */
const CREDENTIAL_EXPIRED = "apple_credential_expired";

/** Reads the platform's answer to a sign-in made inside the app; a body that is no record says nothing. */
export function readNativeAuthAnswer(status: number, body: unknown): NativeAuthResult {
  if (status >= 200 && status < 300) return { ok: true };
  if (status === 429) return { ok: false, code: "rate_limited" };
  const { error, message, signupTicket } = (body ?? {}) as Readonly<Record<string, unknown>>;
  const failure: NativeAuthFailure = {
    ok: false,
    code: toNativeAuthErrorCode(error),
    ...(typeof message === "string" && { message }),
    ...(typeof signupTicket === "string" && { signupTicket }),
    ...(error === CREDENTIAL_EXPIRED && { credentialExpired: true }),
  };
  return failure;
}
