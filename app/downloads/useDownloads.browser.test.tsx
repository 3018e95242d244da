/*
 * Exercises the downloads hook in a browser with a real query client and a fake platform whose
 * registry is the array `stored`. Two nested components use the hook, so the tests can check that
 * screens share one state. Each render replaces `manager` and `onOtherScreen`, which must
 * therefore be read again after an update. Tests that download set the behaviour of
 * `downloadProject` themselves, and change the connection through the global online manager.
 */
import { onlineManager, QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DownloadedProject } from "../../shared/downloadedProject";
import type { PlatformBridge } from "../platform/platformBridge";
import { PlatformContext } from "../platform/usePlatform";
import { cancelDownloads } from "./cancelDownloads";
import type { DownloadRequest } from "./downloadProject";
import { useDownloads } from "./useDownloads";
import { useVersionStore } from "./versions/versionStore";

/**
 * The first candidate for the shared id "s1": the public host comes before the platform's own
 * hosts.
 */
const cdn = "https://public.orbiden.example/shared_project/s1";
const request: DownloadRequest = {
  project: {
    id: "p1",
    name: "One",
    sharedUrl: "https://app.orbiden.example/p/abc",
    sharedProjectId: "s1",
    hasSharedVersion: true,
  },
  workspaceId: "w1",
  folderId: "f1",
};

let root: Root;
let queryClient: QueryClient;
let manager: ReturnType<typeof useDownloads>;
let onOtherScreen: ReturnType<typeof useDownloads>;
/**
 * Backs the fake database. Changing it directly doesn't update the hook's list until the query is
 * fetched again.
 */
let stored: DownloadedProject[];
let responses: Record<string, unknown>;
const downloadProject = vi.fn(async (id: string, _url: string) => `projects/${id}.qelt3`);
const deleteProject = vi.fn(async (_id: string, _path?: string) => {});
const removeProject = vi.fn(async (id: string) => {
  stored = stored.filter(({ uuid }) => uuid !== id);
});
const platform = {
  api: {
    // Picks the answer by the first of the three words found in the query text; a test that sets
    // no response gets an undefined project.
    graphql: async (query: string) => ({
      data: { project: responses[query.match(/view|scene|files/)?.[0] ?? ""] },
    }),
  },
  files: { downloadProject, deleteProject },
  db: {
    getDownloadedProjects: async () => stored,
    upsertProject: async (project: DownloadedProject) => void stored.push(project),
    removeProject,
  },
} as unknown as PlatformBridge;

/**
 * Renders the second screen inside the first, so both hook instances live under the same query
 * client and platform.
 */
function Screens() {
  manager = useDownloads();
  return <OtherScreen />;
}
function OtherScreen() {
  onOtherScreen = useDownloads();
  return null;
}

/** Runs the event loop until pending updates have settled. */
const settle = () =>
  act(async () => {
    // Each turn waits for a timer task, which lets the promise callbacks queued before it run.
    // Chains of several steps need several turns.
    for (let turn = 0; turn < 10; turn++) await new Promise((next) => setTimeout(next));
  });

