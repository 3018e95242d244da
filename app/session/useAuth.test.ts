/*
 * Checks how a page's session is found, kept and ended, by running the functions of `createAuth`
 * against a fake platform or against real desktop, phone and browser bridges fed with canned
 * responses. The fake reads variables such as `session` and `gate` at the moment of each call, so
 * a test steers it by assigning them, even after the auth object exists. Outcomes are read from
 * three places: the returned verdict, the auth store with its snapshot in a stubbed
 * `localStorage`, and the recorded `calls`. The store and the bookkeeping inside `useAuth` belong
 * to their modules and outlive a test, so the setup signs out before each one.
 */
import { QueryClient } from "@tanstack/react-query";
import { beforeEach, expect, it, vi } from "vitest";
import { PlatformApi } from "../../host/services/api";
import { SignInService } from "../../host/services/auth";
import type { KnownUsers } from "../../shared/auth/knownUsers";
import type { SessionUser } from "../../shared/auth/session";
import type { DesktopApi } from "../../shared/desktopApi";
import { desktopBridge } from "../platform/desktopBridge";
import { phoneBridge } from "../platform/phone/phoneBridge";
import { FakePhone } from "../platform/phone/testing/fakePhone";
import type { PlatformBridge } from "../platform/platformBridge";
import { webBridge } from "../platform/web/webBridge";
import type { ApiProject } from "../screens/data/folderProjects";
import { fetchProjectByIdCached } from "../screens/data/projectById";
import { openKnownUsers, readAuthSnapshot } from "./authSnapshot";
import { useAuthStore } from "./authStore";
import { createAuth } from "./useAuth";

/**
 * Nothing is pending for this user, so a check ends in "authenticated" unless `gate` is set. Tests
 * spread this object and change just the fields that matter to them.
 */
const ada: SessionUser = {
  id: "u1",
  username: "Ada",
  consent: { status: "current", terms: true, privacy: true },
  profile: { complete: true, exempt: false },
  emailVerified: true,
};
const outdated = { status: "outdated", terms: false, privacy: true } as const;
const incomplete = { complete: false, exempt: false };

const SNAPSHOT = "orbiden_auth_snapshot";
/**
 * Compared as exact text, so the key order counts. A user's undefined `picture` leaves no trace,
 * because JSON drops undefined properties.
 */
const snapshot = JSON.stringify({ user: { id: "u1", username: "Ada" }, isAuthenticated: true });

let stored: Map<string, string>;
let calls: string[];
/**
 * What the platform answers to a session check; null means that nobody is signed in.
 */
let session: SessionUser | null;
/**
 * Both the switch and the address of the hosted gate: null lets the user pass, a URL blocks with
 * that URL.
 */
let gate: string | null;
/** What the adapter has stored, if it has a store. */
let users: KnownUsers | null;
/**
 * Not part of `fakePlatform()`: tests that need a lasting store add it themselves, and the desktop
 * adapter reaches it through its `db` calls.
 */
const knownUsers = {
  read: async () => users,
  write: async (changed: KnownUsers) => {
    users = changed;
  },
};

/** A fake platform that responds from the variables above and records its calls. */
function fakePlatform(): PlatformBridge {
  // The name is recorded when the returned function is called, not when the platform is built, so
  // `calls` shows the real order of the operations.
  const does = (name: string) => async () => void calls.push(name);
  // Reachable, and with no user in the GraphQL reply: once `session` is null, a revalidation
  // therefore gets its confirmation and ends in "invalid" unless a test replaces one of these
  // answers.
  return {
    clearAllLocalProjectDownloads: does("clear downloads"),
    auth: {
      checkSession: async () => session,
      checkGate: async () => {
        calls.push("probe");
        return gate ? { blocked: true, url: gate } : { blocked: false };
      },
      logout: does("logout"),
      deleteAccount: does("delete account"),
    },
    api: { probeReachable: async () => true, graphql: async () => ({ data: { user: null } }) },
  } as unknown as PlatformBridge;
}
/**
 * Two objects made here still act on the same store and the same set of users who passed the gate,
 * like two callers on one page.
 */
