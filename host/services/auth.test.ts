/*
 * Tests `SignInService` and `PlatformApi` together against a test server whose answer a test sets
 * by replacing `handle`. The server supplies the HTTP client and records the requests, so a test
 * can check both what was sent and what was made of the reply. A stub cookie store notes removals
 * in `removed`. Server, client, service and `removed` are made anew before each test, but `handle`
 * carries over, so a test has to set it before it sends anything.
 */
import type { ServerResponse } from "node:http";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ShellCookie } from "../shell/hostShell";
import { PlatformApi } from "./api";
import { SignInService } from "./auth";
import { startTestServer, type TestServer } from "./testing/testServer";

const ORIGIN = "https://www.orbiden.example";
const GRAPHQL = `${ORIGIN}/api/qelt-resources/v1/graphql`;

let handle: (response: ServerResponse) => void;
let server: TestServer;
let api: PlatformApi;
let service: SignInService;
let removed: string[];

/**
 * One cookie for each case in building the removal URL: a leading dot that is dropped, an insecure
 * cookie that needs `http`, and a missing path that becomes `/`.
 */
const stored: ShellCookie[] = [
  { name: "session", domain: ".orbiden.example", path: "/", secure: true },
  { name: "theme", domain: "www.orbiden.example", path: "/app", secure: false },
  { name: "bare", domain: "www.orbiden.example", secure: true },
];
const removedAll = [
  "session https://orbiden.example/",
  "theme http://www.orbiden.example/app",
  "bare https://www.orbiden.example/",
];

beforeEach(async () => {
  // The arrow looks `handle` up on each request, so a test can change the answer while the server
  // runs.
  server = await startTestServer((_url, _request, response) => handle(response));
  removed = [];
  const cookies = {
    // Answers only for the bare domain: asking for another one would remove nothing and fail the
    // tests that expect `removedAll`.
    get: async ({ domain }: { domain: string }) => (domain === "orbiden.example" ? stored : []),
    remove: async (url: string, name: string) => void removed.push(`${name} ${url}`),
  };
  api = new PlatformApi(server.http);
  service = new SignInService(server.http, cookies, api);
});
afterEach(() => server.close());

/**
 * Holds for all requests until `handle` is set again. A string goes out as it is, which lets a
 * test send a body that isn't JSON.
 */
const respond = (status: number, body: unknown = "", headers = {}): void => {
  handle = (response) =>
    response.writeHead(status, headers).end(typeof body === "string" ? body : JSON.stringify(body));
};
/**
 * Cuts the connection before any answer, so the client's fetch rejects.
 */
const goOffline = (): void => {
  handle = (response) => response.destroy();
};
const sent = () => server.requests.map(({ url, body }) => [url, body]);

it("sends a login with nothing but the e-mail address and password", async () => {
  respond(200);
  // Both requests get the same extra fields. The login drops them; the signup sends them and fills
  // in the missing consents, `gdpr` and `mails`, as false.
  const request = { email: "a@b.c", password: "p", firstname: "A", consent: { tou: true } };
  expect(await service.nativeEmailAuth({ authType: "login", ...request })).toEqual({ ok: true });
  expect(await service.nativeEmailAuth({ authType: "signup", ...request })).toEqual({ ok: true });
  expect(sent()).toEqual([
    [`${ORIGIN}/api/auth/native/email/login`, '{"email":"a@b.c","password":"p"}'],
    [
      `${ORIGIN}/api/auth/native/email/signup`,
      '{"email":"a@b.c","password":"p","firstname":"A","gdpr":false,"tou":true,"mails":false}',
    ],
  ]);
  expect(server.requests.map(({ credentials }) => credentials)).toEqual(["include", "include"]);
});

// From the top: a known code passes with its message; `auth_failed` is mapped and a message that
// isn't a string is dropped; a body that isn't JSON and one that is `null` give the general code;
// status 429 outweighs the code in the body.
it.each([
  [401, { error: "account_not_found", message: "Nobody" }, { code: "account_not_found", message: "Nobody" }],
  [400, { error: "auth_failed", message: 7 }, { code: "authentication_failed" }],
  [500, "<html>", { code: "authentication_failed" }],
  [403, "null", { code: "authentication_failed" }],
  [429, { error: "account_not_found" }, { code: "rate_limited" }],
])("reads the refusal %i %j of a sign-in", async (status, body, failure) => {
  respond(status, body);
  const result = await service.nativeEmailAuth({ authType: "login", email: "", password: "" });
  expect(result).toEqual({ ok: false, ...failure });
});

it("finds the hosted gate without following the redirect", async () => {
  respond(302, "", { location: "/usercheck/terms/" });
  expect(await service.checkGate()).toEqual({ blocked: true, url: `${ORIGIN}/usercheck/terms/` });
  // Also a redirect, but to the sign-in page, which doesn't count as a gate.
  respond(302, "", { location: "/login/" });
  expect(await service.checkGate()).toEqual({ blocked: false });
  const request = { url: `${ORIGIN}/dashboard/`, method: "HEAD", credentials: "include", redirect: "manual" };
  // `toMatchObject` compares the lengths of arrays too, so this also shows that each check sent
  // one request.
  expect(server.requests).toMatchObject([request, request]);
});

