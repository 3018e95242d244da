import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { crc32, deflateRawSync } from "node:zlib";
import { strFromU8, strToU8, type UnzipFileInfo, unzipSync, zipSync } from "fflate";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { DownloadedProject } from "../../shared/downloadedProject";
import { UserData } from "../lib/userData";
import { DownloadedRegistry } from "./database";
import { ProjectFiles } from "./files";
import { getSyncedDownloadedProjects } from "./syncDownloadedRegistry";
import { startTestServer, type TestServer } from "./testing/testServer";

/** A mock response: a body with status 200, a status alone, or a handler. */
type MockResponse = string | Uint8Array | number | ((response: ServerResponse) => void);
let responses: Record<string, MockResponse>;
let server: TestServer;
let root: string;
let files: ProjectFiles;

const archive = zipSync({ "nodes/a": strToU8('{"id":"a"}') });
const unbound = zipSync({ "nodes/s": strToU8('{"data":{"type":"SLIDER","settings":{"variableIdx":0}}}') });

/** A copy of an archive with 32-bit fields of its last listed entry replaced. */
function patched(
  zip: Uint8Array,
  fields: { method?: number; checksum?: number; size?: number; offset?: number },
): Buffer {
  const copy = Buffer.from(zip);
  const entry = copy.lastIndexOf("PK\x01\x02");
  const positions = { method: 10, checksum: 16, size: 24, offset: 42 };
  for (const [name, value] of Object.entries(fields)) {
    copy.writeUInt32LE(value, entry + positions[name as keyof typeof fields]);
  }
  return copy;
}
const withBinary = (size: number) =>
  zipSync({ "nodes/a": strToU8("{}"), "binaries/b": new Uint8Array(size) });
const redirect = (location: string) => (response: ServerResponse) =>
  response.writeHead(302, { location }).end("moved");

beforeEach(async () => {
  responses = {};
  root = mkdtempSync(join(tmpdir(), "orbiden-files-"));
  mkdirSync(join(root, "projects"));
  server = await startTestServer((url, _, response) => {
    const mock = responses[url.href] ?? 404;
    if (typeof mock === "function") mock(response);
    else if (typeof mock === "number") response.writeHead(mock).end(" no\n  luck ");
    else response.end(mock);
  });
  files = new ProjectFiles(server.http, new UserData(root));
});

afterEach(async () => {
  await server.close();
  rmSync(root, { recursive: true });
});

const stored = (name: string): string => join(root, "projects", name);
/** Without the marks of archives that are still to be listed. */
const storedNames = (): string[] =>
  readdirSync(join(root, "projects"))
    .filter((name) => !name.endsWith(".unlisted"))
    .sort();
const requestedUrls = (): string[] => server.requests.map(({ url }) => url);

it("builds an archive from a shared project's JSON", async () => {
  responses["https://www.orbiden.example/p"] =
    '{"id":"P1","name":"","picture":"https://cdn.example/p.png","scene":{"nodeDependencies":["m1"],"x":1},"nodes":[{"id":"P1","category":"project"},{"id":"m1","category":"material","name":"Red","data":{"pbrMaterial":{"lightmapEnabled":true,"lightmapTextureConfig":{"imageDependencyIdx":-1}},"nodeDependencies":["t1"]},"nodeDependencies":[],"binaries":["https://cdn.example/b/abc123?sig=1","def"]}]}';
  responses["https://cdn.example/b/abc123?sig=1"] = new Uint8Array(200_000).fill(7);
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const path = await files.downloadProject("P1", "https://www.orbiden.example/p");
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();

  expect(path).toBe(stored("P1.qelt3"));
  const entries: UnzipFileInfo[] = [];
  const contents = unzipSync(readFileSync(path), { filter: (entry) => entries.push(entry) > 0 });
  expect(entries.map(({ name, compression }) => [name, compression])).toEqual(
    ["binaries/", "nodes/", "nodes/P1", "nodes/m1", "binaries/abc123"].map((name) => [name, 0]),
  );
  expect(contents["binaries/abc123"]).toEqual(responses["https://cdn.example/b/abc123?sig=1"]);
  expect(strFromU8(contents["nodes/m1"])).toBe(
    '{"id":"m1","category":"material","name":"Red","data":{"pbrMaterial":{"lightmapEnabled":false,"lightmapTextureConfig":{"imageDependencyIdx":-1}},"nodeDependencies":["t1"],"referenceDependencies":[]},"files":[],"libraryItem":false,"nodeDependencies":["t1"],"binaryDependencies":["abc123","def"],"referenceDependencies":[]}',
  );
  expect(strFromU8(contents["nodes/P1"])).toBe(
    '{"id":"P1","category":"project","name":"Project","description":"","data":{"nodeDependencies":["m1"],"x":1},"keywords":[],"thumbnails":["https://cdn.example/p.png"],"published":[],"files":[],"screenshots":[],"credits":[],"nodeDependencies":["m1"],"binaryDependencies":["abc123"],"referenceDependencies":[]}',
  );
});

