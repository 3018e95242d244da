/*
 * Brings one project onto the device: it gathers candidate URLs, tries them until one yields an
 * archive, and saves a registry entry with AR settings and pictures. The extras start before the
 * archive and are awaited after it, so a slow picture delays the entry but not the transfer.
 * Failed pictures merely leave gaps in the entry, whereas a missing id, an empty candidate list or
 * a failed archive rejects the call.
 */
import type { QueryClient } from "@tanstack/react-query";
import type { DownloadedProject } from "../../shared/downloadedProject";
import { summarizeUrl } from "../../shared/url/summarizeUrl";
import { normalizeError } from "../lib/normalizeError";
import type { PlatformBridge } from "../platform/platformBridge";
import type { ProjectListItem } from "../screens/data/queries";
import { fetchArMeta } from "./ar/arMeta";
import { fetchArButtonImageAsDataUrl, fetchXrButtonImageDataUrl } from "./ar/buttonImages";
import { prewarmArOffline } from "./ar/prewarmArOffline";
import { downloadSignal } from "./cancelDownloads";
import { getDownloadCandidates } from "./candidates";
import { fetchImageAsDataUrl } from "./imageDataUrl";
import { fetchProjectFileUrlsCached } from "./projectFileUrls";
import { downloadFirstSuccessfulCandidate } from "./tryCandidates";

export interface DownloadRequest {
  readonly project: Omit<ProjectListItem, "description" | "keywords" | "folderId">;
  readonly workspaceId: string;
  readonly folderId: string;
}

/** The registry is written whole on every change, so it keeps small images only. */
const MAX_THUMBNAIL_LENGTH = 256 * 1024;

/** Downloads a project's archive and offline data, and returns its registry entry. */
export async function downloadProject(
  request: DownloadRequest,
  platform: PlatformBridge,
  queryClient: QueryClient,
): Promise<DownloadedProject> {
  const { project, workspaceId, folderId } = request;
  const { id } = project;
  if (!id) throw new Error("Missing project id");
  const signal = downloadSignal(request);
  const { graphql } = platform.api;
  const fetchThumbnail = () => fetchImageAsDataUrl(project.thumbnail ?? null);
  // These never reject, and the archive doesn't wait for them.
  const extras = Promise.all([
    fetchArMeta(graphql, id, project),
    fetchXrButtonImageDataUrl(graphql, id),
    fetchThumbnail(),
  ]);
  // Null after a failed query is acceptable: the candidates then come from the shared id and the
  // shared URL alone.
  const fileUrls = await fetchProjectFileUrlsCached(queryClient, platform, id);
  const candidates = getDownloadCandidates(project.sharedProjectId, fileUrls, project.sharedUrl);
  if (candidates.length === 0) throw new Error("No download URL candidates available for this project");
  const { localPath } = await downloadFirstSuccessfulCandidate(candidates, async (candidate) => {
    // The signal isn't handed to platform.files, so it takes effect at these checks: once
    // cancelled, no further URL is tried.
    signal.throwIfAborted();
    try {
      return await platform.files.downloadProject(id, candidate);
    } catch (error) {
      // A cancellation outranks the error of the attempt; otherwise the loop could take it for a
      // bad URL and go on to the next.
      signal.throwIfAborted();
      console.warn("[Downloads] candidate failed", {
        projectId: id,
        candidate: summarizeUrl(candidate),
        error: normalizeError(error),
      });
      throw error;
    }
  });

  const [ar, xrButtonImage, earlyThumbnail] = await extras;
  // The archive outlasts a longer pause of the network than a picture does.
  const thumbnail = earlyThumbnail ?? (await fetchThumbnail());
  const arButtonImage = ar.buttonImage && (await fetchArButtonImageAsDataUrl(ar.buttonImage));
  const arOfflineReady = ar.enabled ? await prewarmArOffline() : undefined;
  const downloadedAt = new Date().toISOString();
  // Both versions in the entry get this value, so a fresh download counts as current. Without a
  // shared version it is the download time.
  const version = project.sharedVersion || downloadedAt;
  // A thumbnail of more than 262,144 characters is left out. An AR button image that couldn't be
  // fetched falls back to its URL, unless that was a data URL already.
  const record: DownloadedProject = {
    uuid: id,
    name: project.name,
    workspaceId,
    folderId,
    sharedUrl: project.sharedUrl || "",
    sharedProjectId: project.sharedProjectId,
    thumbnailUrl: project.thumbnail,
    thumbnailImage: thumbnail && thumbnail.length <= MAX_THUMBNAIL_LENGTH ? thumbnail : undefined,
    localFilePath: localPath,
    remoteVersion: version,
    localVersion: version,
    downloadedAt,
    arEnabled: ar.enabled,
    arAllowScaling: ar.scaling,
    arSceneScale: ar.sceneScale,
    arButtonImage: arButtonImage || (ar.buttonImage?.startsWith("data:") ? undefined : ar.buttonImage),
    arButtonWidth: ar.buttonWidth,
    arButtonAlignment: ar.buttonAlignment,
    arButtonPadding: ar.buttonPadding,
    arXrButtonImage: xrButtonImage ?? undefined,
    arEnableXr: ar.enableXr,
    arOfflineReady,
  };
  // Last check before the registry changes: a project removed while its archive was arriving would
  // otherwise be listed again.
  signal.throwIfAborted();
  await platform.db.upsertProject(record);
  return record;
}
