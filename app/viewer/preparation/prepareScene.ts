/*
 * Turns a project into a URL that the viewer can load, and reports progress and outcome through
 * `setState`. A run stops early when a scene is on show or the crash guard blocks the project.
 * Otherwise it waits for the previous project to go, then takes the downloaded archive, refreshed
 * if customizers are missing from it, or a temporary copy, which `temporaryCopyCache` keeps for
 * later runs. The crash guard counts the attempt just before the URL is handed over. The signal is
 * checked after the waits, so that a superseded run doesn't set a state over its successor's.
 */
import type { QueryClient } from "@tanstack/react-query";
import { errorMessage } from "../../../shared/errorMessage";
import { sleep } from "../../../shared/sleep";
import { getDownloadCandidates, getSharedProjectSnapshotCandidates } from "../../downloads/candidates";
import { fetchProjectFileUrlsCached } from "../../downloads/projectFileUrls";
import { downloadFirstSuccessfulCandidate } from "../../downloads/tryCandidates";
import { normalizeError } from "../../lib/normalizeError";
import type { PlatformBridge } from "../../platform/platformBridge";
import { OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE } from "../../screens/browse/offlineMessages";
import { fetchProjectByIdCached } from "../../screens/data/projectById";
import { releaseSceneUrl, temporaryCopyCache } from "./temporaryCopyCache";
import {
  isViewerCrashGuardBlocked,
  readViewerCrashGuard,
  recordViewerCrashGuardAttempt,
} from "./viewerCrashGuard";

/**
 * A run that sets "preparing" and isn't aborted ends in one of the other three, unless the
 * downloads list is still loading: then the state stays until the next run.
 */
export type SceneState =
  | { readonly status: "preparing"; readonly phase: "loadingScene" | "downloadingProject" }
  | { readonly status: "showing"; readonly url: string }
  | { readonly status: "failed"; readonly message: string }
  | { readonly status: "crashBlocked"; readonly attemptCount: number };

/** How long a downloaded project waits for news of its published version. */
const MAX_CHECK_MS = 8000;

/**
 * Also the state before the first run and after a retry. Being one shared object, it causes no
 * further render when it is set twice in a row.
 */
export const PREPARING: SceneState = { status: "preparing", phase: "loadingScene" };

/** One run of the preparation. A change of any input aborts it and starts another. */
export interface Preparation {
  readonly platform: PlatformBridge;
  readonly queryClient: QueryClient;
  readonly projectId: string;
  /**
   * When it is missing, `findSharedId` looks it up in the project's record.
   */
  readonly sharedProjectId: string | undefined;
  readonly sharedUrl: string | undefined;
  readonly localFilePath: string | undefined;
  /** The downloaded archive failed to load during this visit. */
  readonly skipDownloaded: boolean;
  /**
   * Matters just while `localFilePath` is missing: a known download is shown without waiting for
   * the list.
   */
  readonly isListLoading: boolean;
  readonly isOnline: boolean;
  /** The scene being shown, which stays whatever changes: another file of the same project would start it anew. */
  readonly currentUrl: string | undefined;
  /** Resolves when the screen's previous project is gone. */
  previousProjectReleased(): Promise<void>;
  /**
   * Aborting it ends the run without a final state.
   */
  readonly signal: AbortSignal;
  setState(state: SceneState): void;
}

/** Chooses between the downloaded archive, a refreshed one and a temporary copy, and shows it. */
export async function prepareScene(run: Preparation): Promise<void> {
  const { projectId, currentUrl, signal, setState } = run;
  if (currentUrl !== undefined) return;
  // Returns without recording an attempt, so looking at a blocked project again doesn't raise its
  // count.
  if (isViewerCrashGuardBlocked(projectId)) {
    setState({ status: "crashBlocked", attemptCount: readViewerCrashGuard(projectId).count });
    return;
  }
  setState(PREPARING);

  try {
    // Has to come before any archive is fetched: the release empties the temporary copy cache, so
    // a copy stored earlier would be lost with the old project's.
    await run.previousProjectReleased();
    signal.throwIfAborted();
    // Until the list is known, the project may turn out to be downloaded, and a temporary copy
    // would be fetched for nothing. The end of loading starts another run.
    if (run.isListLoading && !run.localFilePath) return;
    const url = await (run.localFilePath && !run.skipDownloaded
      ? getDownloadedUrl(run, run.localFilePath)
      : getTemporaryUrl(run));
    // Checked before the hand-over, because a superseded run would otherwise count as an attempt
    // at a scene that was never loaded.
    signal.throwIfAborted();
    handOverSceneUrl(run, url);
  } catch (error) {
    // The successor owns the state and the cache by now, so this run touches neither.
    if (signal.aborted) return;
    console.error("[ProjectViewer] failed to prepare local viewer", {
      projectId,
      downloadedLocalFilePath: run.localFilePath,
      cachedSessionBlobUrl: temporaryCopyCache.get(projectId)?.blobUrl,
      skipDownloadedLocalForSession: run.skipDownloaded,
      error: normalizeError(error),
    });
    // Comes after the log, which still reads the copy's URL. Releasing it makes a retry fetch the
    // archive afresh.
    temporaryCopyCache.release(projectId);
    setState({ status: "failed", message: errorMessage(error) });
  }
}

