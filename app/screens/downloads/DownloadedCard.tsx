/*
 * Shows one downloaded project as a tile with an optional update badge, a warning and action
 * buttons. It keeps no state: the parent passes the flags, and clicks go back to it through the
 * callbacks.
 */
import { RefreshCw, Trash2 } from "lucide-react";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { IconButton } from "../../ui/controls/IconButton";
import { Spinner } from "../../ui/feedback/Spinner";
import { HoverTooltip } from "../../ui/HoverTooltip";
import { ProjectTile } from "../lists/ProjectTile";

interface DownloadedCardProps {
  readonly project: DownloadedProject;
  readonly hasUpdate: boolean;
  /** The project needs a newer app. */
  readonly incompatible: boolean;
  readonly isDeleting: boolean;
  readonly isUpdating: boolean;
  onView(): void;
  onDelete(): void;
  onUpdate(): void;
}

export function DownloadedCard(props: DownloadedCardProps) {
  const { project, hasUpdate, incompatible, isDeleting, isUpdating, onView, onDelete, onUpdate } = props;
  // The thumbnailUrl is used just when thumbnailImage is null or undefined. The update button
  // exists while there is an update and is disabled while it runs, so a second click can't start
  // it twice. An incompatible project gets a warning, but its tile still passes on the click to
  // open it.
  return (
    <ProjectTile
      projectId={project.uuid}
      name={project.name}
      thumbnail={project.thumbnailImage ?? project.thumbnailUrl}
      badge={hasUpdate ? { text: "Update available", isNews: true } : null}
      warning={incompatible ? "Requires a newer app version" : null}
      onOpen={onView}
      actions={
        <>
          {hasUpdate && (
            <HoverTooltip label={isUpdating ? "Updating..." : "Update"}>
              <IconButton
                label={isUpdating ? "Updating download" : "Update download"}
                disabled={isUpdating}
                onClick={onUpdate}
              >
                {isUpdating ? <Spinner /> : <RefreshCw />}
              </IconButton>
            </HoverTooltip>
          )}
          <HoverTooltip label="Remove">
            <IconButton label="Remove download" disabled={isDeleting} onClick={onDelete}>
              <Trash2 />
            </IconButton>
          </HoverTooltip>
        </>
      }
    />
  );
}