beforeEach(async () => {
  // React expects this flag wherever act() is used, and warns without it.
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  stored = [];
  responses = {};
  // A new client for each test keeps cached lists and pending mutations from leaking into the next
  // one.
  queryClient = new QueryClient();
  root = createRoot(document.createElement("div"));
  await act(async () =>
    root.render(
      <QueryClientProvider client={queryClient}>
        <PlatformContext value={platform}>
          <Screens />
        </PlatformContext>
      </QueryClientProvider>,
    ),
  );
  // Lets the first read of the registry finish, so a test starts with a loaded, empty list.
  await settle();
});
afterEach(async () => {
  await act(async () => root.unmount());
  // The online manager is shared by the whole module, so a test that went offline would otherwise
  // pause downloads in later ones.
  onlineManager.setOnline(true);
  vi.clearAllMocks();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it("stores a project with its offline data", async () => {
  const warned = vi.spyOn(console, "warn").mockImplementation(() => {});
  responses = {
    view: { view: { ar: { enabled: true, button: { image: "data:image/png;base64,AA==", width: 90 } } } },
    files: { files: [{ purpose: "archive", urls: ["https://a.cloudfront.net/p1?token=secret"] }] },
  };
  // Everything but the storage URL answers 404. A 404 doesn't mark a path as failed, so the same
  // path is still tried on the other host.
  downloadProject.mockImplementation(async (id, url) => {
    if (url.startsWith("https://a.cloudfront.net/")) return `projects/${id}.qelt3`;
    throw new Error("Download failed: 404 host/path");
  });
  // Plants a known update that a successful download has to clear.
  useVersionStore.getState().setProjectUpdates({ p1: { remoteSharedProjectId: "s1" } });
  let record: DownloadedProject | undefined;
  await act(async () => {
    record = await manager.download.mutateAsync(request);
  });
  await settle();

  expect(downloadProject.mock.calls[0]).toEqual(["p1", cdn]);
  expect(downloadProject).toHaveBeenLastCalledWith("p1", "https://a.cloudfront.net/p1?token=secret");
  // The round trip through JSON drops undefined members such as the missing thumbnail. As the
  // request has no shared version, both versions equal the download time.
  expect(JSON.parse(JSON.stringify(record))).toEqual({
    uuid: "p1",
    name: "One",
    workspaceId: "w1",
    folderId: "f1",
    sharedUrl: "https://app.orbiden.example/p/abc",
    sharedProjectId: "s1",
    localFilePath: "projects/p1.qelt3",
    remoteVersion: record?.downloadedAt,
    localVersion: record?.downloadedAt,
    downloadedAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
    arEnabled: true,
    arAllowScaling: false,
    arButtonImage: "data:image/png;base64,AA==",
    arButtonWidth: 90,
  });
  expect([stored, onOtherScreen.downloads]).toEqual([[record], [record]]);
  expect(useVersionStore.getState().projectUpdates).toEqual({});
  // One warning for each failed URL: three for the published project, six for its other paths, and
  // two built from the shared URL. The twelfth candidate succeeds.
  expect(warned).toHaveBeenCalledTimes(11);
});

it("requests the archive while the picture is still on its way", async () => {
  // Starts as a no-op and becomes the resolver of the pending request once fetch is called, so the
  // test decides when the picture arrives.
  let sendPicture = (_picture: Response) => {};
  vi.stubGlobal("fetch", () => new Promise((resolve) => (sendPicture = resolve)));
  downloadProject.mockImplementation(async (id) => `projects/${id}.qelt3`);
  const project = { ...request.project, thumbnail: "https://a.example/p.png" };
  let download: Promise<DownloadedProject> | undefined;
  await act(async () => {
    download = manager.download.mutateAsync({ ...request, project });
  });
  await settle();
  // The archive was requested once, yet nothing is stored, because the entry waits for the
  // picture.
  expect([downloadProject.mock.calls.length, stored]).toEqual([1, []]);
  sendPicture(new Response("x"));
  await act(async () => void (await download));
  // The response has a text type, so "image/png" comes from the ending of the URL; "eA==" is the
  // letter x in Base64.
  expect(stored[0].thumbnailImage).toBe("data:image/png;base64,eA==");
});

it("asks again for a picture that the network has lost by the time the archive is there", async () => {
  // Only the first request fails. It yields a null thumbnail, which makes the download ask a
  // second time after the archive has arrived.
  const respond = vi.fn().mockRejectedValueOnce(new TypeError("Failed to fetch"));
  vi.stubGlobal(
    "fetch",
    respond.mockImplementation(async () => new Response("x")),
  );
  downloadProject.mockImplementation(async (id) => `projects/${id}.qelt3`);
  const project = { ...request.project, thumbnail: "https://a.example/p.png" };
  await act(() => manager.download.mutateAsync({ ...request, project }));
  expect(stored[0].thumbnailImage).toBe("data:image/png;base64,eA==");
});

it("asks once for a picture that is too large to keep", async () => {
  // 262,144 bytes stay below the fetch limit of 2 MiB but grow to 349,528 Base64 characters, above
  // the limit for stored thumbnails. The fetch thus succeeds, and no second request follows.
  const respond = vi.fn(async () => new Response(new Uint8Array(256 * 1024)));
  vi.stubGlobal("fetch", respond);
  downloadProject.mockImplementation(async (id) => `projects/${id}.qelt3`);
  const project = { ...request.project, thumbnail: "https://a.example/p.png" };
  await act(() => manager.download.mutateAsync({ ...request, project }));
  expect([stored[0].thumbnailImage, respond.mock.calls.length]).toEqual([undefined, 1]);
});

it("doesn't log the signature of a failed URL", async () => {
  const warned = vi.spyOn(console, "warn").mockImplementation(() => {});
  downloadProject.mockRejectedValue(new Error("offline"));
  // Without a shared id, both candidates derive from the shared URL, and the first of them still
  // contains the signature.
  const project = {
    ...request.project,
    sharedProjectId: undefined,
    sharedUrl: "https://a.example/x?sig=secret",
  };
  const download = async () => act(() => manager.download.mutateAsync({ ...request, project }));
  await expect(download()).rejects.toThrow("offline");
  expect(JSON.stringify(warned.mock.calls)).not.toContain("secret");
  expect(stored).toEqual([]);
});

it("reports a full disk instead of trying further URLs", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  downloadProject.mockRejectedValue(new Error("Download failed: 404 host/path"));
  // Applies to the first call only, ahead of the standing 404, so the disk error comes from the
  // first candidate.
  downloadProject.mockRejectedValueOnce(new Error("ENOSPC: no space left on device, write"));
  const download = async () => act(() => manager.download.mutateAsync(request));
  await expect(download()).rejects.toThrow("ENOSPC");
});

it("stores nothing of running and waiting downloads that were cancelled", async () => {
  let finish = (_path: string) => {};
  downloadProject.mockImplementation(() => new Promise((resolve) => (finish = resolve)));
  await act(async () => manager.download.mutate(request));
  // The first download must have reached the platform by now, or `finish` would still be the
  // no-op.
  await settle();
  onlineManager.setOnline(false);
  // Started offline, this download is pending but paused and hasn't called the platform.
  await act(async () => manager.download.mutate({ ...request, project: { ...request.project, id: "p2" } }));

  await act(async () => cancelDownloads(queryClient));
  // The archive arrives after the cancellation, so the check before the registry write has to
  // reject it. Going online then shows that the paused download doesn't resume.
  finish("projects/p1.qelt3");
  await act(async () => onlineManager.setOnline(true));
  await settle();
  expect([stored, manager.downloads, manager.isDownloading("p2")]).toEqual([[], [], false]);
  expect(downloadProject).toHaveBeenCalledOnce();
});

it("lists and removes without the platform, and downloads as soon as it is back", async () => {
  downloadProject.mockImplementation(async (id) => `projects/${id}.qelt3`);
  onlineManager.setOnline(false);
  stored = [{ uuid: "p2", name: "Two", localFilePath: "projects/p2.qelt3" }];
  // Removing an unknown project changes nothing in the registry, but it makes the hook read
  // `stored` again.
  await act(async () => manager.remove.mutate({ uuid: "other" }));
  await settle();
  expect(manager.isDownloaded("p2")).toBe(true);

  await act(async () => manager.download.mutate(request));
  await act(() => manager.remove.mutateAsync({ uuid: "p2", localFilePath: "projects/p2.qelt3" }));
  expect(deleteProject).toHaveBeenLastCalledWith("p2", "projects/p2.qelt3");
  expect([stored, manager.downloads]).toEqual([[], []]);
  // The waiting download shows as running on the other screen too, although the platform hasn't
  // been asked for a file yet.
  expect([onOtherScreen.isDownloading("p1"), downloadProject.mock.calls]).toEqual([true, []]);

  await act(async () => onlineManager.setOnline(true));
  await settle();
  expect([onOtherScreen.isDownloading("p1"), onOtherScreen.isDownloaded("p1")]).toEqual([false, true]);
});

it.each([
  ["its file can't be deleted", deleteProject],
  ["its registry entry can't be removed", removeProject],
])("restores a project if %s", async (_, operation) => {
  // In a browser shell the hook carries on after a failed file deletion, so the first case needs
  // to look like a device.
  vi.stubGlobal("Capacitor", { getPlatform: () => "android" });
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  stored = [{ uuid: "p1", name: "One" }];
  await act(async () => manager.remove.mutate({ uuid: "other" }));
  await settle();

  // Set only after the removal of "other", which would otherwise use up the single failure.
  operation.mockRejectedValueOnce(new Error("busy"));
  const remove = async () => act(() => manager.remove.mutateAsync({ uuid: "p1" }));
  await expect(remove()).rejects.toThrow("busy");
  await settle();
  // The list is right whether it comes from the rollback or from the refetch, as neither failure
  // changes the registry.
  expect([stored, manager.isDownloaded("p1")]).toEqual([[{ uuid: "p1", name: "One" }], true]);
  await remove();
  expect(manager.isDownloaded("p1")).toBe(false);
  logged.mockRestore();
});

it("detects an update by the published id or, without one, by the version", async () => {
  stored = [
    { uuid: "p1", name: "One", sharedProjectId: "s1", localVersion: "1" },
    { uuid: "p2", name: "Two", localVersion: "1" },
  ];
  await act(async () => manager.remove.mutate({ uuid: "other" }));
  await settle();
  // Taken after the refetch, since the function looks projects up in the list of its own render.
  const { hasUpdate } = manager;
  // Equal ids mean no update even though the versions differ; different ids mean one even though
  // the versions match. Without an id to compare, "2" against "1" decides.
  expect([hasUpdate("p1", "s1", "2"), hasUpdate("p1", "s2", "1"), hasUpdate("p1", undefined, "2")]).toEqual([
    false,
    true,
    true,
  ]);
  // The stored project has no published id, so the given one is ignored. A missing version or an
  // unknown project gives false.
  expect([
    hasUpdate("p2", "s1", "1"),
    hasUpdate("p2", "s1", "2"),
    hasUpdate("p2"),
    hasUpdate("p3", "s1", "2"),
  ]).toEqual([false, true, false, false]);
});
