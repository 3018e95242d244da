/*
 * Drives `SignInFlow` with fake timers, a stub document and a fake bridge, then compares its store
 * and the recorded calls with what should follow. Tests steer the fakes through shared variables,
 * which `beforeEach` resets, and fire the bridge's events through the callbacks caught in
 * `events`. The fakes read these variables when they are called, so a test can change the outcome
 * midway. Asynchronous results show once `pass` has moved the clock and let promises settle.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { NativeAuthResult } from "../../shared/auth/native";
import type { CallbackError, LoginTarget } from "../../shared/auth/urls";
import type { PlatformBridge } from "../platform/platformBridge";
import { errorCopy } from "./errorCopy";
import { SignInFlow } from "./signInFlow";
import type { SessionCheck } from "./useAuth";

const sso: LoginTarget = { kind: "sso" };
const apple: LoginTarget = { kind: "social", provider: "apple" };
const nobody: SessionCheck = { status: "none" };
const signedIn: SessionCheck = { status: "authenticated", user: { id: "u1" } };
/**
 * Signed in, but held back by the incomplete profile; the consent and the email address are in
 * order.
 */
const gated: SessionCheck = {
  status: "gated",
  gate: "profile",
  session: {
    id: "u1",
    consent: { status: "current", terms: true, privacy: true },
    profile: { complete: false, exempt: false },
    emailVerified: true,
  },
};

/**
 * A real `EventTarget`, so that the flow's listeners work and `comeBack` can dispatch to them.
 */
const page = Object.assign(new EventTarget(), { visibilityState: "visible" });
let check: SessionCheck;
let checks: number;
/** How many of the next checks get no answer. */
let lostChecks: number;
/**
 * Records what the flow does outside itself, in order. Session checks are counted in `checks`
 * instead.
 */
let calls: string[];
let inAppResult: NativeAuthResult;
let launch: () => Promise<void>;
/**
 * The callbacks that the flow registers in `listen`; calling one plays the part of the platform.
 */