const authOn = (platform: PlatformBridge, queryClient = new QueryClient()) =>
  createAuth(platform, queryClient, () => {});
/**
 * Flattens the store to ids. Absent users become undefined, which `toEqual` treats like a missing
 * property.
 */
const state = () => {
  const { user, isAuthenticated, pendingSession, hostedGateUrl } = useAuthStore.getState();
  return { user: user?.id, isAuthenticated, pending: pendingSession?.id, hostedGateUrl };
};

beforeEach(async () => {
  stored = new Map();
  // The methods look up `stored` on each call, so the fresh map of the next test takes effect, and
  // a missing key gives null as in a real `Storage`.
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
    removeItem: (key: string) => void stored.delete(key),
  });
  session = null;
  gate = null;
  users = null;
  // Needed before the sign-out below, which records into this array; it has no value yet when the
  // first test starts.
  calls = [];
  await openKnownUsers(fakePlatform());
  // Empties the store and forgets who has passed the hosted gate. Otherwise a user cleared in one
  // test would not be probed in the next.
  await authOn(fakePlatform()).logout();
  // Drops the "clear downloads" and "logout" that the setup itself has just caused.
  calls = [];
});

// The rows also fix the order of the gates. Consent wins over an incomplete profile, the profile
// over an unverified e-mail, and the e-mail over the hosted page: that row has a URL set, yet ends
// in "gated", because the platform is probed after the app's own gates.
it.each<[string, Partial<SessionUser>, string | null, object]>([
  ["the app", {}, null, { status: "authenticated", user: { id: "u1", username: "Ada" } }],
  ["the policies", { consent: outdated, profile: incomplete }, null, { status: "gated", gate: "consent" }],
  ["the profile", { profile: incomplete, emailVerified: false }, null, { status: "gated", gate: "profile" }],
  ["the e-mail verification", { emailVerified: false }, "https://w/", { status: "gated", gate: "verify" }],
  ["the platform's page", {}, "https://w/", { status: "blocked", url: "https://w/" }],
])("resolves a session to %s", async (_, changes, url, expected) => {
  session = { ...ada, ...changes };
  gate = url;
  const check = await authOn(fakePlatform()).checkSession();
  expect(check).toMatchObject(expected);
  const isIn = check.status === "authenticated";
  // A session ends up either as the user or as the pending one, not as both, and the gate's URL is
  // kept for a blocked session alone.
  expect(state()).toEqual({
    user: isIn ? "u1" : undefined,
    isAuthenticated: isIn,
    pending: isIn ? undefined : "u1",
    hostedGateUrl: check.status === "blocked" ? url : null,
  });
  // A session held at a gate must not reach the snapshot, or the next offline start would let its
  // user in.
  expect(stored.get(SNAPSHOT)).toBe(isIn ? snapshot : undefined);
});

it("probes the hosted gate until it is passed, then not before the next sign-in", async () => {
  const auth = authOn(fakePlatform());
  session = ada;
  gate = "https://w/";
  await auth.checkSession();
  await auth.checkSession();
  // Two blocked checks have probed twice. The third probe passes and marks the user as cleared, so
  // the fourth check adds none.
  gate = null;
  await auth.checkSession();
  await auth.checkSession();
  expect(calls).toEqual(["probe", "probe", "probe"]);
  // The fake's `session` survives this sign-out, so the next check finds the same user and has to
  // probe again.
  await auth.logout();
  await auth.checkSession();
  expect(calls).toEqual(["probe", "probe", "probe", "clear downloads", "logout", "probe"]);
});

