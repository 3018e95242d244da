/*
 * Checks the rules of the email form: which fields are reported as wrong, what is put into the
 * request, and when a saved password may be filled in. The forms are built from `EMPTY_FORM` by
 * overriding fields, so each row shows just what matters to it.
 */
import { expect, it } from "vitest";
import { EMPTY_FORM, type EmailForm, fillFromSavedPassword, findErrors, toRequest } from "./emailForm";

const login: EmailForm = { ...EMPTY_FORM, email: " ada@orbiden.example ", password: "abc" };
/**
 * Inherits the password "abc" and the empty last name. The password is long enough for a login but
 * not for a sign-up.
 */
const signup: EmailForm = { ...login, mode: "signup", firstName: " Ada ", occupation: "Research" };

it.each<[EmailForm, object]>([
  [login, {}],
  [
    { ...login, email: "ada@orbiden", password: "" },
    { email: "Enter a valid email address.", password: "Enter your password." },
  ],
  [signup, { lastName: "Enter your last name.", password: "Use at least 8 characters." }],
  [
    { ...signup, firstName: " ", lastName: "Lind", password: "12345678" },
    { firstName: "Enter your first name." },
  ],
])("validates form %#", (form, errors) => {
  expect(findErrors(form)).toEqual(errors);
});

it("sends trimmed strings, the password as typed, and a consent only with a sign-up", () => {
  // `toEqual` ignores keys that are undefined, so the names and the consent needn't be listed.
  expect(toRequest({ ...login, password: " a b " })).toEqual({
    authType: "login",
    email: "ada@orbiden.example",
    password: " a b ",
  });
  expect(toRequest(signup)).toMatchObject({
    authType: "signup",
    firstname: "Ada",
    consent: EMPTY_FORM.consent,
  });
});

it("fills in a saved password only where the user has typed nothing", () => {
  const saved = { username: "vera@orbiden.example", password: "saved" };
  expect(fillFromSavedPassword(EMPTY_FORM, saved)).toMatchObject({
    email: saved.username,
    password: "saved",
  });
  expect(fillFromSavedPassword({ ...EMPTY_FORM, email: "a" }, saved)).toMatchObject({
    email: "a",
    password: "saved",
  });
  for (const [form, credential] of [
    [signup, saved],
    [EMPTY_FORM, null],
    [EMPTY_FORM, { ...saved, password: "" }],
  ] as const) {
    // `toBe` demands the very same object, not an equal copy, when nothing may be filled in.
    expect(fillFromSavedPassword(form, credential)).toBe(form);
  }
});
