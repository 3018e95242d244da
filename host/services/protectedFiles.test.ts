/*
 * Downloads projects with the real session client and file store from a local server that plays
 * the platform's hosts, and checks which requests carry the session cookie. The server logs each
 * request as host, path and cookie, and the tests compare that log and the stored archives.
 * Signing in happens once, before the tests, and they share the cookie store, so a download that
 * changed the session would also break the tests after it.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { UserData } from "../lib/userData";
import { PlatformRoute } from "../shell/platformRoute";
import { SessionCookies } from "../shell/session/cookies";
import { SessionHttpClient } from "../shell/session/httpClient";
import { ProjectFiles } from "./files";

const WWW = "https://www.orbiden.example";
const root = mkdtempSync(join(tmpdir(), "orbiden-protected-"));
const requests: string[] = [];

/**
 * A SHA-1 in hex has 40 digits, and the server counts on that when it looks up a file by the last
 * 40 characters of a path.
 */
const hashOf = (text: string) => createHash("sha1").update(text).digest("hex");
/** The contents of the files that only Ada may read, by the hash that ends their path. */
const files = Object.fromEntries(["wood", "wool", "chair"].map((text) => [hashOf(text), text]));
/**
 * The keys come back in the order of the texts, because a hash of 40 digits is never taken for an
 * array index.
 */
const [wood, wool, chair] = Object.keys(files);
/**
 * The hash of what the session endpoints answer, so a file that redirects to the logout would
 * still match its own name.
 */
const done = hashOf("done");

/**
 * One binary for each way to be served: directly, through a redirect to another host, with a
 * cookie in the answer, through a redirect to the logout, as the logout itself, and twice from
 * places that are open to all.
 */
const binaries = [
  `${WWW}/api/qelt-repo/v2/binary/ada/${wood}?v=1`,
  `${WWW}/moved/${wool}`,
  `${WWW}/takesOver/${chair}`,
  `${WWW}/signsOut/${done}`,
  `${WWW}/api/auth/logout`,
  `${WWW}/open/logo.svg`,
  "https://public.orbiden.example/binaries/table",
];
/**
 * The binaries that the answer for each path lists. The forged project has its hash in the
 * fragment, which is never sent: the server sees only /dashboard/, although the URL ends like that
 * of a protected file.
 */
const projects: Record<string, readonly string[]> = {
  "/some/new/path/of/archives": binaries,
  "/p/curious/download": [`${WWW}/dashboard/#table`],
  "/p/forged/download": [`${WWW}/dashboard/#/${wood}`],
  "/p/astray/download": [`${WWW}/astray/${wood}`],
};
const redirects: Record<string, string> = {
  "/p/short/download": `${WWW}/some/new/path/of/archives`,
  [`/moved/${wool}`]: `https://content.orbiden.example/any/${wool}?sig=1`,
  [`/signsOut/${done}`]: "/api/auth/logout",
  [`/astray/${wood}`]: "/dashboard/",
};

/** A platform that serves its files to signed-in users only, and public ones to anybody without a session. */
const platform = createServer((request, response) => {
  const { url = "", headers } = request;
  const host = headers["x-forwarded-host"];
  requests.push(`${host}${url} ${headers.cookie ?? "anonymous"}`);
  const [path] = url.split("?");
  // The comparison is exact, so a changed cookie or a second one beside it counts as signed out.
  const isSignedIn = headers.cookie === "session=ada";
  // The order matters: the session endpoints, the dashboard and the open files answer before the
  // check for a session. Open files even refuse a request that has a cookie, so sending the
  // session there would fail the download.
  if (path.startsWith("/api/auth/")) respondToSession(url, response);
  else if (path === "/dashboard/") response.end(isSignedIn ? "Hello, Ada" : "Sign in");
  else if (path.startsWith("/open/") || host === "public.orbiden.example")
    response.writeHead(headers.cookie ? 403 : 200).end("open to all");
  else if (!isSignedIn) response.writeHead(403).end();
  else if (path in redirects) response.writeHead(302, { location: redirects[path] }).end();
  else {
    // An answer that tries to replace the session while a file is downloaded.
    if (path.startsWith("/takesOver/")) response.setHeader("Set-Cookie", "session=mallory; Max-Age=900");
    const nodes = [{ id: "n", binaries: projects[path] }];
    // A path that ends in a known hash gets that file's text, and other paths get a project with
    // the binaries listed for them.
    response.end(files[path.slice(-40)] ?? JSON.stringify({ id: "P", nodes }));
  }
});