type Responder = () => { status: number; data?: unknown };
const HTML = { "Content-Type": "text/html; charset=utf-8" };
/**
 * A string becomes an HTML page, anything else JSON. The two 403 cases below rest on this: a page
 * in front of the platform defers, the platform's own JSON reply signs out.
 */
const respondWith = ({ status, data }: ReturnType<Responder>): Response =>
  typeof data === "string" ? new Response(data, { status, headers: HTML }) : Response.json(data, { status });
/**
 * Each entry builds a bridge whose requests are all answered by one responder, so the same replies
 * can be judged through three transports.
 */
const adapters: [string, (respond: Responder) => PlatformBridge][] = [
  [
    "desktop",
    (respond) => {
      // Shared by the API client and the sign-in service, so the session check, the probe and the
      // GraphQL lookup see the same reply.
      const fetch = async () => respondWith(respond());
      const api = new PlatformApi({ fetch });
      const auth = new SignInService({ fetch }, { get: async () => [], remove: async () => {} }, api);
      const host = {
        auth: { checkSession: () => auth.checkSession() },
        api: {
          graphql: (query: string) => api.graphqlRequest(query),
          probeReachable: () => api.probeReachable(),
        },
        files: {},
        db: { getKnownUsers: knownUsers.read, setKnownUsers: knownUsers.write },
      };
      return desktopBridge(host as unknown as DesktopApi);
    },
  ],
  [
    "phone",
    (respond) => {
      const phone = new FakePhone();
      phone.respond = respond;
      return phoneBridge(phone.shell);
    },
  ],
  [
    "browser",
    (respond) => {
      vi.stubGlobal("fetch", async () => respondWith(respond()));
      return webBridge();
    },
  ],
];

it.each(adapters)("signs out on a %s only when the platform says so", async (_, adapter) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Throws inside an async `fetch`, which turns it into a rejected promise, as a lost connection
  // would.
  const noNetwork = () => {
    throw new TypeError("fetch failed");
  };
  const nobody = { errors: [{ message: "no", extensions: { code: "UNAUTHENTICATED" } }] };
  // The user is signed out by a null user, an UNAUTHENTICATED code, or a JSON 401 or 403. Server
  // errors, rate limits, rejected queries and 200 replies without a `user` field prove nothing and
  // defer.
  const cases: [Responder, string][] = [
    [() => ({ status: 200, data: { data: { user: { id: "u1" } } } }), "valid"],
    [() => ({ status: 503, data: {} }), "deferred"],
    [() => ({ status: 429, data: {} }), "deferred"],
    [() => ({ status: 400, data: { errors: [{ message: "Cannot query field" }] } }), "deferred"],
    [() => ({ status: 200, data: { data: null, errors: [{ message: "timed out" }] } }), "deferred"],
    [() => ({ status: 200, data: { message: "Back in an hour" } }), "deferred"],
    [noNetwork, "deferred"],
    [() => ({ status: 403, data: "<h1>Your country is blocked</h1>" }), "deferred"],
    [() => ({ status: 200, data: nobody }), "invalid"],
    [() => ({ status: 200, data: { data: { user: null } } }), "invalid"],
    [() => ({ status: 200, data: { data: { user: null }, errors: [{ message: "no" }] } }), "invalid"],
    [() => ({ status: 400, data: nobody }), "invalid"],
    [() => ({ status: 401, data: {} }), "invalid"],
    [() => ({ status: 403, data: {} }), "invalid"],
  ];
  for (const [respond, verdict] of cases) {
    const platform = adapter(respond);
    // `revalidateSession` doesn't open the known users itself; `initSession` does that, and it
    // runs later here.
    await openKnownUsers(platform);
    // Signs Ada in again for each case, since an "invalid" verdict has removed her.
    useAuthStore.getState().setUser({ id: "u1", username: "Ada" });
    const auth = authOn(platform);
    expect(await auth.revalidateSession({ isOnline: true })).toBe(verdict);
    expect(readAuthSnapshot()?.id).toBe(verdict === "invalid" ? undefined : "u1");
    // Repeats the check as a page start: a deferred one must restore the user from the snapshot,
    // and an invalid one must find nothing to restore.
    expect((await auth.initSession({ isOnline: true }))?.id).toBe(verdict === "invalid" ? undefined : "u1");
  }
  vi.restoreAllMocks();
});

