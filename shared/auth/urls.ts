import { PLATFORM_DOMAIN } from "../platformDomain";

/** Which hosted sign-in page to open. */
export type LoginTarget =
  { readonly kind: "landing" | "email" | "sso" } | { readonly kind: "social"; readonly provider: string };

export type NativeAuthProvider = "email" | "apple" | "google";
export type NativeAuthType = "login" | "signup";

export const PRODUCTION_ORIGIN = `https://www.${PLATFORM_DOMAIN}`;

export const GRAPHQL_PATH = "/api/qelt-resources/v1/graphql";
export const LOGOUT_PATH = "/api/auth/logout";
export const EXCHANGE_CODE_PATH = "/api/auth/exchange-code";
export const RESEND_VERIFICATION_PATH = "/api/auth/resend-verification";
export const LOGIN_PATH = "/login/";
export const LOGIN_EMAIL_PATH = "/login-email/";
export const LOGIN_SSO_PATH = "/login-sso/";
/** A page behind all account gates: requesting it shows whether a gate is closed. */
export const GATE_PROBE_PATH = "/dashboard/";
export const USERCHECK_PATH = "/usercheck/";
export const VERIFY_EMAIL_PATH = "/verify-email";
export const TERMS_URL = `${PRODUCTION_ORIGIN}/terms-of-service/`;
export const PRIVACY_URL = `${PRODUCTION_ORIGIN}/privacy-policy/`;

export const SIGNUP_DISABLED_PARAM = "signupDisabled";
export const LOGIN_ONLY_PARAM = "loginOnly";

export const AUTH_CALLBACK_SCHEME = "orbiden-manager";
export const AUTH_CALLBACK_URL = `${AUTH_CALLBACK_SCHEME}://auth/callback`;

export const KNOWN_CALLBACK_ERRORS = [
  "account_not_found",
  "email_registered_elsewhere",
  "email_already_exists",
  "consent_required",
  "auth_failed",
] as const;
export type CallbackError = (typeof KNOWN_CALLBACK_ERRORS)[number] | "unknown";

/** The platform's web origin in an environment; production unless another one is named. */
export function platformOrigin(env?: string): string {
  const name = (env ?? "").toLowerCase().trim();
  if (name === "" || name === "production" || name === "prod") return PRODUCTION_ORIGIN;
  return `https://www.${name}.${PLATFORM_DOMAIN}`;
}

export function supportsPrompt(target: LoginTarget): boolean {
  return target.kind === "landing" || target.kind === "email";
}

/** Only single sign-on may create the account it signs in. */
export function allowsProvisioning(target: LoginTarget): boolean {
  return target.kind === "sso";
}

export function targetPath(target: LoginTarget): string {
  switch (target.kind) {
    case "email":
      return LOGIN_EMAIL_PATH;
    case "sso":
      return LOGIN_SSO_PATH;
    case "social":
      return `/auth/${target.provider}/login/`;
    default:
      return LOGIN_PATH;
  }
}

export interface LoginUrlOptions {
  /** Without an origin the URL is relative to the page's own. */
  readonly origin?: string;
  readonly target?: LoginTarget;
  /** Where the platform sends the user after signing in. */
  readonly next?: string;
  /** Ask for the account even when the browser is signed in already. */
  readonly forcePrompt?: boolean;
}

/** The URL of a hosted sign-in page. */
export function loginUrl(options: LoginUrlOptions): string {
  const { origin = "", target = { kind: "landing" }, next, forcePrompt = true } = options;
  const url = new URL(targetPath(target), origin || PRODUCTION_ORIGIN);
  if (next) url.searchParams.set("next", next);
  if (forcePrompt && supportsPrompt(target)) {
    url.searchParams.set("prompt", "login select_account");
    url.searchParams.set("max_age", "0");
  }
  url.searchParams.set(SIGNUP_DISABLED_PARAM, "1");
  if (!allowsProvisioning(target)) url.searchParams.set(LOGIN_ONLY_PARAM, "1");
  return origin ? url.href : url.pathname + url.search;
}

/** Whether a request was redirected to the platform's sign-in page, as one may be after the session has ended. */
export function isLoginRedirect(requested: string, target: string): boolean {
  const { origin, pathname } = new URL(target);
  return origin === new URL(requested).origin && pathname.startsWith(LOGIN_PATH);
}

export const graphqlEndpoint = (origin: string): string => origin + GRAPHQL_PATH;
export const logoutUrl = (origin: string): string => origin + LOGOUT_PATH;
export const exchangeCodeUrl = (origin: string): string => origin + EXCHANGE_CODE_PATH;
export const resendVerificationUrl = (origin: string): string => origin + RESEND_VERIFICATION_PATH;

/** The id goes into the path as it is: callers pass bare identifiers only. */
export const deleteAccountUrl = (origin: string, uuid: string): string =>
  `${origin}/api/auth/user/${uuid}/deactivate`;

export const nativeAuthUrl = (
  origin: string,
  provider: NativeAuthProvider,
  authType: NativeAuthType,
): string => `${origin}/api/auth/native/${provider}/${authType}`;

export function gateProbeUrl(origin: string): string {
  const url = new URL(GATE_PROBE_PATH, origin || PRODUCTION_ORIGIN);
  return origin ? url.href : url.pathname;
}
