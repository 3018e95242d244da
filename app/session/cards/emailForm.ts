/*
 * Holds the rules of one form that serves both login and sign-up, as pure functions without any
 * state. `findErrors` judges a form, `toRequest` turns it into the request, and
 * `fillFromSavedPassword` returns a form with a credential added. `mode` decides which fields
 * count.
 */
import type { NativeAuthRequest } from "../../../shared/auth/native";
import type { NativeAuthType } from "../../../shared/auth/urls";
import type { SavedCredential } from "../../platform/platformBridge";
import { type ConsentValue, NO_CONSENT } from "../controls/ConsentFields";

export interface EmailForm {
  readonly mode: NativeAuthType;
  readonly email: string;
  readonly password: string;
  readonly firstName: string;
  readonly lastName: string;
  readonly occupation: string;
  readonly consent: ConsentValue;
}

/**
 * A field without a key has no error, so an empty object means that the form passed.
 */
export type EmailFormErrors = Partial<Record<"firstName" | "lastName" | "email" | "password", string>>;

export const EMPTY_FORM: EmailForm = {
  mode: "login",
  email: "",
  password: "",
  firstName: "",
  lastName: "",
  occupation: "",
  consent: NO_CONSENT,
};

/**
 * Asks for one @ and a dot inside the domain, without spaces: "ada@orbiden" fails.
 */
const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
const MIN_PASSWORD_LENGTH = 8;

export function findErrors({ mode, email, password, firstName, lastName }: EmailForm): EmailFormErrors {
  const errors: EmailFormErrors = {};
  const isSignup = mode === "signup";
  if (isSignup && !firstName.trim()) errors.firstName = "Enter your first name.";
  if (isSignup && !lastName.trim()) errors.lastName = "Enter your last name.";
  if (!EMAIL_PATTERN.test(email.trim())) errors.email = "Enter a valid email address.";
  // The password is never trimmed, here or in the request, since spaces may belong to it. The
  // minimum length binds only a sign-up.
  if (!password) errors.password = "Enter your password.";
  else if (isSignup && password.length < MIN_PASSWORD_LENGTH) {
    errors.password = "Use at least 8 characters.";
  }
  return errors;
}

/**
 * Blank names become undefined, and the occupation is not part of the request.
 */
export function toRequest({ mode, consent, ...form }: EmailForm): NativeAuthRequest {
  return {
    authType: mode,
    email: form.email.trim(),
    password: form.password,
    firstname: form.firstName.trim() || undefined,
    lastname: form.lastName.trim() || undefined,
    consent: mode === "signup" ? consent : undefined,
  };
}

/** Fills a saved credential into the empty fields only: it may arrive after the user has started typing. */
export function fillFromSavedPassword(form: EmailForm, saved: SavedCredential | null): EmailForm {
  // Returns the same object when nothing may be filled in.
  if (form.mode !== "login" || !saved?.username || !saved.password) return form;
  return { ...form, email: form.email || saved.username, password: form.password || saved.password };
}
