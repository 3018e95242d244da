import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { UserData } from "../lib/userData";
import { PlatformRoute } from "../shell/platformRoute";
import { SessionCookies } from "../shell/session/cookies";
import { SessionHttpClient } from "../shell/session/httpClient";
import { ProjectFiles } from "./files";

const WWW = "https://www.orbiden.example";
const root = mkdtempSync(join(tmpdir(), "orbiden-protected-"));
const requests: string[] = [];

const binaries = {
  own: `${WWW}/api/qelt-repo/v2/binary/ada/own`,
  elsewhere: "https://content.orbiden.example/any/elsewhere",
  public: "https://public.orbiden.example/binaries/public",
  takesOver: `${WWW}/any/takesOver`,
  signsOut: `${WWW}/api/auth/logout`,
  signsOutLater: `${WWW}/any/signsOutLater`,
};
const archives: Record<string, string> = {
  "/p/short/download": `${WWW}/some/new/path/of/archives`,
  "/some/new/path/of/archives": JSON.stringify({
    id: "P",
    nodes: [{ id: "n", binaries: Object.values(binaries) }],
  }),
};

/** A platform that serves its files to signed-in users only, and public ones to anybody without a session. */
const platform = createServer((request, response) => {
  const { url = "", headers } = request;
  const host = headers["x-forwarded-host"];
  requests.push(`${host}${url} ${headers.cookie ?? "anonymous"}`);
  const isAllowed = host === "public.orbiden.example" ? !headers.cookie : headers.cookie === "session=ada";
  if (url.startsWith("/api/auth/")) respondToSession(url, response);
  else if (!isAllowed) response.writeHead(403).end();
  else if (url.endsWith("signsOutLater")) response.writeHead(302, { location: "/api/auth/logout" }).end();
  else {
    if (url.endsWith("takesOver")) response.setHeader("Set-Cookie", "session=mallory; Max-Age=900");
    response.end(archives[url] ?? "binary");
  }
});

function respondToSession(url: string, response: ServerResponse): void {
  const value = url === "/api/auth/login" ? "ada" : "";
  response.setHeader("Set-Cookie", `session=${value}; Domain=orbiden.example; Path=/; Max-Age=900`);
  response.end("done");
}

beforeAll(() => new Promise<void>((resolve) => platform.listen(0, "127.0.0.1", resolve)));
afterAll(() => {
  platform.close();
  rmSync(root, { recursive: true });
});

it("downloads what only signed-in users may, and lets no project touch the session", async () => {
  const cookies = new SessionCookies(join(root, "cookies.json"));
  const { port } = platform.address() as AddressInfo;
  const http = new SessionHttpClient(cookies, new PlatformRoute(`http://127.0.0.1:${port}`));
  await http.fetch(`${WWW}/api/auth/login`, { credentials: "include" });
  requests.length = 0;

  const path = await new ProjectFiles(http, new UserData(root)).downloadProject(
    "p1",
    `${WWW}/p/short/download`,
  );
  expect(requests).toEqual([
    "www.orbiden.example/p/short/download session=ada",
    "www.orbiden.example/some/new/path/of/archives session=ada",
    "www.orbiden.example/api/qelt-repo/v2/binary/ada/own session=ada",
    "content.orbiden.example/any/elsewhere session=ada",
    "public.orbiden.example/binaries/public anonymous",
    "www.orbiden.example/any/takesOver session=ada",
    "www.orbiden.example/api/auth/logout anonymous",
    "www.orbiden.example/any/signsOutLater session=ada",
    "www.orbiden.example/api/auth/logout anonymous",
  ]);
  expect(strFromU8(unzipSync(readFileSync(path))["binaries/own"])).toBe("binary");
  expect(await cookies.header(`${WWW}/`)).toBe("session=ada");
});