/**
 * Stores the attempt before the scene is shown, because a page that crashes on the scene can't
 * store anything afterwards. With a limit of 3, attempts 1 and 2 within the window show the scene,
 * and the third sets "crashBlocked" with a count of 3, although its URL is ready.
 */
function handOverSceneUrl({ projectId, setState }: Preparation, url: string): void {
  const attempt = recordViewerCrashGuardAttempt(projectId);
  setState(
    attempt.isBlocked ? { status: "crashBlocked", attemptCount: attempt.count } : { status: "showing", url },
  );
}

/**
 * Prefers a refreshed archive but never depends on it: if the refresh fails, the file already on
 * the device is used.
 */
async function getDownloadedUrl(run: Preparation, localFilePath: string): Promise<string> {
  const { platform, projectId, signal } = run;
  if (run.isOnline && (await lacksCustomizers(run, localFilePath))) {
    signal.throwIfAborted();
    // The refreshed archive will replace it, so the memory is freed before another large download
    // begins.
    temporaryCopyCache.release(projectId);
    try {
      const path = await download(run, (candidate) => platform.files.downloadProject(projectId, candidate));
      // The `await` keeps a failure of this call inside the `try`; a bare `return` would let it
      // skip the fallback to the old file.
      return await platform.files.getLocalViewerUrl(projectId, path);
    } catch (error) {
      // An abort also lands here and must not pass for a failed refresh, which would go on to the
      // old file.
      signal.throwIfAborted();
      console.warn("[ProjectViewer] incomplete archive refresh failed; using local file", {
        projectId,
        error: normalizeError(error),
      });
    }
  }
  return platform.files.getLocalViewerUrl(projectId, localFilePath);
}

/**
 * The cached copy is looked up before the network is considered, so a project opened earlier in
 * the visit can be shown again offline.
 */
async function getTemporaryUrl(run: Preparation): Promise<string> {
  const { platform, projectId, signal } = run;
  const cached = temporaryCopyCache.get(projectId);
  if (cached) return cached.blobUrl;
  if (!run.isOnline) throw new Error(OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE);
  const blobUrl = await download(run, (candidate) =>
    platform.files.downloadProjectForViewing(candidate, signal),
  );
  // Storing the copy of an aborted run could displace the one that its successor uses. The URL
  // returned here is dropped by the check in `prepareScene`.
  if (signal.aborted) releaseSceneUrl(blobUrl);
  else temporaryCopyCache.put({ projectId, blobUrl, createdAt: Date.now() });
  return blobUrl;
}

/** A check that fails counts as passed, and so does one that a slow network holds up. */
function lacksCustomizers(run: Preparation, localFilePath: string): Promise<boolean> {
  // The losing check isn't cancelled; its late answer is ignored.
  return Promise.race([checkCustomizers(run, localFilePath), sleep(MAX_CHECK_MS).then(() => false)]);
}

/**
 * The first check needs just the file, the second also the published snapshot, so without a shared
 * id the first one decides. Each has its own `catch`, so a failure of one doesn't keep the other
 * from finding a gap.
 */
async function checkCustomizers(run: Preparation, localFilePath: string): Promise<boolean> {
  const { files } = run.platform;
  const sharedId = await findSharedId(run);
  if (await files.localArchiveHasUnboundVariableCustomizers(localFilePath).catch(() => false)) return true;
  if (!sharedId) return false;
  const snapshotUrls = getSharedProjectSnapshotCandidates(sharedId);
  return files.localArchiveMissingSnapshotCustomizers(localFilePath, snapshotUrls).catch(() => false);
}

/**
 * May run twice in one preparation, for the check and for the download, hence the cached fetch.
 * Resolves with `undefined` for a project that has no published entry.
 */
async function findSharedId(run: Preparation): Promise<string | undefined> {
  const { queryClient, platform, projectId, sharedProjectId } = run;
  if (sharedProjectId) return sharedProjectId;
  return (await fetchProjectByIdCached(queryClient, platform.api.graphql, projectId))?.published?.[0];
}

/** Tries the project's archive URLs in order, and resolves with the first result of `attempt`. */
async function download(run: Preparation, attempt: (candidate: string) => Promise<string>): Promise<string> {
  const { queryClient, platform, projectId, signal } = run;
  // Set before the URLs are looked up, so the phase covers that wait too. The callers check the
  // signal or run straight after such a check.
  run.setState({ status: "preparing", phase: "downloadingProject" });
  const [fileUrls, sharedId] = await Promise.all([
    fetchProjectFileUrlsCached(queryClient, platform, projectId),
    findSharedId(run),
  ]);
  const candidates = getDownloadCandidates(sharedId, fileUrls, run.sharedUrl);
  // For a temporary copy this becomes the "failed" message; for a refresh it is logged and the old
  // file is shown.
  if (candidates.length === 0) throw new Error("No download URL candidates available for this project");
  const { localPath } = await downloadFirstSuccessfulCandidate(candidates, async (candidate) => {
    // After an abort, the remaining candidates fail here without a request.
    signal.throwIfAborted();
    return attempt(candidate);
  });
  // Holds whatever `attempt` returned: a file path for a refresh, a URL to show for a temporary
  // copy.
  return localPath;
}
