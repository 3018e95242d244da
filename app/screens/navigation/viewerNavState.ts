import type { DownloadedProject } from "../../../shared/downloadedProject";
import type { ProjectListItem } from "../data/queries";

/** The project data passed to the viewer; absent fields come from the download's registry entry. */
export interface ViewerNavState
  extends Partial<
    Pick<
      ProjectListItem,
      | "sharedUrl"
      | "name"
      | "thumbnail"
      | "sharedProjectId"
      | "sharedVersion"
      | "arEnabled"
      | "arAllowScaling"
      | "arSceneScale"
      | "arButtonImage"
      | "arButtonWidth"
    >
  > {
  /** The destination of Back. */
  readonly workspaceId?: string;
  readonly folderId?: string;
  /** A stored image, available for downloads only. */
  readonly arXrButtonImage?: string;
  /** Back goes to the downloads, or to the workspace and its search results, instead. */
  readonly source?: "downloads" | "search";
  /** Another project's link led here. */
  readonly isLinked?: boolean;
}

export function navStateOfDownload(project: DownloadedProject): ViewerNavState {
  const { sharedUrl, sharedProjectId, name, workspaceId, folderId, thumbnailUrl: thumbnail } = project;
  const { arEnabled, arAllowScaling, arSceneScale, arButtonImage, arXrButtonImage } = project;
  return {
    ...{ sharedUrl, sharedProjectId, name, workspaceId, folderId, thumbnail },
    ...{ arEnabled, arAllowScaling, arSceneScale, arButtonImage, arXrButtonImage },
    arButtonWidth: project.arButtonWidth as number | undefined, // as it was stored
  };
}
