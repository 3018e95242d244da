/*
 * Exercises the web adapter against a stubbed fetch: sessions, sign-in, the stored registry,
 * external links and the screen lock. A test sets `respond` to choose the answers and reads
 * `requests` for the addresses called, in order. A new adapter and empty local storage precede
 * each test, because the adapter remembers which origin knows the session.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PlatformBridge } from "../platformBridge";
import { PROJECTS_KEY } from "../projectsDb";
import { webBridge } from "./webBridge";

const production = "https://www.orbiden.example";
const graphqlPath = "/api/qelt-resources/v1/graphql";
const session = { data: { user: { id: "u1" } } };

let platform: PlatformBridge;
let requests: string[];
let respond: (url: string) => Response;

beforeEach(() => {
  requests = [];
  respond = () => new Response("{}");
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    expect(init).toMatchObject({ method: "POST", credentials: "include" });
    requests.push(url);
    return respond(url);
  });
  localStorage.clear();
  platform = webBridge();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it("uses the origin that knows the session", async () => {
  // Only the given origin answers with a user. An empty string means the page's own origin, whose
  // request addresses are relative.
  const known = (origin: string) => (url: string) =>
    Response.json(url === origin + graphqlPath ? session : { data: { user: null } });
  respond = known("");
  expect((await platform.auth.checkSession())?.id).toBe("u1");
  expect(requests).toEqual([graphqlPath]);

  // The page's own origin now answers without a user, so the session check goes on to production
  // and later requests follow it there. Logout undoes that choice, which is why the probe at the
  // end is relative again.
  respond = known(production);
  expect((await platform.auth.checkSession())?.id).toBe("u1");
  requests = [];
  await platform.api.graphql("{ user { id } }");
  await platform.auth.resendVerification();
  await platform.auth.logout();
  await platform.api.probeReachable();
  expect(requests).toEqual([
    production + graphqlPath,
    `${production}/api/auth/resend-verification`,
    `${production}/api/auth/logout`,
    graphqlPath,
  ]);

  // A 503 from both origins reads as nobody signed in, not as an error.
  respond = () => new Response("", { status: 503 });
  expect(await platform.auth.checkSession()).toBeNull();
});

it("logs a failed query without the values of its variables", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  respond = () => new Response("", { status: 500 });
  await expect(platform.api.graphql("{ user { id } }", { email: "ada@example.org" })).rejects.toThrow(
    "API error: 500",
  );
  expect(logged).toHaveBeenCalledExactlyOnceWith(
    "[graphql:web] error",
    expect.objectContaining({ endpoint: graphqlPath, variableKeys: ["email"] }),
  );
  expect(JSON.stringify(logged.mock.calls)).not.toContain("ada@");
  // The server still answers 500 here, and any response counts as reachable.
  expect(await platform.api.probeReachable()).toBe(true);
});

it("recognises an ended session by the redirect to the sign-in page", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const follow = (path: string) => {
    // `redirected` and `url` are read-only getters on a Response, so own properties shadow them to
    // imitate a redirect that fetch has followed.
    const page = { redirected: { value: true }, url: { value: location.origin + path } };
    respond = () => Object.defineProperties(Response.json({ data: 1 }), page);
    return platform.api.graphql("{ user { id } }");
  };
  await expect(follow("/login/?next=/")).rejects.toThrow("API error: 302");
  // A redirect to another page is no sign of an ended session, so its data is returned as usual.
  expect(await follow("/moved/")).toEqual({ data: 1 });
});

// The status can outrank the body: in the second row 429 gives rate_limited although the body
// names account_not_found. A body that can't be parsed still gives a result, not an exception.
it.each<[() => Response, unknown]>([
  [() => new Response(""), { ok: true }],
  [() => Response.json({ error: "account_not_found" }, { status: 429 }), { ok: false, code: "rate_limited" }],
  [
    () => Response.json({ error: "email_already_exists", message: "Taken" }, { status: 409 }),
    { ok: false, code: "email_already_exists", message: "Taken" },
  ],
  [() => new Response("<html>", { status: 500 }), { ok: false, code: "authentication_failed" }],
  [
    () => {
      throw new TypeError("Failed to fetch");
    },
    { ok: false, code: "network" },
  ],
])("reads the response to an e-mail sign-in (%#)", async (response, result) => {
  respond = response;
  const request = { authType: "login", email: "a@b.c", password: "p" } as const;
  expect(await platform.auth.nativeEmail?.(request)).toEqual(result);
  expect(requests).toEqual(["/api/auth/native/email/login"]);
});

it("signs in through a popup and reports when the user closed it", async () => {
  vi.useFakeTimers();
  const popup = { closed: false, close: vi.fn() };
  const open = vi.spyOn(window, "open").mockReturnValue(popup as never);
  const dismissed = vi.fn();
  const unsubscribe = platform.auth.onLoginSurfaceDismissed(dismissed);

  await platform.auth.launchLogin({ target: { kind: "sso" } });
  expect(open.mock.calls[0].slice(0, 2)).toEqual(["/login-sso/?signupDisabled=1", "orbiden-login"]);
  await platform.auth.closeLogin();
  expect(popup.close).toHaveBeenCalledOnce();
  // The stub returns the same popup, still marked as open, so the four checks that fit into 2000
  // ms report nothing.
  await platform.auth.launchLogin();
  vi.advanceTimersByTime(2000);
  expect(dismissed).not.toHaveBeenCalled();
  popup.closed = true;
  vi.advanceTimersByTime(2000);
  expect(dismissed).toHaveBeenCalledOnce();

  unsubscribe();
  // window.open returns null when the browser blocks a popup, and the adapter must turn that into
  // a rejection.
  open.mockReturnValue(null);
  await expect(platform.auth.launchLogin()).rejects.toThrow("The sign-in window was blocked by the browser.");
});

it("keeps the registry in the browser, in order and without losing overlapping changes", async () => {
  const { upsertProject, removeProject, getDownloadedProjects } = platform.db;
  // Broken JSON in the store must read as an empty registry.
  localStorage.setItem(PROJECTS_KEY, "[{");
  expect(await getDownloadedProjects()).toEqual([]);
  const project = (uuid: string, name = uuid) => ({ uuid, name });
  // None of these waits for another. If their reads and writes interleaved, the last write would
  // drop entries that it had not read. The second "a" replaces the first and keeps its place
  // before "b".
  await Promise.all([
    upsertProject(project("a")),
    upsertProject(project("b")),
    upsertProject(project("a", "new")),
  ]);
  expect(await getDownloadedProjects()).toEqual([project("a", "new"), project("b")]);
  // The registry holds "b" twice here, and a removal must take out both entries.
  localStorage.setItem(PROJECTS_KEY, JSON.stringify([project("b"), project("a"), project("b")]));
  await removeProject("b");
  expect(await getDownloadedProjects()).toEqual([project("a")]);
  await platform.clearAllLocalProjectDownloads();
  expect(localStorage.getItem(PROJECTS_KEY)).toBe("[]");
});

it("opens http(s) URLs only", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  await platform.system.openExternal("javascript:alert(1)");
  await platform.auth.openHostedPage("javascript:alert(1)");
  await platform.system.openExternal("https://a.example/");
  // The script URLs leave no trace, so the single recorded call is the https one.
  expect(open.mock.calls).toEqual([["https://a.example/", "_blank", "noopener,noreferrer"]]);
});

it("holds the screen awake only as long as it is asked to", async () => {
  const locks: (EventTarget & { release: () => Promise<void> })[] = [];
  // Each lock request stays pending until `grant` is called, which lets the test act while the
  // browser is still deciding.
  let grant = () => {};
  vi.spyOn(navigator.wakeLock, "request").mockImplementation(async () => {
    await new Promise<void>((resolve) => {
      grant = resolve;
    });
    const lock = Object.assign(new EventTarget(), { release: vi.fn(async () => {}) });
    locks.push(lock);
    return lock as never;
  });
  const show = () => document.dispatchEvent(new Event("visibilitychange"));

  // The wish is withdrawn before the lock is granted, so the lock that arrives late must be
  // released at once, not kept.
  const early = platform.system.setKeepAwake(true);
  await platform.system.setKeepAwake(false);
  grant();
  await early;
  expect(locks[0].release).toHaveBeenCalledOnce();

  const held = platform.system.setKeepAwake(true);
  grant();
  await held;
  // The browser releases the lock of a hidden page by itself. The event clears the held lock, so
  // showing the page requests a third one.
  locks[1].dispatchEvent(new Event("release")); // the page was hidden
  show();
  grant();
  await expect.poll(() => locks).toHaveLength(3);
  // A lock is already held, so showing the page requests nothing. After the switch-off the
  // listener is gone, so the last show() requests nothing either.
  show();
  await platform.system.setKeepAwake(false);
  show();
  expect(locks).toHaveLength(3);
  expect(locks[2].release).toHaveBeenCalledOnce();
});
