/*
 * Drives the sign-in screen through real clicks and keys, from the first view to the point where
 * the store says the user is in. The variables below are the server's side: the fake platform
 * reads them at each call, and a test changes them between steps to open or close a gate. The user
 * object holds the actions and the waiting checks. Typing goes to whatever has the focus, so the
 * tests also prove where the focus lands.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { NativeAuthRequest, NativeAuthResult } from "../../shared/auth/native";
import type { SessionUser } from "../../shared/auth/session";
import type { LoginTarget } from "../../shared/auth/urls";
import type { PlatformBridge } from "../platform/platformBridge";
import { PlatformContext } from "../platform/usePlatform";
import { AuthScreen } from "./AuthScreen";
import { useAuthStore } from "./authStore";
import { createAuth } from "./useAuth";

/**
 * Passes all the gates. Tests derive blocked users from it by changing single parts.
 */
const ready: SessionUser = {
  id: "u1",
  email: "ada@orbiden.example",
  consent: { status: "current", terms: true, privacy: true },
  profile: { complete: true, exempt: false },
  emailVerified: true,
};

/** The single account of a fake platform that accepts every change. */
let session: SessionUser | null;
/**
 * The address of a page that still blocks the user, or null when nothing does.
 */
let hostedGate: string | null;
/**
 * Decides the answer to an e-mail request. Success alone creates no session; a test sets that
 * separately.
 */
let signIn: (request: NativeAuthRequest) => NativeAuthResult;
let requests: NativeAuthRequest[];
let mutations: object[];
/**
 * Makes API calls, resending and opening a hosted page fail. Session checks, gate checks and
 * e-mail requests still work.
 */
let isBroken: boolean;
let sending: Promise<void> | undefined;
/**
 * While this promise is pending, a session check hangs, which lets a test look at the screen in
 * the meantime.
 */
let checking: Promise<void> | undefined;
let opened: unknown[];

const silent = () => () => {};
const platform = {
  clearAllLocalProjectDownloads: async () => {},
  db: { getDownloadedProjects: async () => [] },
  auth: {
    async checkSession() {
      await checking;
      // Read after the wait, so a session that changes while the check hangs is the one returned.
      return session;
    },
    async checkGate() {
      return hostedGate ? { blocked: true, url: hostedGate } : { blocked: false };
    },
    async logout() {
      session = null;
    },
    launchLogin: async ({ target }: { target: LoginTarget }) => void opened.push(target),
    closeLogin: async () => {},
    onSessionEstablished: silent,
    onAuthError: silent,
    onLoginSurfaceDismissed: silent,
    async nativeEmail(request: NativeAuthRequest) {
      requests.push(request);
      return signIn(request);
    },
    async resendVerification() {
      if (isBroken) throw new Error("Resending the verification email failed: 500");
      await sending;
    },
    async openHostedPage(url: string) {
      opened.push(url);
      if (isBroken) throw new Error("No browser");
    },
  },
  api: {
    async graphql(query: string, variables: object) {
      // Precedes the recording, so a failed mutation leaves no entry.
      if (isBroken) throw new Error("API error: 500");
      if (query.startsWith("mutation")) mutations.push(variables);
      // A mutation changes the session itself, so the next check sees the gate as passed. Consent
      // and profile are changed separately.
      if (query.includes("acceptGdprAndTou")) session = { ...session!, consent: ready.consent };
      if (query.includes("updateUser(")) session = { ...session!, profile: ready.profile };
      // Midnight UTC at the start of March 1. Formatted in a time zone west of it, this would read
      // February 28.
      const policies = { touEffectiveAt: "2026-03-01T00:00:00Z", gdprEffectiveAt: null };
      return { data: { policies, user: { emailDetails: { verificationToken: "t" } } } };
    },
  },
} as unknown as PlatformBridge;

let root: Root;

beforeEach(async () => {
  await createAuth(platform, new QueryClient(), () => {}).logout(); // resets who has passed the gates
  session = null;
  hostedGate = null;
  signIn = () => ({ ok: true });
  requests = [];
  mutations = [];
  isBroken = false;
  checking = undefined;
  opened = [];
  // Follows the logout, so whatever that leaves in the store is replaced as well.
  useAuthStore.setState(useAuthStore.getInitialState(), true);
  const element = document.createElement("div");
  document.body.append(element);
  root = createRoot(element);
});
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
  localStorage.clear();
});

