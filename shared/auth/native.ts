import type { NativeAuthType } from "./urls";

/** What a new user agrees to; a missing flag counts as no. */
export interface SignupConsent {
  readonly gdpr?: boolean;
  readonly tou?: boolean;
  readonly mails?: boolean;
}

/** A sign-in or sign-up made inside the app. */
export interface NativeAuthRequest {
  readonly authType: NativeAuthType;
  readonly email: string;
  readonly password: string;
  readonly firstname?: string;
  readonly lastname?: string;
  readonly consent?: SignupConsent;
}

export const PLATFORM_ERROR_CODES = [
  "account_not_found",
  "email_registered_elsewhere",
  "email_already_exists",
  "consent_required",
  "authentication_failed",
] as const;
export type PlatformErrorCode = (typeof PLATFORM_ERROR_CODES)[number];

export type NativeAuthErrorCode =
  PlatformErrorCode | "network" | "rate_limited" | "unsupported" | "cancelled";

export interface NativeAuthFailure {
  readonly ok: false;
  readonly code: NativeAuthErrorCode;
  /** The platform's message, shown instead of the app's. */
  readonly message?: string;
  readonly signupTicket?: string;
  readonly credentialExpired?: true;
  readonly firstname?: string;
  readonly lastname?: string;
}

export type NativeAuthResult = { readonly ok: true } | NativeAuthFailure;

/** The body of an e-mail sign-in, its keys in the platform's order. */
export function nativeEmailBody(request: NativeAuthRequest): Record<string, unknown> {
  const { email, password, firstname, lastname, consent } = request;
  if (request.authType === "login") return { email, password };
  return {
    email,
    password,
    firstname,
    lastname,
    gdpr: consent?.gdpr ?? false,
    tou: consent?.tou ?? false,
    mails: consent?.mails ?? false,
  };
}

/** Sent with a sign-up ticket that has expired. */
const CREDENTIAL_EXPIRED = "apple_credential_expired";

/** Parses the response to an in-app sign-in; a body that isn't an object is ignored. */
export function parseNativeAuthResponse(status: number, body: unknown): NativeAuthResult {
  if (status >= 200 && status < 300) return { ok: true };
  if (status === 429) return { ok: false, code: "rate_limited" };
  const { error, message, signupTicket } = (body ?? {}) as Readonly<Record<string, unknown>>;
  return {
    ok: false,
    code: toNativeAuthErrorCode(error),
    ...(typeof message === "string" && { message }),
    ...(typeof signupTicket === "string" && { signupTicket }),
    ...(error === CREDENTIAL_EXPIRED && { credentialExpired: true }),
  };
}

export function toNativeAuthErrorCode(value: unknown): PlatformErrorCode {
  return PLATFORM_ERROR_CODES.find((code) => code === value) ?? "authentication_failed";
}
