/** One project kept for offline use. Absent fields are not stored. */
export interface DownloadedProject {
  /** The platform's project id; the registry's key, and the name of the archive file. */
  uuid: string;
  name: string;
  workspaceId?: string;
  folderId?: string;
  sharedUrl?: string;
  /** The shared version that the archive was made from. */
  sharedProjectId?: string;
  thumbnailUrl?: string;
  localFilePath?: string;
  remoteVersion?: string;
  localVersion?: string;
  downloadedAt?: string;
  arEnabled?: boolean;
  arAllowScaling?: boolean;
  arSceneScale?: number;
  /** A data URL when the picture could be fetched, else the reference of the project's settings. */
  arButtonImage?: string;
  arButtonWidth?: unknown;
  arButtonAlignment?: unknown;
  arButtonPadding?: unknown;
  arXrButtonImage?: string;
  arEnableXr?: boolean;
  /** Whether AR was prepared to work without a network; absent when nobody tried. */
  arOfflineReady?: boolean;
}