let events: {
  established: (isUncertain?: boolean) => void;
  error: (code: CallbackError) => void;
  dismissed: () => void;
};
let flow: SignInFlow;
let stopListening: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("document", page);
  page.visibilityState = "visible";
  check = nobody;
  checks = 0;
  lostChecks = 0;
  calls = [];
  inAppResult = { ok: true };
  launch = async () => {};
  const listen = (name: keyof typeof events) => (callback: never) => {
    // Spreading undefined adds nothing, so this also works for the first callback.
    events = { ...events, [name]: callback };
    return () => {};
  };
  const auth = {
    launchLogin: async ({ target }: { target: LoginTarget }) => {
      calls.push(`open ${target.kind === "social" ? target.provider : target.kind}`);
      await launch();
    },
    closeLogin: async () => void calls.push("close"),
    onSessionEstablished: listen("established"),
    onAuthError: listen("error"),
    onLoginSurfaceDismissed: listen("dismissed"),
    nativeEmail: async () => inAppResult,
    nativeApple: async (request: object) => {
      calls.push(`apple ${JSON.stringify(request)}`);
      return inAppResult;
    },
  } as unknown as PlatformBridge["auth"];
  const session = {
    checkSession: async () => {
      checks++;
      // Counts down with each check: with 1, the first check finds nobody and the second returns
      // `check`.
      return lostChecks-- > 0 ? nobody : check;
    },
    logout: async () => void calls.push("logout"),
  };
  flow = new SignInFlow(auth, session, async (id, input) => {
    calls.push(`saveProfile ${id} ${JSON.stringify(input)}`);
  });
  // Has to come before any test fires an event, because this is what fills `events`.
  stopListening = flow.listen();
});
afterEach(() => {
  stopListening();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The async variant also runs promise callbacks between timers, so `pass(0)` settles pending work
 * without moving the clock.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
/**
 * Hides the page for ten seconds, then announces its return as a browser would.
 */
async function comeBack(): Promise<void> {
  page.visibilityState = "hidden";
  await pass(10);
  page.visibilityState = "visible";
  page.dispatchEvent(new Event("visibilitychange"));
}

// Each row gives what happens, the session found from then on, the trigger, the error text, and
// the calls expected after the page was opened.
it.each<[string, SessionCheck, () => unknown, string | null, string[]]>([
  ["its session is found", signedIn, () => pass(2), null, ["close"]],
  ["the link comes back", signedIn, () => events.established(), null, ["close"]],
  [
    "the link brings an error",
    nobody,
    () => events.error("unknown"),
    "Sign-in failed. Please try again.",
    [],
  ],
  ["the page is closed", nobody, () => events.dismissed(), "Sign-in was cancelled before it finished.", []],
  ["the page is closed after use", signedIn, () => events.dismissed(), null, ["close"]],
  ["180 seconds have passed", nobody, () => pass(181), "We didn't detect a sign-in.", ["close"]],
  ["the user cancels", nobody, () => flow.cancel(), null, ["close"]],
  ["the user comes back", signedIn, () => comeBack(), null, ["close"]],
])("waits for a sign-in in the browser until %s", async (_, session, happens, text, closed) => {
  flow.choose(sso);
  await pass(100);
  // 50 checks in 100 seconds: the flow polls every two seconds.
  expect([flow.store.getState().isWaiting, checks]).toEqual([true, 50]);
  check = session;
  await happens();
  await pass(0);
  const { isWaiting, error } = flow.store.getState();
  expect([isWaiting, error && errorCopy(error)]).toEqual([false, text]);
  expect(calls).toEqual(["open sso", ...closed]);
  // Polling must have ended with the wait; otherwise ten more seconds would bring about five
  // checks.
  checks = 0;
  await pass(10);
  expect(checks).toBe(0);
});

it("doesn't poll while the page is hidden", async () => {
  flow.choose(sso);
  page.visibilityState = "hidden";
  await pass(20);
  expect(checks).toBe(0);
});

it("restarts with another method, and retries the last one", async () => {
  flow.choose(sso);
  await pass(170);
  flow.choose({ kind: "social", provider: "github" });
  // 340 seconds have passed in all, more than the limit of 180, so the wait goes on only if the
  // second choice restarted the clock.
  await pass(170);
  expect(flow.store.getState().isWaiting).toBe(true);
  launch = async () => Promise.reject(new Error("no browser"));
  flow.tryAgain();
  await pass(0);
  expect(flow.store.getState()).toMatchObject({ isWaiting: false, error: { kind: "launch" } });
  expect(calls).toEqual(["open sso", "open github", "open github"]);
});

it("doesn't wait again when the page opens after a cancel", async () => {
  let open = () => {};
  // Stays pending until `open` is called, so the cancel comes before the launch has resolved.
  launch = () =>
    new Promise((resolve) => {
      open = resolve;
    });
  flow.choose(sso);
  flow.cancel();
  open();
  await pass(10);
  expect([flow.store.getState().isWaiting, checks]).toEqual([false, 0]);
});

/**
 * The untrimmed first name and the absent last name should reach the sign-up form as "Ada" and "".
 */
const unfound: NativeAuthResult = { ok: false, code: "account_not_found", firstname: " Ada " };
const names = { provider: "apple", firstName: "Ada", lastName: "" };

// A cancelled sign-in leaves no error, an account that wasn't found leads to the sign-up, and an
// unsupported one goes on in the browser. The last row shows that the platform's message wins over
// the built-in text.
it.each<[NativeAuthResult, object, string | null]>([
  [{ ok: true }, { error: null, signup: null }, null],
  [{ ok: false, code: "cancelled" }, { error: null, signup: null }, null],
  [unfound, { error: null, signup: names }, null],
  [{ ok: false, code: "unsupported" }, { isWaiting: true }, null],
  [{ ok: false, code: "network" }, {}, "We couldn't reach Orbiden. Check your connection and try again."],
  [{ ok: false, code: "consent_required", message: "Not in your country" }, {}, "Not in your country"],
])("handles the in-app result %j", async (result, state, text) => {
  inAppResult = result;
  check = signedIn;
  flow.choose(apple);
  // Checked without passing time: the flag has to be set as soon as the choice is made.
  expect(flow.store.getState().isSigningIn).toBe(true);
  await pass(0);
  expect(flow.store.getState()).toMatchObject({ isSigningIn: false, ...state });
  const { error } = flow.store.getState();
  expect(error && errorCopy(error)).toBe(text);
  const opened = !result.ok && result.code === "unsupported" ? ["open apple"] : [];
  expect(calls).toEqual(['apple {"authType":"login"}', ...opened]);
});

// One lost check is made up for by asking again. With nine, the flow gives up before it gets an
// answer and reports a network error.
it.each([1, 9])(
  "asks again for the session of a sign-in, and says so when %i checks fail",
  async (failures) => {
    const isIn = failures === 1;
    check = signedIn;
    lostChecks = failures;
    const completed = flow.completeProfile();
    // The clock moves before the promise is awaited, since a promise that waits for a fake timer
    // would otherwise never settle.
    await pass(10);
    expect(await completed).toEqual(isIn ? { ok: true } : { ok: false, code: "network" });

    for (const signIn of [() => flow.choose(apple), () => events.established()]) {
      flow.leaveForm();
      // The earlier checks have counted this down, so each way of signing in needs it set again.
      lostChecks = failures;
      signIn();
      await pass(10);
      const { error, isSigningIn } = flow.store.getState();
      expect([error, isSigningIn]).toEqual([isIn ? null : { kind: "native", code: "network" }, false]);
    }
  },
);

it("checks the session once, without an error, after an e-mail address was confirmed", async () => {
  // An uncertain event is checked only once and fails silently, whereas the plain one in the test
  // above asks again and reports an error.
  events.established(true);
  await pass(10);
  expect([checks, flow.store.getState().error]).toEqual([1, null]);
  check = signedIn;
  events.established(true);
  await pass(0);
  expect([checks, calls]).toEqual([2, ["close"]]);
});

it("creates the account that wasn't found, and saves the missing profile data", async () => {
  inAppResult = unfound;
  flow.choose(apple);
  await pass(0);
  const consent = { tou: true, gdpr: true, mails: false };
  const profile = { firstName: "Ada", lastName: "Lind", occupation: "Research" };
  // `inAppResult` is still `unfound`, so this first attempt fails. The names must survive it, so
  // that the user can try again.
  flow.signUp("apple", consent, profile);
  await pass(0);
  const { signup, error } = flow.store.getState();
  expect([signup, error && errorCopy(error)]).toEqual([names, "Sign-in did not complete. Please try again."]);

  inAppResult = { ok: true };
  // The new account's session still lacks its profile, which is why the data from the form is
  // saved after the sign-up.
  check = gated;
  calls = [];
  flow.signUp("apple", consent, profile);
  await pass(0);
  expect(flow.store.getState()).toMatchObject({ signup: null, error: null, isCompleting: false });
  expect(calls).toEqual([
    'apple {"authType":"signup","consent":{"tou":true,"gdpr":true,"mails":false},"firstname":"Ada","lastname":"Lind"}',
    'saveProfile u1 {"firstName":"Ada","lastName":"Lind","occupation":"Research"}',
  ]);

  calls = [];
  await flow.completeProfile(); // a sign-in has no profile data to save
  // An occupation of spaces alone counts as nothing to save.
  await flow.completeProfile({ occupation: " " });
  expect(calls).toEqual([]);
});