// Without a usable snapshot nobody is signed in: none stored, broken JSON, no `isAuthenticated`,
// or a user without an id.
it.each([
  [snapshot, "u1"],
  [undefined, undefined],
  ["{", undefined],
  ['{"user":{"id":"u1"}}', undefined],
  ['{"user":{"username":"Ada"},"isAuthenticated":true}', undefined],
])("starts without a network from the last user %s", async (text, id) => {
  if (text) stored.set(SNAPSHOT, text);
  const nothing = {} as PlatformBridge; // any request would fail
  expect(await authOn(nothing).revalidateSession({ isOnline: false })).toBe("deferred");
  expect((await authOn(nothing).initSession({ isOnline: false }))?.id).toBe(id);
  // Loading ends whether or not a user was found, so a start without one doesn't hang.
  expect([state().isAuthenticated, useAuthStore.getState().isLoading]).toEqual([id !== undefined, false]);
});

it("keeps the user whose requests were lost, though the platform is reachable again", async () => {
  const platform = fakePlatform();
  // The probe of the fake still succeeds, so the verdict depends on the GraphQL lookup. Its
  // network error isn't a sign-out error, hence no proof that the session is over.
  const lose = async () => {
    throw new TypeError("fetch failed");
  };
  Object.assign(platform.auth, { checkSession: lose });
  Object.assign(platform.api, { graphql: lose });
  expect(await authOn(platform).revalidateSession({ isOnline: true })).toBe("deferred");
});

it("keeps a user who signs in while an older check still finds nobody", async () => {
  const platform = fakePlatform();
  const auth = authOn(platform);
  session = ada;
  // Places a second check inside the lookup of the first: Ada is signed in just before the reply
  // "nobody" arrives. The store's user then differs from the null noted at the start, so the
  // outdated reply is dropped.
  vi.spyOn(platform.api, "graphql").mockImplementation(async () => {
    await auth.checkSession();
    return { data: { user: null } };
  });
  // Applies to the outer check alone; the inner one falls through to the fake and gets Ada.
  vi.spyOn(platform.auth, "checkSession").mockResolvedValueOnce(null);
  expect(await auth.revalidateSession({ isOnline: true })).toBe("deferred");
  expect(state().user).toBe("u1");
});

it("lets the last user in as soon as a network that never answers has used up one wait", async () => {
  const waits: (() => void)[] = [];
  // Each request stays pending until its entry in `waits` is called, then resolves with what a
  // timed-out request would give.
  const giveUp = (result: unknown) => () => new Promise((end) => waits.push(() => end(result)));
  const { auth, api } = fakePlatform();
  const platform = {
    auth: { ...auth, checkSession: giveUp(null) },
    api: { ...api, probeReachable: giveUp(false) },
  } as PlatformBridge;
  stored.set(SNAPSHOT, snapshot);
  const start = authOn(platform).initSession({ isOnline: true });
  // Both requests must be open at once. Were they made one after the other, just one would be
  // waiting here and this would time out.
  await vi.waitFor(() => expect(waits).toHaveLength(2));
  for (const end of waits.splice(0)) end();
  expect((await start)?.id).toBe("u1");
});

it("remembers that the session has ended while the connection comes and goes, until the user signs out", async () => {
  const auth = authOn(fakePlatform());
  const check = () => auth.revalidateSession({ isOnline: true });
  stored.set(SNAPSHOT, snapshot);
  // The first check finds the snapshot and clears it with the notice of expiry. The second finds
  // neither user nor snapshot, so it leaves that notice alone.
  expect([await check(), await check()]).toEqual(["invalid", "invalid"]);
  expect(useAuthStore.getState().hasExpired).toBe(true);

  session = ada;
  expect(await check()).toBe("valid");
  await auth.logout();
  session = null;
  expect(await check()).toBe("invalid");
  expect(useAuthStore.getState().hasExpired).toBe(false);
});

