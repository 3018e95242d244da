import type { ProjectListItem } from "./queries";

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
  /** Back goes to the downloads instead. */
  readonly source?: "downloads";
}
