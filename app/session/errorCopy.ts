/*
 * Turns the reason for a failed sign-in into the sentence shown to the user. `kind` tells where
 * the sign-in failed, and two of the kinds carry a code that is looked up in a table of their own.
 * The tables stay separate because the same code can need different advice in the browser and in
 * the app.
 */
import type { NativeAuthErrorCode } from "../../shared/auth/native";
import type { CallbackError } from "../../shared/auth/urls";
import { PLATFORM_DOMAIN } from "../../shared/platformDomain";

/** The reason why a sign-in failed. */
export type AuthError =
  /** The platform's page sent the user back with an error. */
  | { readonly kind: "callback"; readonly code: CallbackError }
  /** The platform's page couldn't be opened. */
  | { readonly kind: "launch" }
  | { readonly kind: "dismissed" }
  | { readonly kind: "timeout" }
  /** A sign-in inside the app failed; the platform's message takes precedence. */
  | { readonly kind: "native"; readonly code: NativeAuthErrorCode; readonly message?: string };

/**
 * The `Record` type demands a text for each code, so a code added to `CallbackError` doesn't
 * compile until it has one here.
 */
const CALLBACK_ERROR_COPY: Readonly<Record<CallbackError, string>> = {
  account_not_found: `There is no Orbiden account for that sign-in. Create one at ${PLATFORM_DOMAIN}, then sign in here.`,
  email_registered_elsewhere:
    "That email already belongs to an Orbiden account created with a different sign-in method. Use that method instead.",
  email_already_exists:
    "That email already belongs to an Orbiden account. Sign in with the method you used to create it.",
  consent_required: "You have to accept the terms of use and the privacy policy to continue.",
  auth_failed: "We could not sign you in. Check your details and try again.",
  unknown: "Sign-in failed. Please try again.",
};

/**
 * `account_not_found` reads differently here than in the table above: it asks for another try
 * instead of sending the user to the website.
 */
const NATIVE_ERROR_COPY: Readonly<Record<NativeAuthErrorCode, string>> = {
  account_not_found: "Sign-in did not complete. Please try again.",
  cancelled: "Sign-in did not complete. Please try again.",
  email_registered_elsewhere:
    "That email belongs to an account created with Google, Apple or single sign-on. Use the same method here and you'll get straight in.",
  email_already_exists:
    "That email already has an Orbiden account. Sign in with the method you used to create it.",
  consent_required: "You have to accept the terms of service and the privacy policy to continue.",
  authentication_failed: "We could not sign you in. Check your details and try again.",
  rate_limited: "Too many sign-in attempts from this network. Wait a little while and try again.",
  network: "We couldn't reach Orbiden. Check your connection and try again.",
  unsupported: "Sign-in failed. Please try again.",
};

export function errorCopy(error: AuthError): string {
  // There is no default case: with strict null checks, a new kind without a case is a compile
  // error, as the function must return a string.
  switch (error.kind) {
    case "callback":
      return CALLBACK_ERROR_COPY[error.code];
    case "launch":
      return "We couldn't open the sign-in page. Check your connection and try again.";
    case "dismissed":
      return "Sign-in was cancelled before it finished.";
    case "timeout":
      return "We didn't detect a sign-in.";
    case "native":
      // `||` rather than `??`, so that an empty message also falls back to the table. A message
      // such as "Not in your country" is shown as it is.
      return error.message || NATIVE_ERROR_COPY[error.code];
  }
}