it("keeps a new archive in the place of one that could not be deleted", async () => {
  responses["https://a.example/p"] = archive;
  await files.removeAllProjectFilesInDirectory(); // makes the folder
  writeFileSync(stored("p1.qelt3"), "a former user's");
  writeFileSync(stored("p1.qelt3.unlisted"), "deleted");
  await files.downloadProject("p1", "https://a.example/p");
  const nextRun = new ProjectFiles(server.http, new UserData(root));
  nextRun.removeUnlistedArchives([{ uuid: "p1", name: "Lamp" }]);
  expect(nextRun.storedArchives()).toMatchObject([{ uuid: "p1" }]);
});

it("keeps one entry for nodes that share an id, and doesn't check a built archive's customizers", async () => {
  const slider = { id: "s", data: { type: "SLIDER", settings: { variableIdx: 0 } } };
  responses["https://a.example/p"] = JSON.stringify({ id: "P1", nodes: [{ id: "s" }, { id: "t" }, slider] });
  const contents = unzipSync(await files.fetchProjectBuffer("https://a.example/p"));
  expect(Object.keys(contents)).toEqual(["binaries/", "nodes/", "nodes/P1", "nodes/s", "nodes/t"]);
  expect(JSON.parse(strFromU8(contents["nodes/s"])).data.type).toBe("SLIDER");
  expect(storedNames()).toEqual([]);
});

it("follows URLs in responses two levels deep", async () => {
  responses = {
    "https://a.example/0": "https://a.example/1",
    "https://a.example/1": " HTTPS://a.example/2?sig=1\n",
    "https://a.example/2?sig=1": '{"url":"","downloadUrl":"https://a.example/3"}',
    "https://a.example/3": archive,
  };
  const path = await files.downloadProject("p1", "https://a.example/1");
  expect(readFileSync(path)).toEqual(Buffer.from(archive));
  expect(server.requests).toHaveLength(3);
  await expect(files.downloadProject("p1", "https://a.example/0")).rejects.toThrow(
    "Download redirection depth exceeded",
  );
});

it("chooses the cookies for each redirect", async () => {
  responses = {
    "https://www.orbiden.example/p/a": redirect("/p/b"),
    "https://www.orbiden.example/p/b": redirect("https://storage.example/c?sig=1"),
    "https://storage.example/c?sig=1": redirect("//public.orbiden.example/d"),
    "https://public.orbiden.example/d": redirect("//www.orbiden.example/api/auth/logout"),
    "https://www.orbiden.example/api/auth/logout": archive,
  };
  expect(await files.fetchProjectBuffer("https://www.orbiden.example/p/a")).toEqual(Buffer.from(archive));
  expect(server.requests.map(({ credentials }) => credentials)).toEqual([
    "include",
    "include",
    "omit",
    "omit",
    "omit",
  ]);
});

