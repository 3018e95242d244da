/*
 * Drives the phone adapter through a fake shell and checks what the app gets to see: events,
 * results and the order of native calls. Before each test a fresh fake phone and bridge are built
 * on a stopped clock, with three listeners that append to one shared `events` list. A test scripts
 * the phone by replacing `respond` or a native method, emits device events, lets pending work
 * finish and then compares `events`, `phone.calls` and `phone.requests`. Tests that need another
 * system, an absent plugin or no listeners build a phone and bridge of their own.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PlatformBridge } from "../platformBridge";
import { phoneBridge } from "./phoneBridge";
import { FakePhone } from "./testing/fakePhone";

const origin = "https://www.orbiden.example";
let phone: FakePhone;
let platform: PlatformBridge;
let events: string[];

beforeEach(() => {
  // The clock stands still until a test advances it, so the cookie throttle and the time limits
  // can be checked without real waiting.
  vi.useFakeTimers({ now: 1_000_000 });
  phone = new FakePhone();
  platform = phoneBridge(phone.shell);
  events = [];
  // Registered before anything happens, so that no confirmation is held back for a later listener.
  // The tests of that holding back use a bridge without these.
  platform.auth.onSessionEstablished(() => events.push("established"));
  platform.auth.onAuthError((code) => events.push(code));
  platform.auth.onLoginSurfaceDismissed(() => events.push("dismissed"));
});
afterEach(() => vi.useRealTimers());

const settle = () => phone.settle();
const pathOf = (url: string) => new URL(url).pathname;

// Each row gives a link, the status of the server's response and the events expected. The same
// code ends as "established" with 200 and as "auth_failed" with 400. An error name that isn't
// known becomes "unknown", and so does a callback with neither code nor error.
it.each<[string, number, string[]]>([
  ["orbiden-manager://auth/callback?code=c1", 200, ["established"]],
  ["orbiden-manager://auth/callback?code=c1", 400, ["auth_failed"]],
  ["orbiden-manager://auth/callback?error=consent_required", 200, ["consent_required"]],
  ["orbiden-manager://auth/callback?error=brand_new", 200, ["unknown"]],
  ["orbiden-manager://auth/callback", 200, ["unknown"]],
  ["orbiden-manager://ar/close", 200, ["dismissed"]],
])("treats the link %s as the end of a sign-in (%i)", async (url, status, expected) => {
  await platform.auth.launchLogin({ target: { kind: "email" } });
  // Comparing the whole list pins the order too: the old cookies go before the sign-in page opens.
  expect(phone.calls).toEqual([
    "clear cookies",
    expect.stringMatching(/^open .*\/login-email\/\?next=orbiden-manager/),
  ]);
  phone.respond = () => ({ status });
  phone.emit("appUrlOpen", { url });
  await settle();
  // The browser reports its closing twice after the link has already ended the sign-in. The exact
  // list below shows that this adds no "dismissed" to a result that was delivered, nor a second
  // one after the close link.
  phone.emit("browserFinished");
  phone.emit("browserFinished");
  expect(events).toEqual(expected);
});

it("still takes the link when the browser closed first, but nothing after a cancel", async () => {
  await platform.auth.launchLogin();
  // The closing may be reported before the link arrives. It counts as a dismissal, but the attempt
  // stays open for its link, so both events come.
  phone.emit("browserFinished");
  phone.emit("appUrlOpen", { url: "orbiden-manager://auth/callback?code=c1" });
  await settle();
  expect(events).toEqual(["dismissed", "established"]);

  // Not awaited, so that the cancel arrives while the launch is still under way. The calls up to
  // the cancel are then thrown away, and the list that stays empty shows that the interrupted
  // launch opens no browser afterwards.
  const launching = platform.auth.launchLogin();
  await platform.auth.closeLogin();
  phone.calls.length = 0;
  await launching;
  phone.emit("appUrlOpen", { url: "orbiden-manager://auth/callback?code=c2" });
  expect([phone.calls, events]).toEqual([[], ["dismissed", "established"]]);
});

it("fails a sign-in whose browser can't open", async () => {
  phone.native.Browser.open = () => Promise.reject(new Error("no browser"));
  await expect(platform.auth.launchLogin()).rejects.toThrow("no browser");
  // The failed launch has ended the attempt, so this closing belongs to none and isn't reported as
  // a dismissal.
  phone.emit("browserFinished");
  expect(events).toEqual([]);
});

it("syncs each new set of cookies to the web view once, throttled", async () => {
  // Makes one request whose response carries the given cookie. The value is `unknown` because the
  // header can also be a list with entries that aren't text, and its name comes in two spellings.
  const ask = async (cookie: unknown, header = "Set-Cookie") => {
    phone.respond = () => ({ data: "{}", headers: { [header]: cookie } });
    await platform.api.graphql("{ user { id } }");
  };
  await ask("a=1");
  await ask("b=2"); // too soon
  vi.advanceTimersByTime(1500);
  await ask("a=1"); // known
  // Sent at the same instant as the known cookie, which therefore didn't start a new wait. The
  // number 7 is dropped and the two texts are joined to "b=2,c=3".
  await ask(["b=2", 7, "c=3"], "setCookie");
  // Ends the wait once more, so that the blank cookie is skipped for being blank and not for
  // coming too soon.
  vi.advanceTimersByTime(1500);
  await ask(" ");
  expect(phone.calls).toEqual(["sync a=1", "sync b=2,c=3"]);
});

it("recognises an ended session by the redirect to the sign-in page", async () => {
  // The response sets no status, only the address where the redirects ended. The 302 in the
  // message comes from the adapter, which judges by that address.
  phone.respond = () => ({ data: "<html>", url: `${origin}/login/?next=/` });
  await expect(platform.api.graphql("{ user { id } }")).rejects.toThrow("API error: 302");
});

it("remembers who uses the phone in its preferences", async () => {
  const { read, write } = platform.knownUsers!;
  expect(await read()).toBeNull();
  const users = { signedIn: { id: "u1", username: "Ada" }, downloadsOwner: "u1" };
  await write(users);
  expect(await read()).toEqual(users);
  // Damages whatever is stored, without having to know the key. Unreadable text gives an empty
  // object, while null is kept for a phone that has stored nothing yet.
  for (const key of phone.preferences.keys()) phone.preferences.set(key, "{");
  expect(await read()).toEqual({});
});

// A body may arrive parsed or as text, and both give the same object. HTML with status 200 counts
// as an empty payload, and an error status wins over a body that could be read.
it.each<[number, unknown, unknown]>([
  [200, { data: 1 }, { data: 1 }],
  [200, '{"data":1}', { data: 1 }],
  [200, "<html>", "API error: empty GraphQL payload"],
  [503, { data: 1 }, "API error: 503"],
])("reads the GraphQL response %i %j", async (status, data, expected) => {
  phone.respond = () => ({ status, data });
  // Turns a failure into its message, so that one comparison serves the rows that succeed and
  // those that fail.
  const response = platform.api.graphql("{ user { id } }", { id: 1 }).catch((error: Error) => error.message);
  expect(await response).toEqual(expected);
  // Even the 503 and the HTML count as reachable, because the probe asks only whether an answer
  // came.
  expect(await platform.api.probeReachable()).toBe(true);
  expect(phone.requests[0]).toMatchObject({
    url: `${origin}/api/qelt-resources/v1/graphql`,
    data: { query: "{ user { id } }", variables: { id: 1 } },
  });
});

it("signs up with Apple's ticket, and asks the device again once that has expired", async () => {
  const bodies: unknown[] = [];
  // Used up one per request: the login finds no account and brings ticket t1, the sign-up with t1
  // is told that the credential has expired, and the repeated sign-up with a new credential
  // succeeds.
  const responses: { status: number; data?: unknown }[] = [
    { status: 404, data: { error: "account_not_found", signupTicket: "t1" } },
    { status: 400, data: { error: "apple_credential_expired", message: "Too late" } },
    { status: 200 },
  ];
  phone.apple = () => ({
    identityToken: "it",
    authorizationCode: "ac",
    nonce: "n",
    firstname: "Ada",
    lastname: "Berg",
  });
  phone.respond = ({ data }) => {
    bodies.push(data);
    return responses.shift() ?? {};
  };
  expect(await platform.auth.nativeApple?.({ authType: "login" })).toEqual({
    ok: false,
    code: "account_not_found",
    signupTicket: "t1",
    firstname: "Ada",
    lastname: "Berg",
  });
  // The blank last name is sent as it is along with the ticket. With the new credential it gives
  // way to "Berg" from Apple's dialog, while the typed "Eva" still wins over "Ada".
  const signup = { authType: "signup", firstname: "Eva", lastname: " ", consent: { tou: true } } as const;
  expect(await platform.auth.nativeApple?.(signup)).toEqual({ ok: true });

  // Only `tou` was given, and the other two consents are sent as false rather than left out.
  const consent = { gdpr: false, tou: true, mails: false };
  const credential = { identityToken: "it", authorizationCode: "ac", nonce: "n" };
  expect(bodies).toEqual([
    { ...credential, firstname: "Ada", lastname: "Berg" },
    { signupTicket: "t1", firstname: "Eva", lastname: " ", ...consent },
    { ...credential, firstname: "Eva", lastname: "Berg", ...consent },
  ]);
  // Three requests but two dialogs: the ticket spared the first sign-up a dialog of its own.
  expect(phone.calls).toEqual(["apple", "apple"]);
});

it.each([
  [
    { code: "cancelled", message: "x" },
    { ok: false, code: "cancelled" },
  ],
  [
    { code: "1001", message: "No keychain" },
    { ok: false, code: "authentication_failed", message: "No keychain" },
  ],
])("reports the result of the device's dialog: %j", async (failure, result) => {
  phone.apple = () => {
    throw failure;
  };
  expect(await platform.auth.nativeApple?.({ authType: "login" })).toEqual(result);
  // The second argument names the plugins that this phone lacks. Without Apple's, the result is
  // "unsupported" instead of an exception.
  const { auth } = phoneBridge(new FakePhone("android", ["AppleSignIn"]).shell);
  expect(await auth.nativeApple?.({ authType: "login" })).toEqual({ ok: false, code: "unsupported" });
});

it.each<[string, FakePhone, string[]]>([
  ["everywhere", new FakePhone(), ["google sign-out"]],
  ["without Google's plugin", new FakePhone("android", ["GoogleSignIn"]), []],
])("signs out %s, even where the browser never reports back", async (_, phone, calls) => {
  const loggedOut = phoneBridge(phone.shell).auth.logout();
  // Lets the sign-out get as far as opening the browser and starting its timer. The 5000 ms that
  // follow are exactly the limit for a browser that reports neither a loaded page nor its closing.
  await phone.settle();
  await vi.advanceTimersByTimeAsync(5000);
  await loggedOut;
  expect(phone.calls).toEqual([`open ${origin}/api/auth/logout`, "close", "clear cookies", ...calls]);
});

it.each(["ios", "android"] as const)("waits for no answer that doesn't come on %s", async (system) => {
  phone = new FakePhone(system);
  phone.respond = () => new Promise(() => {});
  const { auth, api } = phoneBridge(phone.shell);
  // Runs one call against a server that stays silent. The catch is attached at once, so that a
  // rejection during the advance is handled, and the clock moves only after a request was sent,
  // when its time limit is running. Emptying the list makes the next call wait for a request of
  // its own.
  const expectWithin = async (seconds: number, call: Promise<unknown> | undefined, result: unknown) => {
    const outcome = call?.catch(String);
    await vi.waitFor(() => expect(phone.requests).not.toEqual([]));
    await vi.advanceTimersByTimeAsync(1000 * seconds);
    expect(await outcome).toEqual(result);
    phone.requests.length = 0;
  };
  await expectWithin(15, auth.checkSession(), null);
  await expectWithin(15, auth.checkGate?.(), { blocked: false });
  await expectWithin(15, api.probeReachable(), false);
  await expectWithin(60, api.graphql("{ user { id } }"), "Error: timeout");
  await expectWithin(60, auth.nativeEmail?.({ authType: "login", email: "a", password: "b" }), {
    ok: false,
    code: "network",
  });
  // A launch gives its own request 15 seconds and then opens the sign-in page all the same.
  await expectWithin(15, auth.launchLogin(), undefined);
  expect(phone.calls.at(-1)).toMatch(/^open .*\/login\//);
  // Two limits run one after the other here, 15 seconds for the server and 5 for the in-app
  // browser. The sign-out is still pending after the first, so `settle` is passed to the helper
  // instead.
  const loggedOut = auth.logout();
  await expectWithin(15, phone.settle(), undefined);
  await vi.advanceTimersByTimeAsync(5000);
  await loggedOut;
});

it("deletes only accounts whose id is safe in a path", async () => {
  await expect(platform.auth.deleteAccount("../u1")).rejects.toThrow("not a bare identifier");
  expect(phone.requests).toEqual([]);
  phone.respond = () => ({ status: 403 });
  await expect(platform.auth.deleteAccount("u1")).rejects.toThrow("Account deletion failed: 403");
  // No cookie was cleared and no browser opened: a refused deletion leaves the user signed in.
  expect(phone.calls).toEqual([]);
});

it("probes the gate without following redirects", async () => {
  phone.respond = () => ({ status: 302, headers: { Location: "/usercheck/terms/" } });
  // The relative `Location` is completed with the platform's origin. It can be read only because
  // the redirect isn't followed.
  expect(await platform.auth.checkGate?.()).toEqual({ blocked: true, url: `${origin}/usercheck/terms/` });
  expect(phone.requests[0]).toMatchObject({ method: "HEAD", disableRedirects: true });
});

it("offers a saved password only when it is complete", async () => {
  expect(await platform.auth.requestSavedPassword?.()).toBeNull();
  // An empty password counts as none, so the app isn't offered half a credential.
  phone.savedPassword = { username: "ada", password: "" };
  expect(await platform.auth.requestSavedPassword?.()).toBeNull();
  await platform.auth.savePassword?.({ username: "ada", password: "secret" });
  expect(await platform.auth.requestSavedPassword?.()).toEqual({ username: "ada", password: "secret" });
});

it("follows the device's network and the platform's links from the start", async () => {
  // Two calls at once share one start, and a third follows it. A second device listener from any
  // of them would report the single change below twice.
  await Promise.all([platform.init(), platform.init()]);
  await platform.init();
  const changed = vi.fn();
  const unsubscribe = platform.networkStatus?.subscribe(changed);
  phone.emit("networkStatusChange", { connected: false });
  expect([changed.mock.calls.length, platform.networkStatus?.getSnapshot()]).toEqual([1, false]);
  unsubscribe?.();
  unsubscribe?.();
  phone.emit("networkStatusChange", { connected: true });
  expect(changed).toHaveBeenCalledOnce();

  for (const url of [
    "http://www.orbiden.example/restore-password",
    "https://orbiden.example.evil.example/restore-password",
    "https://orbiden.example/p/abc",
    "https://orbiden.example/restore-password?t=1",
    `${origin}/api/auth/email-verification/abc`,
  ]) {
    // Of the five links, the first three are ignored for their scheme, host or path. The fourth
    // opens in the browser, and the fifth is requested by the app itself and establishes the
    // session.
    phone.emit("appUrlOpen", { url });
  }
  await settle();
  expect(phone.calls).toEqual(["open https://orbiden.example/restore-password?t=1"]);
  expect(phone.requests.map(({ url }) => pathOf(url))).toEqual(["/api/auth/email-verification/abc"]);
  expect(events).toEqual(["established"]);
});

it("keeps the confirmation that the app was started for until the sign-in screen listens", async () => {
  const url = `${origin}/api/auth/email-verification/abc`;
  phone = new FakePhone("android");
  // Emitted before a bridge exists, as when a link starts the app. The fake phone delivers it once
  // `init` has registered a listener.
  phone.emit("appUrlOpen", { url });
  const { init, auth } = phoneBridge(phone.shell);
  await init();
  await settle();
  expect(phone.requests.map(({ url }) => pathOf(url))).toEqual(["/api/auth/email-verification/abc"]);
  const [first, second] = [vi.fn(), vi.fn()];
  auth.onSessionEstablished(first);
  auth.onSessionEstablished(second);
  // The first listener gets the held confirmation at once, with `true`, which uses it up, so the
  // second gets nothing.
  expect([first.mock.calls, second.mock.calls]).toEqual([[[true]], []]);
});

it.each([
  ["confirmation", `${origin}/api/auth/email-verification/abc`],
  ["sign-in", "orbiden-manager://auth/callback?code=c1"],
])("forgets an unheard %s by the next sign-out", async (_, url) => {
  // This phone's bridge has no session listener, so the result of the link stays unheard until the
  // sign-out.
  const phone = new FakePhone();
  const { init, auth } = phoneBridge(phone.shell);
  await init();
  await auth.launchLogin();
  phone.emit("appUrlOpen", { url });
  await phone.settle();
  const loggedOut = auth.logout();
  await phone.settle();
  await vi.advanceTimersByTimeAsync(5000);
  await loggedOut;
  const listener = vi.fn();
  auth.onSessionEstablished(listener);
  expect(listener).not.toHaveBeenCalled();
});
