/*
 * Runs the cookie store, the HTTP client and the platform route together against a local server
 * that stands for every host of the platform domain. The server logs a summary of each request,
 * and the tests compare that log with the cookies held in memory and on disk. All tests share one
 * cookie file, which is not cleared between them, so the first test relies on starting without it.
 */
import { mkdirSync, mkdtempSync, rmdirSync, rmSync, statSync } from "node:fs";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { HttpRequest } from "../hostShell";
import { PlatformRoute } from "../platformRoute";
import { SessionCookies } from "./cookies";
import { SessionHttpClient } from "./httpClient";

const WWW = "https://www.orbiden.example";
const folder = mkdtempSync(join(tmpdir(), "orbiden-session-"));
const cookieFile = join(folder, "data/cookies.json");
/**
 * Emptied in place before each test, since the server keeps adding to this same array.
 */
const requests: string[] = [];

/** Lets the server respond to "/renew". */
let renew: (() => void) | undefined;

/** Serves the whole platform domain. */
const server = createServer(async (request, response) => {
  requests.push(await summary(request));
  // The two cookies differ on purpose in the tests: `id` lasts 900 seconds and goes to all
  // subdomains over HTTPS, while `tab` belongs to the responding host alone and ends with the
  // session.
  const cookies = ["id=1; Domain=orbiden.example; Max-Age=900; Secure; HttpOnly", "tab=2; Path=/"];
  if (request.url === "/sign-in") response.writeHead(302, { Location: "/home?a=1", "Set-Cookie": cookies });
  if (request.url === "/renew") {
    // Holds the response back until a test calls `renew`, so that something else can happen while
    // the request is under way.
    await new Promise<void>((resolve) => {
      renew = resolve;
    });
    response.setHeader("Set-Cookie", cookies);
  }
  // A 307 to another subdomain shows both that the body is sent again and which cookies cross
  // hosts.
  if (request.url === "/away") response.writeHead(307, { Location: "https://app.orbiden.example/there" });
  if (request.url === "/loop") response.writeHead(302, { Location: "/loop" });
  response.end("done");
});

async function summary(request: IncomingMessage): Promise<string> {
  const { method, url, headers } = request;
  // The forwarded host tells which public host was meant, as every request reaches the same local
  // address. Absent cookies and empty bodies are left out of the line.
  const parts = [method, headers["x-forwarded-host"], url, headers.cookie, await text(request)];
  return parts.filter(Boolean).join(" ");
}

/**
 * Each call builds a new cookie store on the same file, which acts like a restart of the app: only
 * stored cookies carry over. Call it inside a test, because the port is known only once the server
 * listens.
 */
function openSession(): {
  cookies: SessionCookies;
  fetch(url: string, request?: Partial<HttpRequest>): Promise<string>;
} {
  const { port } = server.address() as AddressInfo;
  const cookies = new SessionCookies(cookieFile);
  const client = new SessionHttpClient(cookies, new PlatformRoute(`http://127.0.0.1:${port}`));
  return {
    cookies,
    async fetch(url, request) {
      const response = await client.fetch(url, { credentials: "include", ...request });
      return `${response.status} ${await response.text()}`;
    },
  };
}

beforeAll(() => new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve)));
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  requests.length = 0;
});

test("cookies are kept at every hop and sent where they belong", async () => {
  const { fetch, cookies } = openSession();
  expect(await fetch(`${WWW}/sign-in`, { method: "POST", body: "{}" })).toBe("200 done");
  await fetch(`${WWW}/away`, { method: "POST", body: "{}" });
  await fetch(`${WWW}/home`, { credentials: "omit" });
  // The first two calls make two requests each. The 302 turns the POST into a GET without a body,
  // while the 307 keeps both. Only `id` reaches the app subdomain, and the last request omits
  // cookies altogether.
  expect(requests).toEqual([
    "POST www.orbiden.example /sign-in {}",
    "GET www.orbiden.example /home?a=1 id=1; tab=2",
    "POST www.orbiden.example /away id=1; tab=2 {}",
    "POST app.orbiden.example /there id=1 {}",
    "GET www.orbiden.example /home",
  ]);
  const domain = "orbiden.example";
  expect(await cookies.get({ domain })).toEqual([
    { name: "id", domain, path: "/", secure: true },
    { name: "tab", domain: `www.${domain}`, path: "/", secure: false },
  ]);
  expect(await cookies.get({ domain: "example.orbiden" })).toEqual([]);
});

