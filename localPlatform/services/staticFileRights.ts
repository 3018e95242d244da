/** A top folder of static files belongs to the project that it is named after, and "profile/<id>" to that account. */
import type { PlatformRequest } from "../http";
import type { Platform } from "../platform";
import type { Workspace } from "../sample/workspaces";
import { isPublic, type StoredProject } from "../state/storedProject";

export type StaticRight = (platform: Platform, request: PlatformRequest, path: string) => boolean;

const CONFIGURATION_FILE = /^(?:android\/([\w-]+)_\w+\.glb|ios\/([\w-]+)_\w+\.usdz)$/;

function parse({ library }: Platform, path: string) {
  const [top = "", ...rest] = path.toLowerCase().split("/").filter(Boolean); // disks may ignore case
  return { top, rest, found: library.project(top) };
}

export function mayOpen(
  platform: Platform,
  request: PlatformRequest,
  { item, workspace }: { readonly item: StoredProject; readonly workspace: Workspace },
): boolean {
  return isPublic(item) || platform.may(request, workspace, "project_read");
}

const ownerWith =
  (permission: "project_read" | "project_update"): StaticRight =>
  (platform, request, path) => {
    const { top, rest, found } = parse(platform, path);
    if (found) return platform.may(request, found.workspace, permission);
    return top === "profile" && rest.length > 0 && rest[0] === platform.accountOf(request)?.id;
  };

export const mayList = ownerWith("project_read");
export const mayChange = ownerWith("project_update");

/** The image of the AR button is open to all, since the phone app shows it without the session's cookie. */
export const mayRead: StaticRight = (platform, request, path) => {
  const { rest, found } = parse(platform, path);
  if (!found) return mayList(platform, request, path);
  return rest[0] === "arbutton" || mayOpen(platform, request, found);
};

/** Whoever can open a project may add the AR file of a configuration of one of its publications. */
export const mayAddArFile: StaticRight = (platform, request, path) => {
  const { rest, found } = parse(platform, path);
  const [, android, ios] = CONFIGURATION_FILE.exec(rest.join("/")) ?? [];
  return found?.item.published.includes(android ?? ios) === true && mayOpen(platform, request, found);
};