describe("an endless response", () => {
  const binary = "https://b.example/1";
  const chunk = Buffer.alloc(1024 * 1024);
  let sent: number;
  let isOpen: boolean;

  /** Sends a chunk whenever the last one has been taken. */
  const endless = (status: number, start: string) => (response: ServerResponse) => {
    const send = (): void => {
      sent += chunk.length;
      response.write(chunk, () => isOpen && setImmediate(send));
    };
    isOpen = true;
    response.on("close", () => {
      isOpen = false;
    });
    response.writeHead(status).write(start, send);
  };
  const isHungUp = () => expect.poll(() => isOpen).toBe(false);

  beforeEach(() => {
    sent = 0;
    responses["https://a.example/x"] = JSON.stringify({ id: "P", nodes: [{ id: "n", binaries: [binary] }] });
  });

  it("stops with the viewer, and never fills the memory", { timeout: 60_000 }, async () => {
    responses[binary] = endless(200, "");
    const before = process.memoryUsage().arrayBuffers;
    const viewing = files.fetchProjectBuffer("https://a.example/x");
    await expect.poll(() => sent, { timeout: 30_000 }).toBeGreaterThan(200 * chunk.length);
    expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(100 * chunk.length);
    files.cancelProjectBuffer();
    await expect(viewing).rejects.toThrow(/aborted/);
    await isHungUp();
    expect(storedNames()).toEqual([]);
  });

  it("is read only as far as needed when it reports an error", { timeout: 60_000 }, async () => {
    const error = vi.spyOn(console, "error").mockReturnValue();
    responses[binary] = endless(500, "out of order");
    await expect(files.fetchProjectBuffer("https://a.example/x")).rejects.toThrow("500 b.example/1");
    await isHungUp();
    error.mockRestore();
  });

  it.each([
    ["text", 0],
    ["JSON that would take minutes to parse", "[],"],
  ])("is refused if it is %s", { timeout: 60_000 }, async (_, content) => {
    chunk.fill(content);
    responses["https://a.example/x"] = endless(200, "{");
    await expect(files.fetchProjectBuffer("https://a.example/x")).rejects.toThrow(
      "not a valid .qelt3 archive",
    );
    await isHungUp();
    expect(sent).toBeLessThan((content ? 20 : 200) * chunk.length);
  });
});

describe("a server that is slow", () => {
  let response: ServerResponse | undefined;
  const arrived = (): number => storedNames().reduce((size, name) => size + statSync(stored(name)).size, 0);

  beforeEach(() => {
    response = undefined;
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
    responses["https://a.example/x"] = (opened) => {
      response = opened;
    };
  });
  afterEach(() => void vi.useRealTimers());

  it("may take two minutes for each answer, and hours for an archive", async () => {
    const download = files.downloadProject("p1", "https://a.example/x");
    await expect.poll(() => response).toBeDefined();
    const piece = Math.ceil(archive.length / 40);
    for (let start = 0; start < archive.length; start += piece) {
      vi.advanceTimersByTime(119_000);
      response?.write(archive.subarray(start, start + piece));
      await expect.poll(arrived, { interval: 5 }).toBe(Math.min(start + piece, archive.length));
    }
    response?.end();
    expect(readFileSync(await download)).toEqual(Buffer.from(archive));
  });

  it.each([
    ["never answers", 0],
    ["stops in the middle", 50],
  ])("is given up if it %s", async (_, length) => {
    const download = files.downloadProject("p1", "https://a.example/x");
    const outcome = expect(download).rejects.toThrow("The server has stopped sending the project");
    await expect.poll(() => response).toBeDefined();
    if (length > 0) response?.write(archive.subarray(0, length));
    await expect.poll(arrived).toBe(length);
    vi.advanceTimersByTime(120_000);
    await outcome;
    expect(storedNames()).toEqual([]);
  });
});

