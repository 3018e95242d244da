/*
 * Runs `prepareScene` in an effect and holds its latest state for the viewer. A changed input
 * aborts the current run and starts another, which leaves a scene on show alone. To load again
 * after an engine error or a crash block, the hook first drops the scene and then raises
 * `retries`. The downloads list supplies the local file, whose arrival also frees the temporary
 * copy.
 */
import { useQueryClient } from "@tanstack/react-query";
import { type RefObject, useEffect, useEffectEvent, useState } from "react";
import { useDownloads } from "../../downloads/useDownloads";
import { useOnlineStatus } from "../../platform/connection";
import { usePlatform } from "../../platform/usePlatform";
import { waitForEngineIdle } from "../engineHost/engineInit";
import { PREPARING, prepareScene, type SceneState } from "./prepareScene";
import { temporaryCopyCache } from "./temporaryCopyCache";
import { clearViewerCrashGuard } from "./viewerCrashGuard";

interface SceneRequest {
  readonly projectId: string;
  readonly sharedProjectId: string | undefined;
  readonly sharedUrl: string | undefined;
  /** Outlives a switch of projects. */
  readonly lastPreparedId: RefObject<string | null>;
}

interface SceneFile {
  /**
   * Keeps the last state until a run or a retry replaces it.
   */
  readonly scene: SceneState;
  /** Falls back to another copy of the project when there is one to try. */
  onEngineError(message: string): void;
  retryAnyway(): void;
}

/** Keeps a scene URL prepared for one project. */
export function useSceneFile({ projectId, sharedUrl, lastPreparedId, ...request }: SceneRequest): SceneFile {
  const platform = usePlatform();
  const queryClient = useQueryClient();
  const isOnline = useOnlineStatus();
  const { getDownloaded, isLoading: isListLoading } = useDownloads();
  const downloaded = getDownloaded(projectId);
  const localFilePath = downloaded?.localFilePath;
  const sharedProjectId = request.sharedProjectId ?? downloaded?.sharedProjectId;
  // This state and the two below aren't reset when `projectId` changes, so each project needs its
  // own mount; `lastPreparedId` comes from the caller for that reason.
  const [scene, setScene] = useState(PREPARING);
  const [skipDownloaded, setSkipDownloaded] = useState(false);
  const [retries, setRetries] = useState(0);
  const currentUrl = scene.status === "showing" ? scene.url : undefined;
  // Reads the latest URL without being a dependency. As a dependency, the URL's arrival would
  // abort the run that set it and start another.
  const getCurrentUrl = useEffectEvent(() => currentUrl);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry runs it again
  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    void prepareScene({
      ...{ platform, queryClient, projectId, sharedProjectId, sharedUrl, localFilePath },
      ...{ skipDownloaded, isListLoading, isOnline, signal },
      currentUrl: getCurrentUrl(),
      async previousProjectReleased() {
        // Null means that nothing was prepared before. For an unchanged project the copy is kept,
        // so that a rerun can use it.
        if (lastPreparedId.current !== null && lastPreparedId.current !== projectId) {
          temporaryCopyCache.releaseAll();
          await waitForEngineIdle();
          await platform.files.releaseTemporaryViewerProjects();
        }
        // An aborted run leaves the old id in place, so its successor does the whole release again
        // instead of loading while the old project is still going.
        if (!signal.aborted) lastPreparedId.current = projectId;
      },
      setState: setScene,
    });
    return () => controller.abort();
  }, [
    platform,
    queryClient,
    projectId,
    sharedProjectId,
    sharedUrl,
    localFilePath,
    skipDownloaded,
    isListLoading,
    isOnline,
    retries,
    lastPreparedId,
  ]);

  // The scene on show may still have the copy's URL. It stays, because `prepareScene` ignores new
  // inputs while there is a current URL.
  useEffect(() => {
    if (localFilePath) temporaryCopyCache.release(projectId);
  }, [projectId, localFilePath]);

  useEffect(() => {
    if (currentUrl === undefined) return;
    // `performance.now()` counts from the start of the page load, so no start time has to be kept.
    const sincePageLoadMs = Math.round(performance.now());
    console.log("[viewer:timing] local scene file ready", { projectId, sincePageLoadMs });
  }, [projectId, currentUrl]);

  // Both updates are needed: with the old scene in place the new run would return at once, and
  // without the counter no input might have changed, so no run would start.
  function prepareAgain(): void {
    setScene(PREPARING);
    setRetries((count) => count + 1);
  }

  return {
    scene,
    onEngineError(error) {
      console.error("[ProjectViewer] native viewer load error", {
        projectId,
        error,
        hasDownloadedProject: downloaded !== undefined,
        skippedDownloadedLocalForSession: skipDownloaded,
      });
      // Without a download there is no other source, and with `skipDownloaded` set the temporary
      // copy has already been the fallback.
      if (!localFilePath || skipDownloaded) return;
      // A temporary copy is released when the download completes, so it can't be loaded a second time.
      const wasReleased = currentUrl?.startsWith("blob:");
      // Here the downloaded archive failed, and its replacement has to come from the network.
      if (!wasReleased && !isOnline) return;
      // A failed "blob:" URL sets false, so the download is loaded next; any other URL sets true,
      // so a temporary copy is fetched.
      setSkipDownloaded(!wasReleased);
      prepareAgain();
    },
    retryAnyway() {
      // Has to come first, or the new run would find the old count and block again.
      clearViewerCrashGuard(projectId);
      prepareAgain();
    },
  };
}