/** A driver for the sign-in screen. */
const user = {
  async start(pending: SessionUser | null = null) {
    session = pending;
    // Must happen before the render for the screen to open on a gate instead of the welcome view.
    if (pending) useAuthStore.getState().setPendingSession(pending, hostedGate ?? undefined);
    root.render(
      <StrictMode>
        <QueryClientProvider client={new QueryClient()}>
          <PlatformContext value={platform}>
            <AuthScreen />
          </PlatformContext>
        </QueryClientProvider>
      </StrictMode>,
    );
    await expect.element(page.getByRole("heading")).toBeVisible();
  },
  // The exact name keeps "Sign in" from also matching "Sign in with a different account".
  press: (name: string) => page.getByRole("button", { name, exact: true }).click(),
  tick: (name: RegExp) => page.getByRole("checkbox", { name }).click({ position: { x: 5, y: 5 } }),
  type: (keys: string) => userEvent.keyboard(keys),
  // Matches a part of the text too, so a phrase from a longer sentence is enough.
  sees: (text: string) => expect.element(page.getByText(text)).toBeVisible(),
  /** The card's title. */
  isAt: (title: string) => expect.element(page.getByRole("heading")).toHaveTextContent(title),
  /** The control that has the focus. */
  isOn: (label: string) => expect.element(page.getByLabelText(label)).toHaveFocus(),
  // Asks the store, because the app behind the sign-in screen isn't rendered here.
  isIn: () => expect.poll(() => useAuthStore.getState().isAuthenticated).toBe(true),
};

it("signs in by e-mail with the keyboard alone", async () => {
  signIn = ({ password }) =>
    password === "right" ? { ok: true } : { ok: false, code: "authentication_failed" };
  await user.start();
  // Five steps lead to the button for e-mail. A new focusable control before it changes this
  // number.
  for (let i = 0; i < 5; i++) await user.type("{Tab}");
  await user.type("{Enter}");
  await user.isAt("Sign in with email");
  await user.isOn("Email");
  await user.type("ada{Enter}");
  await user.sees("Enter a valid email address.");
  await user.isOn("Email");
  // Continues the "ada" that is still in the field, which makes the address complete.
  await user.type("@orbiden.example{Tab}wrong{Enter}");
  await user.sees("We could not sign you in. Check your details and try again.");
  await user.isOn("Password");
  // Without a session, even the accepted password would not open the app.
  session = ready;
  await user.type("right{Enter}");
  await user.isIn();
  // The malformed address sent no request. The second password is "right", not "wrongright", so
  // typing after a failure replaces the old one.
  expect(requests.map(({ email, password }) => [email, password])).toEqual([
    ["ada@orbiden.example", "wrong"],
    ["ada@orbiden.example", "right"],
  ]);
});

it("says why an accepted sign-in doesn't open the app", async () => {
  // The default answer accepts the sign-in while the session stays null, so the check that follows
  // finds no user.
  await user.start();
  await user.press("Use email");
  await user.type("ada@orbiden.example{Tab}right{Enter}");
  await user.sees("We couldn't reach Orbiden. Check your connection and try again.");
  session = ready;
  // The form keeps its values after the failure, so pressing again is enough.
  await user.press("Sign in");
  await user.isIn();
});

it("goes to the platform's page for a forgotten password", async () => {
  await user.start();
  await user.press("Use email");
  await user.press("Forgot your password?");
  await user.sees("Complete this in the browser, then return here.");
  expect(opened).toEqual([{ kind: "email" }]);
  await user.press("Cancel");
  await user.isAt("Welcome to Orbiden");
});