const DAMAGED = "The project archive is damaged";
const PRIVATE = "Refusing to download from a loopback or private host";
it.each<[string, MockResponse, string]>([
  ["a missing file", 404, "Download failed: 404 a.example:8443/x"],
  [
    "a refused binary",
    '{"id":"P","nodes":[{"id":"n","binaries":["https://b.example/1?sig=s"]}]}',
    "Failed to fetch binary: 403 b.example/1",
  ],
  ["anything else", "<html>", "Downloaded payload is not a valid .qelt3 archive (expected ZIP header)"],
  ["an empty response", "", "Downloaded payload is not a valid .qelt3 archive (expected ZIP header)"],
  ["a damaged archive", archive.subarray(0, 60), DAMAGED],
  ["a wrong checksum", patched(withBinary(10), { checksum: 1 }), DAMAGED],
  ["a wrong checksum of a large entry", patched(withBinary(1e6), { checksum: 1 }), DAMAGED],
  ["an entry that exceeds its declared size", patched(withBinary(1e6), { size: 10 }), DAMAGED],
  ["a large entry that exceeds its declared size", patched(withBinary(1e6), { size: 5e5 }), DAMAGED],
  [
    "an entry of a gigabyte in a tiny archive",
    patched(withBinary(10), { size: 1e9 }),
    "expands to an implausible size",
  ],
  ["overlapping entries", patched(withBinary(10), { offset: 0 }), "its entries overlap"],
  ["an archive without a customizer's variable", unbound, "Download failed: incomplete customizer archive"],
  [
    "a lost connection",
    (response) => response.writeHead(200, { "content-length": 500 }).write(archive, () => response.destroy()),
    "The connection was lost. Check it and try again.",
  ],
  ["a redirect to a private host", redirect("http://169.254.169.254/latest"), PRIVATE],
  [
    "a redirect to another scheme",
    redirect("ftp://a.example/"),
    "Refusing to download from a non-http(s) URL",
  ],
  ["a redirect in circles", redirect("/x?sig=s"), "Download redirection depth exceeded"],
  ["the URL of a private host", "http://[::ffff:7f00:1]/x", PRIVATE],
])("reports %s and leaves the older archive alone", async (_, mock, message) => {
  const error = vi.spyOn(console, "error").mockReturnValue();
  writeFileSync(stored("p1.qelt3"), "old");
  responses = { "https://a.example:8443/x?sig=s": mock, "https://b.example/1?sig=s": 403 };
  await expect(files.downloadProject("p1", "https://a.example:8443/x?sig=s")).rejects.toThrow(message);
  expect(storedNames()).toEqual(["p1.qelt3"]);
  expect(readFileSync(stored("p1.qelt3"), "utf8")).toBe("old");
  expect(requestedUrls().every((url) => /^https:\/\/[ab]\.example/.test(url))).toBe(true);
  expect(JSON.stringify(error.mock.calls)).not.toContain("sig=");
  error.mockRestore();
});

it("compares binaries with the hashes that name them", async () => {
  const binary = `https://cdn.example/${createHash("sha1").update("texture").digest("hex")}?sig=1`;
  responses["https://a.example/p"] = JSON.stringify({ id: "P", nodes: [{ id: "n", binaries: [binary] }] });
  responses[binary] = "texture";
  const path = await files.downloadProject("p1", "https://a.example/p");
  const before = readFileSync(path);
  for (const other of ["", "text", "<html>This file is being scanned</html>"]) {
    responses[binary] = other;
    await expect(files.downloadProject("p1", "https://a.example/p")).rejects.toThrow(DAMAGED);
    expect(readFileSync(path)).toEqual(before);
  }
});

it("accepts a node of 100 MB", async () => {
  const node = Buffer.alloc(100 * 2 ** 20, "0.125,");
  const zip = zipSync({ "nodes/mesh": deflateRawSync(node, { level: 1 }) }, { level: 0 });
  responses["https://a.example/x"] = patched(zip, { method: 8, checksum: crc32(node), size: node.length });
  expect(await files.downloadProject("p1", "https://a.example/x")).toBe(stored("p1.qelt3"));
});

it("cancels running downloads, but not later ones", async () => {
  responses["https://a.example/slow"] = (response) => response.write(archive.subarray(0, 50));
  responses["https://a.example/x"] = archive;
  const download = files.downloadProject("p1", "https://a.example/slow");
  await expect.poll(storedNames).toHaveLength(1);
  files.cancelDownloads();
  await expect(download).rejects.toThrow(/aborted/);
  await files.downloadProject("p2", "https://a.example/x");
  expect(storedNames()).toEqual(["p2.qelt3"]);
});

