import type { ProjectListItem } from "./queries";

/** What the viewer is told of a project; for everything absent it asks the downloaded record. */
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
  /** Where Back leads. */
  readonly workspaceId?: string;
  readonly folderId?: string;
  /** A stored picture, known for downloads only. */
  readonly arXrButtonImage?: string;
  /** Back leads to the downloads instead. */
  readonly source?: "downloads";
}
