/*
 * Lists the downloads and lets the user open, update or remove them. Viewing and updating both go
 * through latest, which lays what the version store knows over the stored values. A removal passes
 * through two states: toRemove keeps the dialog open, then removed triggers the effect that places
 * the focus.
 */
import { Download } from "lucide-react";
import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { useDownloads } from "../../downloads/useDownloads";
import { type ProjectUpdate, useVersionStore } from "../../downloads/versions/versionStore";
import { isWeb } from "../../platform/shellKind";
import { EmptyState } from "../../ui/feedback/EmptyState";
import { ConfirmDialog } from "../account/ConfirmDialog";
import { useLayoutContext } from "../layout/layoutContext";
import { ItemList, ItemSkeletons } from "../lists/ItemList";
import { ScreenHeader } from "../lists/ScreenHeader";
import { focusTileAt } from "../navigation/screenFocus";
import type { ViewerNavState } from "../navigation/viewerNavState";
import { DownloadedCard } from "./DownloadedCard";

/** A download's data, with the platform's current values overriding the stored ones. */
function latest(project: DownloadedProject, update?: ProjectUpdate) {
  // The platform's values win with || and not ??, so an empty one falls back too: a remoteName of
  // "" with the stored name "Chair" gives "Chair". The AR settings come from the stored download
  // alone.
  const { sharedUrl, arEnabled, arAllowScaling, arSceneScale, arButtonImage, arButtonWidth } = project;
  return {
    sharedUrl,
    name: update?.remoteName || project.name,
    thumbnail: update?.remoteThumbnailUrl || project.thumbnailUrl,
    sharedProjectId: update?.remoteSharedProjectId || project.sharedProjectId,
    sharedVersion: update?.remoteVersion || project.remoteVersion,
    arEnabled,
    arAllowScaling,
    arSceneScale,
    arButtonImage,
    arButtonWidth: arButtonWidth as number | undefined, // as it was stored
  };
}

export function DownloadsList() {
  const { showMenuPanel } = useLayoutContext();
  const { downloads, isLoading, download, remove, isDownloading } = useDownloads();
  const { projectUpdates, incompatibleProjects } = useVersionStore();
  const navigate = useNavigate();
  const [toRemove, setToRemove] = useState<DownloadedProject | null>(null);
  // An object and not a bare number: removing the first card twice in a row sets index 0 both
  // times, and only a new object makes the effect run again.
  const [removed, setRemoved] = useState<{ readonly index: number } | null>(null);

  // The button that opened the dialog went with its card, so the focus moves to the card now in its place.
  useEffect(() => {
    // Null until the first removal, so opening the screen doesn't move the focus.
    if (removed) focusTileAt(removed.index);
  }, [removed]);

  function view(project: DownloadedProject): void {
    const { uuid, workspaceId, folderId, arXrButtonImage } = project;
    const state: ViewerNavState = {
      ...latest(project, projectUpdates[uuid]),
      workspaceId,
      folderId,
      arXrButtonImage,
      source: "downloads",
    };
    void navigate(`/viewer/${uuid}`, { state });
  }

  function update(project: DownloadedProject): void {
    // A stored download may lack these ids; the mutation then gets empty strings.
    const { uuid, workspaceId = "", folderId = "" } = project;
    // An update is a download under the same id, with the platform's current version in place of
    // the stored one.
    download.mutate({
      project: { id: uuid, ...latest(project, projectUpdates[uuid]), hasSharedVersion: true },
      workspaceId,
      folderId,
    });
  }

  async function confirmRemoval(): Promise<void> {
    if (toRemove === null) return;
    const { uuid, localFilePath } = toRemove;
    // The card's place before the removal: for the second of three it is 1, which is the third
    // card's index afterwards.
    const index = downloads.findIndex((project) => project.uuid === uuid);
    // A failed removal rejects here, so the lines below don't run: the dialog stays open with the
    // same project and the focus isn't moved.
    await remove.mutateAsync({ uuid, localFilePath });
    await new Promise((resolve) => setTimeout(resolve)); // the query cache notifies the list in a later task
    // Set after the wait, so that the effect counts the cards without the removed one.
    setRemoved({ index });
    setToRemove(null);
  }

  // Loading is checked before emptiness, so a list that isn't read yet doesn't claim to have no
  // downloads. One remove mutation serves all cards, so a pending removal disables each Remove
  // button, while isDownloading is asked for each project.
  return (
    <>
      <ScreenHeader title="Downloaded Projects" onBack={showMenuPanel} />
      {isLoading ? (
        <ItemSkeletons look="tiles" count={3} />
      ) : downloads.length === 0 ? (
        <EmptyState icon={<Download />} title="No downloaded projects yet">
          {isWeb()
            ? "The desktop app keeps projects for offline use. A browser can't."
            : "Browse your workspaces and download shared projects"}
        </EmptyState>
      ) : (
        <ItemList look="tiles">
          {downloads.map((project) => (
            <DownloadedCard
              key={project.uuid}
              project={project}
              hasUpdate={projectUpdates[project.uuid] !== undefined}
              incompatible={incompatibleProjects.includes(project.uuid)}
              isDeleting={remove.isPending}
              isUpdating={isDownloading(project.uuid)}
              onView={() => view(project)}
              onDelete={() => setToRemove(project)}
              onUpdate={() => update(project)}
            />
          ))}
        </ItemList>
      )}
      <ConfirmDialog
        open={toRemove !== null}
        onClose={() => setToRemove(null)}
        onConfirm={confirmRemoval}
        title="Remove downloaded project?"
        description={toRemove && `This will permanently remove "${toRemove.name}" from this device.`}
        confirmLabel="Remove"
        pendingLabel="Removing…"
        confirmTone="danger"
      />
    </>
  );
}
