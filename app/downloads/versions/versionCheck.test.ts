/*
 * Tests the version helpers, then the whole comparison of downloads with their folders. A fake
 * phone on the stubbed window makes checkVersions fetch the version file, and fetch answers with
 * whatever versionFile holds at that moment. The registry and the GraphQL call are plain fakes,
 * but results are read from the real store, which is reset before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { FakePhone } from "../../platform/phone/testing/fakePhone";
import type { PlatformBridge } from "../../platform/platformBridge";
import { compareSemver, parseSemver } from "./semver";
import { checkVersions } from "./versionCheck";
import { useVersionStore } from "./versionStore";

// Missing or empty parts count as 0, and a leading v or a build suffix is ignored. A fourth part
// or a part that isn't a number makes the whole text unreadable, and so does a timestamp, although
// it starts with digits.
it.each([
  ["2", [2, 0, 0]],
  [" v2.1", [2, 1, 0]],
  ["2.1.3+build.7", [2, 1, 3]],
  ["2..1", [2, 0, 1]],
  ["1.2.3.4", null],
  ["1.x", null],
  ["2026-09-26T04:22:03.123Z", null],
])("reads the version %j", (text, numbers) => {
  const version = parseSemver(text);
  expect(version && [version.major, version.minor, version.patch]).toEqual(numbers);
});

// As text, 1.10.0 would sort before 1.9.9; as numbers, 10 is greater than 9.
it("compares versions number by number", () => {
  expect([compareSemver("1.10.0", "1.9.9"), compareSemver("1.0", "1"), compareSemver("1", "1.0.1")]).toEqual([
    1, 0, -1,
  ]);
  expect(compareSemver("x", "1")).toBeNull();
});

const phone = new FakePhone().shell;
let versionFile: unknown;
beforeEach(() => {
  vi.stubGlobal("navigator", { userAgent: "" });
  vi.stubGlobal("window", { Capacitor: phone });
  vi.stubGlobal("fetch", async () => Response.json(versionFile));
  // The spaces around the limit check that it is trimmed before it is compared.
  versionFile = { version: "1", minSupportedKavrelVersion: " 4.1.0 " };
  useVersionStore.setState(useVersionStore.getInitialState(), true);
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Against the limit 4.1.0, 4.2.0 is too new, but its published id s1 is the one downloaded, so it
 * is no update. The beta of 4.1.0 doesn't exceed the limit. The project without a version keeps
 * the download's 4.0.0 in its update.
 */
const listed = [
  { id: "newer", kavrelVersion: "4.2.0", published: ["s1"] },
  { id: "updated", name: "New name", picture: "new.png", kavrelVersion: "v4.1.0-beta", published: ["s2"] },
  { id: "unversioned", published: ["s2"] },
];
const project = (uuid: string, fields: Partial<DownloadedProject> = {}): DownloadedProject => ({
  uuid,
  name: uuid,
  folderId: "f1",
  sharedProjectId: "s1",
  remoteVersion: "4.0.0",
  localVersion: "4.0.0",
  ...fields,
});
/**
 * Trimmed, the second folder id equals the first, so f1 is requested once. The unlisted projects
 * are judged by their local versions: the timestamp can't be compared and is not marked, while 5
 * exceeds 4.1.0.
 */
const downloads = [
  project("newer"),
  project("updated", { folderId: " f1 " }),
  project("unversioned"),
  project("unlisted", { localVersion: "2026-09-26T04:22:03.123Z" }),
  project("unlisted and newer", { folderId: "broken", localVersion: "5" }),
];
const graphql = vi.fn(async (_query: string, variables?: Readonly<Record<string, unknown>>) => {
  // One folder that fails must not stop the check of the others.
  if (variables?.folderId === "broken") throw new Error("API error: 500");
  return { data: { folder: { projects: { items: listed } } } };
});
const platform = {
  api: { graphql },
  db: { getDownloadedProjects: async () => downloads },
} as unknown as PlatformBridge;

it("marks republished and incompatible projects", async () => {
  await checkVersions(platform);
  expect(graphql.mock.calls.map(([, variables]) => variables)).toEqual([
    { folderId: "f1" },
    { folderId: "broken" },
  ]);
  const { projectUpdates, incompatibleProjects, lastCheckedAt, clearProjectUpdate } =
    useVersionStore.getState();
  expect(projectUpdates).toEqual({
    updated: {
      remoteVersion: "v4.1.0-beta",
      remoteSharedProjectId: "s2",
      remoteName: "New name",
      remoteThumbnailUrl: "new.png",
    },
    unversioned: { remoteVersion: "4.0.0", remoteSharedProjectId: "s2" },
  });
  expect(incompatibleProjects).toEqual(["newer", "unlisted and newer"]);
  expect(lastCheckedAt).toBeGreaterThan(0);
  clearProjectUpdate("updated");
  expect(Object.keys(useVersionStore.getState().projectUpdates)).toEqual(["unversioned"]);
});

// A file without a version is ignored together with its limit, and a plain browser doesn't fetch
// the file. Both then fall back to this build's own engine version, which sets no limit, so even
// the local version 5 passes.
it.each([
  ["without a version", { minSupportedKavrelVersion: "4.1.0" }, phone],
  ["in a plain browser", { version: "1", minSupportedKavrelVersion: "4.1.0" }, undefined],
])("applies no limit with a version file %s", async (_, file, Capacitor) => {
  versionFile = file;
  vi.stubGlobal("window", { Capacitor });
  await checkVersions(platform);
  expect(useVersionStore.getState().incompatibleProjects).toEqual([]);
});

// The registry is read before anything is stored, so its failure reaches the caller and the time
// of the last check stays 0.
it("changes nothing when the registry can't be read", async () => {
  const broken = { ...platform, db: { getDownloadedProjects: () => Promise.reject(new Error("disk")) } };
  await expect(checkVersions(broken as never)).rejects.toThrow("disk");
  expect(useVersionStore.getState().lastCheckedAt).toBe(0);
});