it("keeps the downloads of an expired session for its user, and from everybody else", async () => {
  const platform = fakePlatform();
  const auth = authOn(platform);
  // Signs a user in and then lets the session expire. The count is cumulative and taken before the
  // expiry, so a removal caused by expiring would show up in the next result.
  const signIn = async (id: string) => {
    session = { ...ada, id };
    await auth.checkSession();
    const cleared = calls.filter((call) => call === "clear downloads").length;
    session = null;
    expect(await auth.revalidateSession({ isOnline: true })).toBe("invalid");
    return cleared;
  };
  expect([await signIn("u1"), await signIn("u1")]).toEqual([0, 0]);
  const clear = platform.clearAllLocalProjectDownloads;
  platform.clearAllLocalProjectDownloads = async () => Promise.reject(new Error("busy"));
  expect(await signIn("u2")).toBe(0);
  platform.clearAllLocalProjectDownloads = clear;
  // The first sign-in of u2 makes up for the failed removal (1), the second finds its own
  // downloads (still 1), and u1 is now the stranger (2).
  expect([await signIn("u2"), await signIn("u2"), await signIn("u1")]).toEqual([1, 1, 2]);
});

// Columns: the stored users, the user whose session exists at the start, who signs in afterwards,
// and how often downloads are removed. The page's old storage names u1 throughout. For example, u3
// matches neither that u1 nor the stored u2, so one removal follows.
it.each<[string, KnownUsers | null, string | null, string[], number]>([
  ["the session that an earlier version has left", null, "u1", ["u1"], 0],
  ["another session than the page's outdated storage names", null, "u2", ["u2"], 0],
  ["another user after an earlier version's session has ended", null, null, ["u2"], 1],
  ["the owner, whatever an outdated page storage says", { downloadsOwner: "u2" }, null, ["u2", "u1"], 1],
  ["the user whom an earlier version has signed in since", { downloadsOwner: "u2" }, "u1", ["u1"], 0],
  ["the two who may own them, but no third one", { downloadsOwner: "u2" }, null, ["u3"], 1],
  ["anybody when the stored users are damaged", {}, null, ["u2", "u1"], 1],
])("keeps the downloads for %s", async (_, known, atStart, later, cleared) => {
  const platform = fakePlatform();
  users = known;
  const auth = authOn({ ...platform, knownUsers });
  if (atStart) stored.set(SNAPSHOT, snapshot);
  stored.set("orbiden_downloads_owner", "u1");
  // An offline start comes first, so ownership has to survive a start that couldn't ask the
  // platform.
  await auth.initSession({ isOnline: false });
  if (atStart) session = { ...ada, id: atStart };
  await auth.initSession({ isOnline: true });
  for (const id of later) {
    session = { ...ada, id };
    await auth.checkSession();
  }
  expect(calls.filter((call) => call === "clear downloads")).toHaveLength(cleared);
  const last = later.at(-1);
  expect(users).toMatchObject({ signedIn: { id: last }, downloadsOwner: last });
  // Compares the whole storage, so the old owner key must be gone. `replace` changes the first
  // "u1", which is the snapshot's id.
  expect([...stored]).toEqual([[SNAPSHOT, snapshot.replace("u1", String(last))]]);
});

it("signs nobody in offline when an earlier version has changed the user since", async () => {
  // The stored user and the page's snapshot disagree, and offline nobody can settle it, so neither
  // is let in and the downloads stay.
  users = { signedIn: { ...ada, id: "u2" }, downloadsOwner: "u2" };
  stored.set(SNAPSHOT, snapshot);
  stored.set("orbiden_downloads_owner", "u1");
  const auth = authOn({ ...fakePlatform(), knownUsers });
  expect(await auth.initSession({ isOnline: false })).toBeNull();
  expect(calls).not.toContain("clear downloads");
});

