/*
 * Shows one project as a tile that opens in the viewer and, outside the web shell, can be
 * downloaded. The download hook provides the status for the badge and the button, and the mutation
 * that the button starts. Opening passes the project's data along as navigation state. A project
 * without a shared URL gets neither the open handler nor the button.
 */
import { useState } from "react";
import { useNavigate } from "react-router";
import { isCancellation } from "../../downloads/cancelDownloads";
import { useDownloads } from "../../downloads/useDownloads";
import { normalizeError } from "../../lib/normalizeError";
import { isWeb } from "../../platform/shellKind";
import { IconButton } from "../../ui/controls/IconButton";
import { HoverTooltip } from "../../ui/HoverTooltip";
import type { ProjectListItem } from "../data/queries";
import { ProjectTile } from "../lists/ProjectTile";
import type { ViewerNavState } from "../navigation/viewerNavState";
import { DOWNLOAD_STATES, findDownloadState } from "./downloadStates";

/** Thumbnails that failed to load; they aren't requested again until the page reloads. */
const failedThumbnailUrls = new Set<string>();

interface ProjectCardProps {
  readonly project: ProjectListItem;
  readonly workspaceId: string;
  readonly folderId: string;
  readonly source?: ViewerNavState["source"];
}

export function ProjectCard({ project, workspaceId, folderId, source }: ProjectCardProps) {
  const { id, name, sharedUrl, sharedProjectId, sharedVersion } = project;
  const navigate = useNavigate();
  const downloads = useDownloads();
  const { isDownloaded, hasUpdate, download } = downloads;
  // Changing the module's Set doesn't render anything; this state makes the card render again
  // after a failure. It keeps the URL, not a flag, so a new thumbnail gets its own attempt.
  const [failedThumbnail, setFailedThumbnail] = useState<string | null>(null);
  const thumbnail = project.thumbnail?.trim() ?? "";
  // The Set also covers cards mounted later, for example after leaving the folder and coming back.
  const hasFailed = thumbnail === failedThumbnail || failedThumbnailUrls.has(thumbnail);
  // Checked before isDownloaded in the badge below, so an outdated download reads "Update
  // Available" and not "Downloaded".
  const isOutdated = hasUpdate(id, sharedProjectId, sharedVersion);
  const { label, icon, isEnabled } = DOWNLOAD_STATES[findDownloadState(downloads, project)];

  function open(): void {
    const { arEnabled, arAllowScaling, arSceneScale, arButtonImage, arButtonWidth } = project;
    // Travels in the history entry rather than in the URL; the address itself holds only the
    // project id.
    const state: ViewerNavState = {
      sharedUrl,
      name,
      workspaceId,
      folderId,
      source,
      thumbnail: project.thumbnail,
      sharedProjectId,
      sharedVersion,
      arEnabled,
      arAllowScaling,
      arSceneScale,
      arButtonImage,
      arButtonWidth,
    };
    void navigate(`/viewer/${id}`, { state });
  }

  async function startDownload(): Promise<void> {
    try {
      await download.mutateAsync({ project, workspaceId, folderId });
    } catch (error) {
      // A cancelled download also rejects, but it is no failure, so it isn't logged.
      if (isCancellation(error)) return;
      // Handled here because the click handler discards the promise; a rethrown error would end as
      // an unhandled rejection.
      console.error("[ProjectCard] download failed", { projectId: id, name, error: normalizeError(error) });
    }
  }

  return (
    <ProjectTile
      projectId={id}
      name={name}
      thumbnail={hasFailed ? null : thumbnail}
      onThumbnailError={() => {
        failedThumbnailUrls.add(thumbnail);
        setFailedThumbnail(thumbnail);
      }}
      badge={
        isOutdated
          ? { text: "Update Available", isNews: true }
          : isDownloaded(id)
            ? { text: "Downloaded", isNews: false }
            : null
      }
      opensWhole
      onOpen={sharedUrl ? open : undefined}
      actions={
        !isWeb() &&
        sharedUrl && (
          <HoverTooltip label={label}>
            <IconButton label={label} disabled={!isEnabled} onClick={() => void startDownload()}>
              {icon}
            </IconButton>
          </HoverTooltip>
        )
      }
    />
  );
}