it("ends the running downloads of a project that is deleted", async () => {
  const finish: (() => void)[] = [];
  responses["https://a.example/x"] = (response) => finish.push(() => response.end(archive));
  const downloads = ["p1", "p1", "p2"].map((id) => files.downloadProject(id, "https://a.example/x"));
  const outcomes = Promise.allSettled(downloads);
  await expect.poll(() => finish.length).toBe(3);
  await files.deleteProject("p1");
  for (const send of finish) send();
  expect((await outcomes).map(({ status }) => status)).toEqual(["rejected", "rejected", "fulfilled"]);
  expect(storedNames()).toEqual(["p2.qelt3"]);
});

it("refuses a bad project id before any request", async () => {
  const message = "Refusing a project id that is not a bare identifier";
  await expect(files.downloadProject("../p1", "https://a.example/x")).rejects.toThrow(message);
  await expect(files.deleteProject("a/b", "a/b.zip")).rejects.toThrow(message);
  expect(requestedUrls()).toEqual([]);
});

it("renames an archive only when it is complete, and removes leftover partial files", async () => {
  let finish = (): void => {};
  responses["https://a.example/x"] = (response) => {
    response.write(archive.subarray(0, 50));
    finish = () => response.end(archive.subarray(50));
  };
  writeFileSync(stored("p1.qelt3"), "old");
  writeFileSync(stored("p0.qelt3.1.part"), "half");
  const download = files.downloadProject("p1", "https://a.example/x");
  await expect.poll(storedNames).toHaveLength(3);

  files.removeUnfinishedDownloads();
  const unfinished = storedNames().filter((name) => name.endsWith(".part"));
  expect(storedNames()).toEqual([...unfinished, "p1.qelt3"].sort());
  expect(unfinished).toHaveLength(1);
  expect(readFileSync(stored("p1.qelt3"), "utf8")).toBe("old");
  files.removeAllProjectFilesInDirectory();
  expect(storedNames()).toEqual(unfinished);

  finish();
  await download;
  expect(storedNames()).toEqual(["p1.qelt3"]);
  expect(readFileSync(stored("p1.qelt3"))).toEqual(Buffer.from(archive));
});

describe("an archive that is stored and not in the list", () => {
  let registry: DownloadedRegistry;
  let listed: DownloadedProject;
  const listProjects = () => getSyncedDownloadedProjects(registry, files);
  const restart = () => {
    files = new ProjectFiles(server.http, new UserData(root));
  };

  beforeEach(async () => {
    responses["https://a.example/x"] = archive;
    registry = new DownloadedRegistry(new UserData(root));
    const localFilePath = await files.downloadProject("p1", "https://a.example/x");
    listed = { uuid: "p1", name: "p1", localFilePath };
    registry.upsert(listed);
  });

  it("is removed at the next start if the app was closed before it was listed", async () => {
    await files.downloadProject("p2", "https://a.example/x");
    expect(listProjects()).toEqual([listed]);
    expect(storedNames()).toEqual(["p1.qelt3", "p2.qelt3"]);
    restart();
    expect(listProjects()).toEqual([listed]);
    expect(readdirSync(join(root, "projects"))).toEqual(["p1.qelt3"]);
  });

  it("stays when the list is gone", async () => {
    writeFileSync(stored("own.qelt3"), "put there by the user");
    listProjects();
    await files.downloadProject("p1", "https://a.example/x");
    rmSync(join(root, "projects.json"));
    for (let start = 0; start < 2; start++) {
      restart();
      expect(listProjects()).toEqual([]);
    }
    expect(storedNames()).toEqual(["own.qelt3", "p1.qelt3"]);
  });

  it("stays when the list was damaged since", () => {
    writeFileSync(join(root, "projects.json"), "damaged");
    restart();
    expect(listProjects()).toEqual([]);
    const warn = vi.spyOn(console, "warn").mockReturnValue();
    registry.upsert({ ...listed, uuid: "p3" });
    warn.mockRestore();
    expect(listProjects()).toHaveLength(1);
    expect(storedNames()).toEqual(["p1.qelt3"]);
  });
});

it("keeps listing the archives of a folder that has moved", async () => {
  responses["https://a.example/x"] = archive;
  const registry = new DownloadedRegistry(new UserData(root));
  const localFilePath = await files.downloadProject("p1", "https://a.example/x");
  registry.upsert({ uuid: "p1", name: "p1", localFilePath: localFilePath.replace(root, "/home/before") });
  expect(getSyncedDownloadedProjects(registry, files)).toHaveLength(1);
});

