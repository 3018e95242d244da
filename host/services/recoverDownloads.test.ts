/*
 * Tests which downloads are listed after a restart, when the list was lost or a sign-out couldn't
 * delete an archive. Each test begins with two real archives on disk, of which only p1 is
 * registered. A restart runs the recovery on the same folder and registry, so whatever an earlier
 * step left on disk decides the outcome.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { UserData } from "../lib/userData";
import { DownloadedRegistry } from "./database";
import { ProjectFiles } from "./files";
import { recoverDownloads } from "./recoverDownloads";

// The functions keep working as they are, but a test can make single ones fail, also for the
// modules under test.
vi.mock("node:fs", { spy: true });

let root: string;
let userData: UserData;
let registry: DownloadedRegistry;

/** What the app does when it starts. */
async function restart(): Promise<ProjectFiles> {
  // Recovery has to manage with the disk alone, so a request would fail.
  const files = new ProjectFiles({ fetch: () => Promise.reject(new Error("offline")) }, userData);
  await recoverDownloads(registry, files);
  return files;
}

const listed = () => registry.getAll().map(({ uuid, name }) => [uuid, name]);

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "orbiden-recover-"));
  userData = new UserData(root);
  registry = new DownloadedRegistry(userData);
  for (const uuid of ["p1", "p2"]) {
    const thumbnail = uuid === "p1" ? "0a1b2c" : "https://a.example/lamp.png"; // the first is a binary's name
    const project = { category: "project", name: `Lamp ${uuid}`, thumbnails: [thumbnail] };
    // The material comes first, so the search has to pass over a node of another category.
    const nodes = {
      "nodes/m": strToU8('{"category":"material"}'),
      "nodes/p": strToU8(JSON.stringify(project)),
    };
    writeFileSync(userData.projectFilePath(uuid, ".qelt3"), zipSync(nodes));
  }
  // The archive itself says "Lamp p1", so the name "One" tells a kept entry from a recovered one.
  registry.upsert({ uuid: "p1", name: "One", localFilePath: userData.projectFilePath("p1", ".qelt3") });
});
afterEach(() => rmSync(root, { recursive: true }));

it.each([
  ["lacks one", () => {}, "One"],
  ["is gone", () => rmSync(userData.dbPath()), "Lamp p1"],
  ["is damaged", () => writeFileSync(userData.dbPath(), "[{"), "Lamp p1"],
])("lists the archives again when the list %s", async (_, damage, firstName) => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // Neither a file that is no archive nor a folder with an archive's name may be listed or stop
  // the recovery of the others.
  writeFileSync(userData.projectFilePath("notes", ".qelt3"), "no archive");
  mkdirSync(userData.projectFilePath("folder", ".qelt3"));
  damage();
  await restart();
  expect(listed()).toEqual([
    ["p1", firstName],
    ["p2", "Lamp p2"],
  ]);
  // The entry p1 was registered without a thumbnail, and when it is recovered, "0a1b2c" is dropped
  // because it is no web address.
  const thumbnails = registry.getAll().map(({ thumbnailUrl }) => thumbnailUrl);
  expect(thumbnails).toEqual([undefined, "https://a.example/lamp.png"]);
  warn.mockRestore();
});

it.each([
  ["is empty", () => {}],
  ["is damaged, too", () => writeFileSync(userData.dbPath(), "[{")],
])(
  "never lists what a sign-out could not delete when the list %s, and removes it at the first start that can",
  async (_, damage) => {
    const warn = vi.spyOn(console, "warn").mockReturnValue();
    const files = await restart();
    const archive = userData.projectFilePath("p1", ".qelt3");
    writeFileSync(`${archive}.unlisted`, ""); // as every download leaves it until the next start
    // The mock below needs the real function, as calling the mocked one would lead back into
    // itself.
    const { rmSync: remove } = await vi.importActual<typeof import("node:fs")>("node:fs");
    const refuse = () => {
      throw new Error("another program uses the file");
    };
    // The archive p1 can be neither emptied nor deleted, so it stays whole and could be recovered
    // by mistake. Other paths are still removed.
    vi.mocked(truncateSync).mockImplementation(refuse);
    vi.mocked(rmSync).mockImplementation((path, options) =>
      path === archive ? refuse() : remove(path, options),
    );
    files.removeAllProjectFilesInDirectory();
    registry.clearAll();
    damage();
    await restart();
    // The archive is still on disk, and only its marker keeps it off the list.
    expect([listed(), existsSync(archive)]).toEqual([[], true]);

    // Resetting brings the real functions back, which the cleanup after the test needs as well.
    vi.mocked(rmSync).mockReset();
    vi.mocked(truncateSync).mockReset();
    await restart();
    // The folder is empty, so the marker went together with the archive.
    expect([listed(), readdirSync(userData.getProjectDir())]).toEqual([[], []]);
    warn.mockRestore();
  },
);
