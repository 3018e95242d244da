import { isRecord } from "./qelt3/ids";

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
  /** A data URL of the image at `thumbnailUrl`, to show without a network. */
  thumbnailImage?: string;
  localFilePath?: string;
  remoteVersion?: string;
  localVersion?: string;
  downloadedAt?: string;
  arEnabled?: boolean;
  arAllowScaling?: boolean;
  arSceneScale?: number;
  /** A data URL when the image could be fetched, else the reference of the project's settings. */
  arButtonImage?: string;
  arButtonWidth?: unknown;
  arButtonAlignment?: unknown;
  arButtonPadding?: unknown;
  arXrButtonImage?: string;
  arEnableXr?: boolean;
  /** Whether AR was prepared to work without a network; absent if that wasn't attempted. */
  arOfflineReady?: boolean;
}

const FIELD_TYPES: Readonly<Record<string, string>> = {
  uuid: "string",
  name: "string",
  workspaceId: "string",
  folderId: "string",
  sharedUrl: "string",
  sharedProjectId: "string",
  thumbnailUrl: "string",
  thumbnailImage: "string",
  localFilePath: "string",
  remoteVersion: "string",
  localVersion: "string",
  downloadedAt: "string",
  arEnabled: "boolean",
  arAllowScaling: "boolean",
  arSceneScale: "number",
  arButtonImage: "string",
  arButtonWidth: "any",
  arButtonAlignment: "any",
  arButtonPadding: "any",
  arXrButtonImage: "string",
  arEnableXr: "boolean",
  arOfflineReady: "boolean",
} satisfies Record<keyof DownloadedProject, string>;

function hasDeclaredType([field, value]: [string, unknown]): boolean {
  const type = FIELD_TYPES[field] ?? "any";
  return type === "any" || typeof value === type;
}

/** Makes stored records safe to display: drops fields of the wrong type, and records without an id. */
export function sanitizeDownloadedProjects(stored: readonly unknown[]): DownloadedProject[] {
  return stored.filter(isRecord).flatMap((record) => {
    const fields: Partial<DownloadedProject> = Object.fromEntries(
      Object.entries(record).filter(hasDeclaredType),
    );
    const { uuid, name = "Project" } = fields;
    return uuid === undefined ? [] : [{ ...fields, uuid, name }];
  });
}