it("finds stored archives only inside the projects folder", () => {
  mkdirSync(stored("sub"));
  writeFileSync(stored("sub/p1.qelt3"), "");
  writeFileSync(join(root, "outside.qelt3"), "");
  const cases: [unknown, boolean][] = [
    [" sub/p1.qelt3 ", true],
    [stored("sub/p1.qelt3"), true],
    ["../outside.qelt3", false],
    [join(root, "outside.qelt3"), false],
    ["sub", false],
    ["missing.qelt3", false],
    ["", false],
    [undefined, false],
    [7, false],
  ];
  for (const [path, present] of cases)
    expect([path, files.localDownloadFilePresent(path)]).toEqual([path, present]);
});

it("deletes a project's own files and no other's", async () => {
  mkdirSync(stored("sub"));
  const own = ["p1.qelt3", "p1.glb", "p1.old"];
  const others = ["p1x.qelt3", "p2.qelt3", "sub"];
  for (const name of [...own, "p1x.qelt3", "p2.qelt3", "sub/p1.zip"]) writeFileSync(stored(name), "");
  await files.deleteProject("p1", stored("p2.qelt3"));
  await files.deleteProject("p1", "sub/p1.zip");
  expect(storedNames()).toEqual(["p1.old", ...others]);
  await files.deleteProject("p1", "p1.old");
  expect(storedNames()).toEqual(others);
  expect(existsSync(stored("sub/p1.zip"))).toBe(true);
  files.removeAllProjectFilesInDirectory();
  expect(storedNames()).toEqual(["sub"]);
});

it.each([
  ["local-qelt3://projects/p1.QELT3", "/+8="],
  ["local-qelt3:///projects//p1.QELT3", "/+8="],
  ["local-qelt3://projects/p2.glb", new Error("Local project file missing: p2.glb")],
  ["local-qelt3://projects/p1.txt", new Error("Unsupported local viewer extension: .txt")],
  ["local-qelt3://projects/p1", new Error("Unsupported local viewer extension: (none)")],
  ["local-qelt3://projects/sub/p1.zip", new Error("Unsafe local viewer filename")],
  ["local-qelt3://projects/a..zip", new Error("Unsafe local viewer filename")],
  ["local-qelt3://projects/", new Error("Unsafe local viewer filename")],
  ["file:///projects/p1.zip", new Error("Invalid local viewer URL: Unsupported protocol: file:")],
  ["p1.zip", new Error("Invalid local viewer URL: Invalid URL")],
])("reads the viewer URL %s", async (url, result) => {
  writeFileSync(stored("p1.QELT3"), new Uint8Array([0xff, 0xef]));
  const read = files.readLocalProjectBase64ByViewerUrl(url);
  if (result instanceof Error) await expect(read).rejects.toThrow(result);
  else expect(await read).toBe(result);
});

it("checks stored archives without ever throwing", async () => {
  writeFileSync(stored("good.qelt3"), archive);
  writeFileSync(stored("unbound.qelt3"), unbound);
  writeFileSync(stored("torn.qelt3"), "PK");
  const names = ["good.qelt3", "unbound.qelt3", "torn.qelt3", "missing.qelt3"];
  const hasUnbound = names.map((name) => files.localArchiveHasUnboundVariableCustomizers(name));
  expect(await Promise.all(hasUnbound)).toEqual([false, true, false, false]);

  responses = {
    "https://a.example/zip": archive,
    "https://a.example/snapshot": '{"data":{"id":"P","nodes":[{"id":"v","category":"variable"}]}}',
  };
  const urls = [
    "http://localhost/x",
    "https://a.example/404",
    "https://a.example/zip",
    "https://a.example/snapshot",
  ];
  const misses = names.map((name) => files.localArchiveMissingSnapshotCustomizers(name, urls));
  expect(await Promise.all(misses)).toEqual([true, true, false, false]);
  expect(await files.localArchiveMissingSnapshotCustomizers("good.qelt3", urls.slice(0, 3))).toBe(false);
  expect(await files.localArchiveMissingSnapshotCustomizers("good.qelt3", [])).toBe(false);
});
