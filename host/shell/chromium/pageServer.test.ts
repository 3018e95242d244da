/*
 * Runs a real page server over a temporary folder and compares what a plain HTTP client receives
 * with and without the token cookie. The folder holds a page, an asset and a project archive; the
 * tests expect the archive's text only when the cookie is sent. Session, server and folder are
 * created once and shared by all tests.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { get, type OutgoingHttpHeaders } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, it } from "vitest";
import { registerRendererAssetProtocols } from "../../services/protocols";
import { ChromiumSession } from "./chromiumSession";
import { PageServer } from "./pageServer";

const SECRET = "private bytes";
const root = mkdtempSync(join(tmpdir(), "orbiden-page-server-"));
/**
 * The folder has to exist while this module loads, not in `beforeAll`, because the path table of
 * `it.each` is built from `rootPath` before any hook runs.
 */
const rootPath = pathToFileURL(root).pathname;
const session = new ChromiumSession(null as never, null as never); // the server uses neither the client nor the cookies
const server = new PageServer(session);
const cookie = `${server.token.name}=${server.token.value}`;

/** Sends the path as it stands, which `fetch` would normalise. */
function request(path: string, headers: OutgoingHttpHeaders = {}): Promise<string> {
  return new Promise((resolve) => {
    const options = {
      host: "127.0.0.1",
      port: server.port,
      path,
      headers: { host: "localhost", ...headers },
    };
    // A dropped connection becomes a normal outcome. An encoded slash in a file path, for
    // instance, makes `fileURLToPath` throw, after which the server destroys the response without
    // a status.
    get(options, (response) => resolve(text(response))).on("error", () => resolve("refused"));
  });
}

beforeAll(async () => {
  const files = { "page/index.html": "page", "assets/a.txt": "asset", "projects/p.qelt3": SECRET };
  for (const [path, contents] of Object.entries(files)) {
    // Not recursive, so each entry needs a folder of its own: a second file in `assets` would
    // throw EEXIST.
    mkdirSync(join(root, path, ".."));
    writeFileSync(join(root, path), contents);
  }
  const userData = { getProjectDir: () => join(root, "projects") } as never;
  registerRendererAssetProtocols(session, { userData, assetsDir: join(root, "assets"), bootLog() {} });
  server.show(pathToFileURL(join(root, "page/index.html")).href);
  await server.start();
});

afterAll(() => {
  server.close();
  rmSync(root, { recursive: true });
});

it("serves the app's own files without the token, but not under another host name", async () => {
  expect(await request(`${rootPath}/page/index.html`)).toBe("page");
  expect(await request("/zintara/a.txt")).toBe("asset");
  expect(await request("/zintara/a.txt", { host: `localhost:${server.port}` })).toBe("Forbidden");
});

it("serves archives and call results only with the token", async () => {
  // A stored result can be fetched once. The two refused requests must leave it in place, or the
  // third would get a 404.
  for (const path of ["/.shell/local-qelt3/projects/p.qelt3", server.store(SECRET)]) {
    expect(await request(path)).toBe("Forbidden");
    expect(await request(path, { cookie: `${server.token.name}=guess` })).toBe("Forbidden");
    expect(await request(path, { cookie })).toBe(SECRET);
  }
});

it.each([
  "//.shell/local-qelt3/projects/p.qelt3",
  "/zintara/../.shell/local-qelt3/projects/p.qelt3",
  "/%2eshell/local-qelt3/projects/p.qelt3",
  "/zintara/..%2fprojects%2fp.qelt3",
  "/zintara/..%5cprojects%5cp.qelt3",
  `/zintara/${rootPath}/projects/p.qelt3`,
  `${rootPath}/projects/p.qelt3`,
  `${rootPath}/page/../projects/p.qelt3`,
  `${rootPath}/page/..%2fprojects/p.qelt3`,
  `${rootPath}/page/%2e%2e/projects/p.qelt3`,
])("gives nothing private for path %# without the token", async (path) => {
  expect(await request(path)).not.toBe(SECRET);
});