function respondToSession(url: string, response: ServerResponse): void {
  const value = url === "/api/auth/login" ? "ada" : "";
  // The Domain attribute makes the cookie valid for the subdomains as well, so
  // content.orbiden.example can receive it after a redirect.
  response.setHeader("Set-Cookie", `session=${value}; Domain=orbiden.example; Path=/; Max-Age=900`);
  response.end("done");
}

let cookies: SessionCookies;
let downloads: ProjectFiles;
beforeAll(async () => {
  await new Promise<void>((resolve) => platform.listen(0, "127.0.0.1", resolve));
  cookies = new SessionCookies(join(root, "cookies.json"));
  const { port } = platform.address() as AddressInfo;
  const http = new SessionHttpClient(cookies, new PlatformRoute(`http://127.0.0.1:${port}`));
  // Goes through the client under test, which puts the cookie into the store that the downloads
  // use.
  await http.fetch(`${WWW}/api/auth/login`, { credentials: "include" });
  downloads = new ProjectFiles(http, new UserData(root));
});
beforeEach(() => {
  // Emptied in place, as the server keeps adding to this same array. It also drops the login
  // request.
  requests.length = 0;
});
afterAll(() => {
  platform.close();
  rmSync(root, { recursive: true });
});

it("downloads what only signed-in users may, and lets no project touch the session", async () => {
  const path = await downloads.downloadProject("p1", `${WWW}/p/short/download`);
  // A redirect shows as a request of its own right after its cause. The logout appears twice, once
  // through the redirect and once as a listed binary, both times without the session.
  expect(requests).toEqual([
    "www.orbiden.example/p/short/download session=ada",
    "www.orbiden.example/some/new/path/of/archives session=ada",
    `www.orbiden.example/api/qelt-repo/v2/binary/ada/${wood}?v=1 session=ada`,
    `www.orbiden.example/moved/${wool} session=ada`,
    `content.orbiden.example/any/${wool}?sig=1 session=ada`,
    `www.orbiden.example/takesOver/${chair} session=ada`,
    `www.orbiden.example/signsOut/${done} session=ada`,
    "www.orbiden.example/api/auth/logout anonymous",
    "www.orbiden.example/api/auth/logout anonymous",
    "www.orbiden.example/open/logo.svg anonymous",
    "public.orbiden.example/binaries/table anonymous",
  ]);
  // Entries are named by the last segment of the URL the project lists, without its query, also
  // where a redirect led elsewhere.
  const entries = unzipSync(readFileSync(path));
  const stored = [wood, wool, chair, "logo.svg", "table"].map((id) => strFromU8(entries[`binaries/${id}`]));
  expect(stored).toEqual(["wood", "wool", "chair", "open to all", "open to all"]);
  // Neither the cookie set by the takesOver answer nor the two logouts changed the stored session.
  expect(await cookies.header(`${WWW}/`)).toBe("session=ada");
  await downloads.deleteProject("p1");
});

it("requests a page of the platform without the session, and stores none in the place of a file", async () => {
  // The URL has no hash to compare with, so the page is stored, but as a stranger sees it and not
  // with Ada's name.
  const archive = unzipSync(await downloads.fetchProjectBuffer(`${WWW}/p/curious/download`));
  expect(strFromU8(archive["binaries/#table"])).toBe("Sign in");
  for (const name of ["forged", "astray"]) {
    // Both end at the dashboard, one by its fragment and one by a redirect, and the text "Sign in"
    // doesn't match the hash of "wood".
    const download = downloads.downloadProject("p1", `${WWW}/p/${name}/download`);
    await expect(download).rejects.toThrow("one of its files was replaced");
  }
  // One request each for the curious, the forged and the astray project.
  expect(requests.filter((request) => request.includes("/dashboard/"))).toEqual(
    Array(3).fill("www.orbiden.example/dashboard/ anonymous"),
  );
  expect(readdirSync(join(root, "projects")).filter((name) => !name.endsWith(".unlisted"))).toEqual([]);
});
