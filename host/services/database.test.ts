/*
 * Tests the stored list of downloads on real files, in a temporary folder made for each test.
 * Changes go through `DownloadedRegistry`; checks read through it or straight from
 * `projects.json`, to tell what is reported from what is stored. A folder placed at the path of
 * the `.new` file makes writes fail on purpose. The last test adds `ProjectFiles` and the sync,
 * which compares the list with the archives on the disk.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DownloadedProject } from "../../shared/downloadedProject";
import { UserData } from "../lib/userData";
import { DownloadedRegistry } from "./database";
import { ProjectFiles } from "./files";
import { getSyncedDownloadedProjects } from "./syncDownloadedRegistry";

let root: string;
let path: string;
let registry: DownloadedRegistry;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "orbiden-registry-"));
  path = join(root, "projects.json");
  registry = new DownloadedRegistry(new UserData(root));
});
afterEach(() => rmSync(root, { recursive: true }));

const project = (uuid: string, more: Partial<DownloadedProject> = {}): DownloadedProject => ({
  uuid,
  name: uuid,
  ...more,
});
const uuids = (): string[] => registry.getAll().map(({ uuid }) => uuid);

it("keeps one entry per project, in its position", () => {
  expect(registry.getAll()).toEqual([]);
  registry.upsert(project("a", { sharedUrl: "x" }));
  registry.upsert(project("b"));
  registry.upsert(project("a", { name: "Ä", folderId: undefined }));
  // The second `a` replaces the whole entry, so `sharedUrl` is gone, yet it stays ahead of `b`.
  // The undefined `folderId` leaves no trace in the JSON.
  expect(readFileSync(path, "utf8")).toBe(
    '[\n  {\n    "uuid": "a",\n    "name": "Ä"\n  },\n  {\n    "uuid": "b",\n    "name": "b"\n  }\n]',
  );
  registry.remove("a");
  // An unknown id is no error and changes nothing.
  registry.remove("missing");
  expect(uuids()).toEqual(["b"]);
  registry.clearAll();
  expect(readFileSync(path, "utf8")).toBe("[]");
});

it.each([undefined, null, {}, project("a/b"), project("")])("refuses the record %j", (record) => {
  expect(() => registry.upsert(record as DownloadedProject)).toThrow(
    "Refusing a project id that is not a bare identifier",
  );
  // The check comes before any writing, so not even an empty list appears.
  expect(existsSync(path)).toBe(false);
});

// An empty file, JSON that breaks off, JSON that isn't a list, and a list whose entry isn't a
// project.
it.each(["", '[{"uuid":"a"', '{"uuid":"a"}', "[null]"])(
  "sets the damaged list %j aside before it writes",
  (damaged) => {
    writeFileSync(path, damaged);
    expect(uuids()).toEqual([]);
    // Reading alone leaves the damaged file as it is.
    expect(readFileSync(path, "utf8")).toBe(damaged);

    const warn = vi.spyOn(console, "warn").mockReturnValue();
    registry.upsert(project("b"));
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
    expect(uuids()).toEqual(["b"]);
    const [kept] = readdirSync(root).filter((name) => name.includes("damaged"));
    expect(readFileSync(join(root, kept), "utf8")).toBe(damaged);
  },
);

it("reports a failed write and keeps the stored list", () => {
  registry.upsert(project("a"));
  mkdirSync(`${path}.new`); // makes the write fail
  expect(() => registry.upsert(project("b"))).toThrow();
  // The write fails at `.new`, before `projects.json` is touched.
  expect(uuids()).toEqual(["a"]);
});

it("can be cleared when the disk has no room for an empty list", () => {
  registry.upsert(project("a"));
  mkdirSync(`${path}.new`);
  // Must not throw, although the same obstacle stops an ordinary write.
  registry.clearAll();
  expect(uuids()).toEqual([]);
});

it("lists only projects whose archive is there, whether or not the shorter list can be stored", () => {
  const userData = new UserData(root);
  const files = new ProjectFiles({ fetch: () => Promise.reject(new Error("offline")) }, userData);
  const localFilePath = userData.projectFilePath("a", ".qelt3");
  writeFileSync(localFilePath, "");
  writeFileSync(`${localFilePath}.1.part`, "");
  const present = project("a", { localFilePath });
  const gone = project("b", { localFilePath: userData.projectFilePath("b", ".qelt3") });
  // One entry whose archive is missing, one whose archive exists, and one without a path.
  registry.replaceAll([gone, present, project("c")]);

  mkdirSync(`${path}.new`);
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // The result is right although it can't be stored: the failure only causes a warning, and the
  // registry keeps all three entries.
  expect(getSyncedDownloadedProjects(registry, files)).toEqual([present]);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  expect(uuids()).toEqual(["b", "a", "c"]);

  rmSync(`${path}.new`, { recursive: true });
  expect(getSyncedDownloadedProjects(registry, files)).toEqual([present]);
  expect(uuids()).toEqual(["a"]);
  // The leftover `.part` file is gone, and the listed archive stays.
  expect(readdirSync(userData.getProjectDir())).toEqual(["a.qelt3"]);
});