test("redirects are returned on request, and limited otherwise", async () => {
  const { fetch } = openSession();
  expect(await fetch(`${WWW}/sign-in`, { redirect: "manual", method: "HEAD" })).toBe("302 ");
  await expect(fetch(`${WWW}/loop`)).rejects.toThrow("Too many redirects");
  // One request for the manual redirect plus 21 for the loop: the first and 20 redirects.
  expect(requests).toHaveLength(22);
});

test("persistent cookies are stored in a file that only the user can read", async () => {
  await openSession().fetch(`${WWW}/sign-in`);
  expect(statSync(cookieFile).mode & 0o777).toBe(0o600);

  const next = openSession();
  requests.length = 0;
  await next.fetch(`${WWW}/home`);
  // `tab` has neither an expiry date nor a maximum age, so it was not written to the file.
  expect(requests).toEqual(["GET www.orbiden.example /home id=1"]);

  await next.cookies.remove("https://orbiden.example/", "id");
  expect(await openSession().cookies.get({ domain: "orbiden.example" })).toEqual([]);
});

test("a session continues when its cookies can't be stored", async () => {
  const { fetch } = openSession();
  // A folder at the temporary path makes the write fail before the rename.
  const obstacle = `${cookieFile}.new`;
  mkdirSync(obstacle, { recursive: true });
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  expect(await fetch(`${WWW}/sign-in`)).toBe("200 done");
  // Only the sign-in response sets cookies, so there is one attempt to save although two requests
  // are sent.
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  expect(requests.at(-1)).toBe("GET www.orbiden.example /home?a=1 id=1; tab=2");
  rmdirSync(obstacle);
});

test("removed cookies don't come back after a restart when the disk is full", async () => {
  const { fetch, cookies } = openSession();
  await fetch(`${WWW}/sign-in`);
  const obstacle = `${cookieFile}.new`;
  mkdirSync(obstacle);
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // The new state can't be written, so the old file, which still holds `id`, must be deleted
  // instead.
  await cookies.remove("https://orbiden.example/", "id");
  warn.mockRestore();
  rmdirSync(obstacle);
  expect(await openSession().cookies.get({ domain: "orbiden.example" })).toEqual([]);
});

test("a response that was on its way doesn't bring a removed session back", async () => {
  const { fetch, cookies } = openSession();
  await fetch(`${WWW}/sign-in`);
  const late = fetch(`${WWW}/renew`);
  // Waits until the server holds the request, so the removal falls between sending and the
  // response.
  await expect.poll(() => renew).toBeDefined();
  await cookies.remove("https://orbiden.example/", "id");
  renew?.();
  expect(await late).toBe("200 done");
  // `tab` is left from the sign-in. The late response would have set `id` again, but its cookies
  // are dropped because the removal count has changed.
  expect((await cookies.get({ domain: "orbiden.example" })).map(({ name }) => name)).toEqual(["tab"]);
});

test("signing out removes every cookie although the disk has become read-only", async () => {
  const { fetch, cookies } = openSession();
  await fetch(`${WWW}/sign-in`);
  const obstacles = [cookieFile, `${cookieFile}.new`]; // folders, which can be neither written nor removed
  rmSync(cookieFile);
  for (const path of obstacles) mkdirSync(path);
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  expect(await fetch(`${WWW}/sign-in`)).toBe("200 done");
  await cookies.remove("https://orbiden.example/", "id");
  // `tab` isn't marked secure, so a plain HTTP URL finds it. `id` would not be found that way.
  await cookies.remove("http://www.orbiden.example/", "tab");
  expect(await cookies.get({ domain: "orbiden.example" })).toEqual([]);
  warn.mockRestore();
  for (const path of obstacles) rmdirSync(path);
});

test("only platform URLs are routed to the local platform", () => {
  const local = new PlatformRoute("http://127.0.0.1:9");
  const real = new PlatformRoute(undefined);
  // Each row holds a URL, its address for a request and its address for the browser. They differ
  // only for a subdomain other than www, here `public`, which the browser gets as a path folder.
  // The last host merely ends in the same letters and stays unchanged.
  const cases = [
    [`${WWW}/a?b=1`, "http://127.0.0.1:9/a?b=1", "http://127.0.0.1:9/a?b=1"],
    ["https://orbiden.example/", "http://127.0.0.1:9/", "http://127.0.0.1:9/"],
    ["https://public.orbiden.example/x", "http://127.0.0.1:9/x", "http://127.0.0.1:9/~public/x"],
    ["https://notorbiden.example/x", "https://notorbiden.example/x", "https://notorbiden.example/x"],
  ];
  for (const [url, request, browser] of cases) {
    expect([local.forRequest(url).url, local.forBrowser(url)]).toEqual([request, browser]);
    expect([real.forRequest(url).url, real.forBrowser(url)]).toEqual([url, url]);
  }
});