it("gives the downloads to the last of two users who sign in at once", async () => {
  const platform = fakePlatform();
  const auth = authOn({ ...platform, knownUsers });
  users = { downloadsOwner: "u3" };
  await auth.initSession({ isOnline: false });
  const signIn = (id: string) => {
    session = { ...ada, id };
    return auth.checkSession();
  };
  // Each call reads `session` before its first wait, so the first check gets u1 and the second u2
  // although both then run interleaved. Owner and signed-in user must not end up mixed.
  await Promise.all([signIn("u1"), signIn("u2")]);
  expect(users).toMatchObject({ signedIn: { id: "u2" }, downloadsOwner: "u2" });
});

it("signs out completely, despite failures and pending requests", async () => {
  const platform = fakePlatform();
  const auth = authOn(platform);
  session = ada;
  await auth.checkSession();
  calls = [];
  let respond = (_: SessionUser) => {};
  const { checkSession } = platform.auth;
  platform.auth.checkSession = () =>
    new Promise((resolve) => {
      respond = resolve;
    });
  // Begins before the sign-out and is answered after it, so its result must be discarded.
  const lateCheck = auth.checkSession();
  platform.clearAllLocalProjectDownloads = async () => {
    calls.push("clear downloads");
    throw new Error("busy");
  };
  await auth.logout();
  respond(ada);
  expect(await lateCheck).toEqual({ status: "none" });
  // The failed removal didn't stop the sign-out. The "probe" comes from the late check, which
  // still asks the gate before it notices the sign-out.
  expect(calls).toEqual(["clear downloads", "logout", "probe"]);
  expect([state().isAuthenticated, stored.has(SNAPSHOT)]).toEqual([false, false]);
  platform.auth.checkSession = checkSession;
  await auth.checkSession();
  // The second probe shows that the late check didn't mark Ada as cleared.
  expect(calls).toEqual(["clear downloads", "logout", "probe", "probe"]);
});

it("looks up anew for the next user what the platform has kept from this one", async () => {
  const queryClient = new QueryClient();
  // Each lookup brings its own reply, so the returned name tells whether the request was made or
  // the cached answer used.
  const lookUp = async (project: ApiProject | null) =>
    (await fetchProjectByIdCached(queryClient, async () => ({ data: { project } }), "p1"))?.name;
  const auth = authOn(fakePlatform(), queryClient);
  expect(await lookUp(null)).toBeUndefined();
  // Signing out empties the query cache, including the remembered "no such project".
  await auth.logout();
  expect(await lookUp({ id: "p1", name: "Lamp" })).toBe("Lamp");
});

it("deletes the account before anything else, and nothing when that fails", async () => {
  const platform = fakePlatform();
  const auth = authOn(platform);
  await expect(auth.deleteAccount()).rejects.toThrow("Cannot delete account without a signed-in user");
  session = ada;
  await auth.checkSession();
  calls = [];
  const { deleteAccount } = platform.auth;
  platform.auth.deleteAccount = async () => Promise.reject(new Error("Account deletion failed: 500"));
  await expect(auth.deleteAccount()).rejects.toThrow("500");
  // The deletion comes first, so its failure leaves the downloads, the user and the snapshot
  // untouched.
  expect([calls, state().user, stored.has(SNAPSHOT)]).toEqual([[], "u1", true]);
  platform.auth.deleteAccount = deleteAccount;
  await auth.deleteAccount();
  // Deleting the account ends the session without a separate "logout" request, and the local data
  // goes afterwards.
  expect([calls, state().user, stored.size]).toEqual([["delete account", "clear downloads"], undefined, 0]);
});