it("creates an account where a sign-in finds none, and passes every gate", async () => {
  // A login fails until the account exists. The signup then yields a user with outdated terms, an
  // incomplete profile and an unverified address.
  signIn = ({ authType }) => {
    if (authType === "login") return { ok: false, code: "account_not_found" };
    session = {
      ...ready,
      consent: { status: "outdated", terms: false, privacy: true },
      profile: { complete: false, exempt: false },
      emailVerified: false,
    };
    return { ok: true };
  };
  await user.start();
  await user.press("Use email");
  await user.type("ada@orbiden.example{Tab}longenough{Enter}");
  await user.isAt("Create your account");
  await user.sees("We couldn't find that account. Create one below.");
  // The address and password carry over from the sign-in form, so the focus skips to the first
  // field that is still empty.
  await user.isOn("First name");
  await user.type("Ada{Tab}Lind");
  await page.getByLabelText("What kind of work do you do?").selectOptions("Research");
  await user.tick(/Terms/);
  await user.tick(/Privacy/);
  await user.press("Create account");

  await user.isAt("Review our updated policies");
  expect(requests.at(-1)).toEqual({
    authType: "signup",
    email: "ada@orbiden.example",
    password: "longenough",
    firstname: "Ada",
    lastname: "Lind",
    consent: { tou: true, gdpr: true, mails: false },
  });
  // The signup request has no place for the occupation, so it is saved by a mutation of its own.
  expect(mutations).toEqual([{ id: "u1", questionnaire: { occupation: { value: "Research" } } }]);
  // Privacy was accepted already, so only the terms are asked for.
  expect(page.getByRole("checkbox").all()).toHaveLength(1);
  await user.sees("effective March 1, 2026");
  await user.tick(/Terms/);
  isBroken = true;
  await user.press("Accept and continue");
  await user.sees("We couldn’t record your acceptance. Check your connection and try again.");
  isBroken = false;
  // The tick survives the failed attempt, since nothing ticks the box again.
  await user.press("Accept and continue");

  await user.isAt("Verify your email");
  await user.press("I've verified my email");
  await user.sees(
    "That address still isn’t confirmed. Check your inbox and spam folder, or send the email again.",
  );
  // The distance of a button from the top of the viewport, for detecting layout shifts. A part of
  // its name is enough.
  const place = (name: string) => page.getByRole("button", { name }).element().getBoundingClientRect().top;
  const before = place("Send the email again");
  let answer = () => {};
  // The executor runs at once, so answer already holds the real resolver when the button is
  // pressed.
  checking = new Promise((resolve) => (answer = resolve));
  await user.press("I've verified my email");
  // The old message must go while a new check runs, but its space has to stay.
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  expect(place("Send the email again")).toBe(before); // or the links would move from under the pointer
  answer();
  await expect.element(page.getByRole("alert")).toBeVisible();
  let send = () => {};
  sending = new Promise((resolve) => (send = resolve));
  await user.press("Send the email again");
  await expect.element(page.getByText("Sending...")).toBeVisible();
  send();
  await user.sees("Sent. It can take a minute to arrive.");
  // Sending must not cost the button its focus, nor remove the message of the earlier check.
  await expect.element(page.getByRole("button", { name: "Send the email again" })).toHaveFocus();
  await expect.element(page.getByRole("alert")).toBeVisible();
  session = ready;
  // The address is now verified, but the hosted page still blocks, so the next check leads to
  // another gate instead of the app.
  hostedGate = "https://www.orbiden.example/usercheck/";
  await user.press("I've verified my email");

  await user.isAt("One more step");
  isBroken = true;
  await user.press("Continue on orbiden.example");
  await user.sees("We couldn’t open that page. Check your connection and try again.");
  isBroken = false;
  await user.press("Continue on orbiden.example");
  // Opening the page successfully clears the earlier error.
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  checking = new Promise((resolve) => (answer = resolve));
  window.dispatchEvent(new Event("focus")); // the click that brings the window to the front also counts
  // The focus event has already started a check, hence this label. Pressing during it still earns
  // an answer when the check fails.
  await user.press("Checking");
  answer();
  await user.sees("That’s still outstanding. Open the page again and complete every step it asks for.");
  const beforeReturn = place("Continue on");
  window.dispatchEvent(new Event("focus"));
  // Three frames give a shift the time to show. A return without a press must not move the button.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  expect(place("Continue on")).toBe(beforeReturn);
  hostedGate = null;
  await expect.element(page.getByRole("button", { name: "I've finished" })).toBeEnabled(); // or it still checks
  window.dispatchEvent(new Event("focus")); // back from a browser that covered only a part of the window
  await user.isIn();
});

it("completes a profile, or lets another account in", async () => {
  const incomplete = { ...ready, profile: { complete: false, exempt: false, firstName: "Ada" } };
  await user.start(incomplete);
  // The first name is known, so the focus starts on the field after it.
  await user.isOn("Last name");
  await user.type("Lind");
  // The names alone don't suffice; the form also needs an occupation.
  await expect.element(page.getByRole("button", { name: "Save and continue" })).toBeDisabled();
  await page.getByLabelText("What kind of work do you do?").selectOptions("Other");
  await user.press("Save and continue");
  await user.isIn();
  // The occupation is saved before the names. The first name is sent although nobody typed it, and
  // the username joins both.
  expect(mutations).toEqual([
    { id: "u1", questionnaire: { occupation: { value: "Other" } } },
    { id: "u1", firstName: "Ada", lastName: "Lind", username: "Ada Lind" },
  ]);

  useAuthStore.getState().clearAuth();
  // The screen is still mounted, so it must react to the store alone, without another start.
  useAuthStore.getState().setPendingSession(incomplete);
  await user.press("Sign in with a different account");
  await user.isAt("Welcome to Orbiden");
  // Leaving the gate has to log out on the platform too, not just return to the welcome view.
  expect(session).toBeNull();
});
