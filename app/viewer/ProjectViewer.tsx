import { ArrowLeft, Box } from "lucide-react";
import { useLocation, useParams } from "react-router";
import { useDownloads } from "../downloads/useDownloads";
import { TitleBar } from "../screens/layout/TitleBar";
import { useEdgeSwipeBack } from "../screens/layout/useEdgeSwipeBack";
import { useNavigationDirection } from "../screens/navigationDirection";
import type { ViewerNavState } from "../screens/viewerNavState";
import { FadeInImage } from "../ui/FadeInImage";
import { IconButton } from "../ui/IconButton";
import styles from "./ProjectViewer.module.css";

/** Where the user came from. */
function parentOf({ source, workspaceId, folderId }: ViewerNavState): string {
  if (source === "downloads") return "/downloads";
  if (!workspaceId) return "/";
  return folderId ? `/workspace/${workspaceId}/folder/${folderId}` : `/workspace/${workspaceId}`;
}

/** Fills the window with one project: its name and thumbnail, as this build has no 3D viewer. */
export default function ProjectViewer() {
  const { projectId = "" } = useParams();
  const state = (useLocation().state ?? {}) as ViewerNavState;
  const downloaded = useDownloads().getDownloaded(projectId);
  const { navigateBack } = useNavigationDirection();
  const name = state.name ?? downloaded?.name ?? "Project";
  const goBack = () =>
    navigateBack(
      parentOf({
        source: state.source,
        workspaceId: state.workspaceId ?? downloaded?.workspaceId,
        folderId: state.folderId ?? downloaded?.folderId,
      }),
    );
  const { touchHandlers } = useEdgeSwipeBack(goBack);
  return (
    <div className={styles.screen} {...touchHandlers}>
      <TitleBar />
      <header className={styles.header}>
        <IconButton label="Back" onClick={goBack}>
          <ArrowLeft />
        </IconButton>
        <h1>{name}</h1>
      </header>
      <main className={styles.project}>
        <div className={styles.thumbnail}>
          <FadeInImage src={state.thumbnail ?? downloaded?.thumbnailUrl} fallback={<Box />} />
        </div>
        <p>This build has no 3D viewer yet.</p>
      </main>
    </div>
  );
}
