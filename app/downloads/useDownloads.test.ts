/*
 * Checks the race between updating and removing a project, without a browser. One server render
 * supplies the hook's mutations, which then run against a fake platform whose transfers finish on
 * command.
 */
import { onlineManager, QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { createElement } from "react";
import { renderToString } from "react-dom/server";
import { afterEach, expect, it } from "vitest";
import type { DownloadedProject } from "../../shared/downloadedProject";
import type { PlatformBridge } from "../platform/platformBridge";
import { PlatformContext } from "../platform/usePlatform";
import type { DownloadRequest } from "./downloadProject";
import { useDownloads } from "./useDownloads";

// The online state is global and has to be reset for other tests.
afterEach(() => onlineManager.setOnline(true));

const update = (id: string): DownloadRequest => ({
  project: { id, name: id, sharedUrl: "", sharedProjectId: `${id}-2`, hasSharedVersion: true },
  workspaceId: "w1",
  folderId: "f1",
});

let manager: ReturnType<typeof useDownloads>;
function Screen() {
  manager = useDownloads();
  return null;
}

it("doesn't bring a project back that was removed during its update", async () => {
  const stored = new Set(["p1", "p2"]);
  // Holds a function for each project that completes its transfer.
  const arrive = new Map<string, () => void>();
  const platform = {
    api: { graphql: async () => null },
    files: {
      downloadProject: (id: string) =>
        new Promise((resolve) => arrive.set(id, () => resolve(`projects/${id}.qelt3`))),
      deleteProject: async () => {},
    },
    db: {
      getDownloadedProjects: async () => [],
      upsertProject: async ({ uuid }: DownloadedProject) => stored.add(uuid),
      removeProject: async (uuid: string) => stored.delete(uuid),
    },
  } as unknown as PlatformBridge;
  const queryClient = new QueryClient();
  const screen = createElement(PlatformContext, { value: platform }, createElement(Screen));
  // Rendering to a string runs the component once and is enough to capture `manager`; it isn't
  // updated afterwards.
  renderToString(createElement(QueryClientProvider, { client: queryClient }, screen));
  const { download, remove } = manager;

  const removed = download.mutateAsync(update("p1"));
  const other = download.mutateAsync(update("p2"));
  // Both transfers must be under way before the removal, so that it interrupts a running update.
  await expect.poll(() => arrive.size).toBe(2);
  await remove.mutateAsync({ uuid: "p1" });
  // Completes the removed project's transfer too: its download must still reject, and the other
  // one must be unaffected.
  for (const finish of arrive.values()) finish();
  await expect(removed).rejects.toThrow("aborted");
  await expect(other).resolves.toMatchObject({ uuid: "p2" });
  expect([...stored]).toEqual(["p2"]);

  onlineManager.setOnline(false);
  void download.mutateAsync(update("p2"));
  // A paused download counts as mutating, so the drop to zero shows that the removal discards it
  // instead of leaving it to resume.
  expect(queryClient.isMutating()).toBe(1);
  await remove.mutateAsync({ uuid: "p2" });
  expect(queryClient.isMutating()).toBe(0);
});