it("doesn't throw when the platform is unreachable or failing", async () => {
  const failures = async () => [
    await service.checkSession(),
    await service.exchangeCode("c"),
    await service.checkGate(),
    await service.nativeEmailAuth({ authType: "login", email: "", password: "" }),
    await api.probeReachable(),
  ];
  const refused = { ok: false, code: "authentication_failed" };
  respond(503, "down");
  // A 503 still proves that the platform can be reached, hence the true at the end. Offline, that
  // turns false and the sign-in reports `network` instead of a refusal.
  expect(await failures()).toEqual([null, false, { blocked: false }, refused, true]);
  goOffline();
  expect(await failures()).toEqual([null, false, { blocked: false }, { ok: false, code: "network" }, false]);
});

it("gives up on a platform that takes requests and never answers, or never ends an answer", async () => {
  // Taken before the spy is in place; otherwise the mock would call itself without end.
  const inMilliseconds = AbortSignal.timeout.bind(AbortSignal);
  for (const isSilent of [true, false]) {
    const shorter = isSilent ? 100 : 15; // an answer has to begin in time, also on a busy machine
    // The limit of 15,000 ms shrinks to 150 ms for the silent server and to 1,000 ms for the one
    // that begins an answer.
    vi.spyOn(AbortSignal, "timeout").mockImplementation((ms) => inMilliseconds(ms / shorter));
    // Either sends nothing, or sends the headers and an open brace and leaves the response
    // unfinished.
    handle = (response) => void (isSilent || response.write("{"));
    expect(await Promise.all([service.checkSession(), service.checkGate()])).toEqual([
      null,
      { blocked: false },
    ]);
    // Headers are enough for a yes: the error from the unfinished body is swallowed.
    expect(await api.probeReachable()).toBe(!isSilent);
    await service.logout();
    // `splice(0)` also empties the list, so the second round starts from nothing.
    expect(removed.splice(0)).toEqual(removedAll);
  }
  vi.restoreAllMocks();
}, 20_000);

it("checks the session with the query alone", async () => {
  respond(200, { data: { user: { id: "u1" } } });
  expect(await service.checkSession()).toMatchObject({ id: "u1" });
  expect(server.requests[0]).toMatchObject({ url: GRAPHQL, method: "POST", credentials: "include" });
  // `variables` is undefined here, and `JSON.stringify` leaves such keys out.
  expect(Object.keys(JSON.parse(server.requests[0].body ?? ""))).toEqual(["query"]);
});

it("signs out locally even when the platform is unreachable", async () => {
  goOffline();
  await service.logout();
  expect(sent()).toEqual([[`${ORIGIN}/api/auth/logout`, undefined]]);
  expect(removed).toEqual(removedAll);
});

it("deletes an account, and keeps the session when that fails", async () => {
  await expect(service.deleteAccount("../u1")).rejects.toThrow(
    "Refusing an account id that is not a bare identifier",
  );
  // The id was refused before any request was made.
  expect(sent()).toEqual([]);
  respond(500);
  await expect(service.deleteAccount("u1")).rejects.toThrow("Account deletion failed: 500");
  await expect(service.resendVerification()).rejects.toThrow("Resending the verification email failed: 500");
  // Neither failure above may sign the user out.
  expect(removed).toEqual([]);
  respond(204);
  await service.deleteAccount("u1");
  expect(sent().at(-1)).toEqual([`${ORIGIN}/api/auth/user/u1/deactivate`, "{}"]);
  expect(removed).toEqual(removedAll);
});

it("follows a redirect of a query, but not to the sign-in page", async () => {
  const error = vi.spyOn(console, "error").mockReturnValue();
  const moved = `${ORIGIN}/moved`;
  handle = (response) => {
    // Relies on the server recording a request before it calls `handle`: the last entry is then
    // the request being answered.
    if (server.requests.at(-1)?.url === moved) response.end('{"data":1}');
    else response.writeHead(308, { location: moved }).end();
  };
  expect(await api.graphqlRequest("{ a }")).toEqual({ data: 1 });
  // The second request repeats the body, not just the address.
  expect(sent().at(-1)).toEqual([moved, '{"query":"{ a }"}']);
  respond(302, "", { location: "/login/?next=/" });
  // The unfollowed 302 is itself the response, and since it isn't a success it becomes the error.
  await expect(api.graphqlRequest("{ a }")).rejects.toThrow("API error: 302");
  expect(await service.checkSession()).toBeNull();
  error.mockRestore();
});

it("returns GraphQL errors, throws on HTTP errors and logs no values", async () => {
  const error = vi.spyOn(console, "error").mockReturnValue();
  respond(200, { errors: [{ message: "no" }] });
  expect(await api.graphqlRequest("{ a }", { id: 1 })).toEqual({ errors: [{ message: "no" }] });
  expect(sent()).toEqual([[GRAPHQL, '{"query":"{ a }","variables":{"id":1}}']]);
  expect(error).not.toHaveBeenCalled();
  respond(502);
  await expect(api.graphqlRequest("{ a }", { email: "secret" })).rejects.toThrow("API error: 502");
  expect(error).toHaveBeenCalledOnce();
  expect(error.mock.calls[0][0]).toBe("[graphql:desktop] error");
  expect(error.mock.calls[0][1]).toContain('"variables":["email"],"error":"API error: 502"');
  // The name `email` may be logged, its value may not.
  expect(JSON.stringify(error.mock.calls)).not.toContain("secret");
  // A page with status 200 must not pass for an answer from the platform.
  respond(200, "<!doctype html>Accept the terms of this hotel", { "Content-Type": "text/html" });
  await expect(api.graphqlRequest("{ a }")).rejects.toThrow(
    "Your network answered in place of the platform.",
  );
  error.mockRestore();
});
