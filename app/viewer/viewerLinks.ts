/*
 * Decides whether a link in the viewer is ignored, leaves the app, opens a project or can't be
 * followed. The address is classified first, then a downloaded copy is looked for, and only then
 * does the connection matter. Addresses are compared by the short id they contain, and no state is
 * kept between calls.
 */
import type { DownloadedProject } from "../../shared/downloadedProject";
import { uuidToShortId } from "../../shared/shortId";
import {
  extractProjectShortId,
  isUuid,
  orbidenShareUrl,
  parseOrbidenProjectLink,
} from "../screens/data/projectLinks";

export type LinkOutcome =
  | { readonly action: "ignore" }
  | { readonly action: "external"; readonly href: string }
  | {
      readonly action: "open";
      readonly uuid: string;
      readonly sharedUrl: string | undefined;
      readonly downloaded?: DownloadedProject;
    }
  | { readonly action: "unavailable"; readonly reason: "offline" | "unresolved" };

/** What the project itself gives out as its link. Only members can open it before the project is shared. */
export function getProjectPage(projectId: string, sharedUrl: string | undefined): string | undefined {
  // An empty shared address counts as none. An id that isn't a uuid then yields no page at all.
  return sharedUrl || (isUuid(projectId) ? orbidenShareUrl(uuidToShortId(projectId)) : undefined);
}

export function findDownloadedForLink(
  downloads: readonly DownloadedProject[],
  shortId: string,
  uuid: string | null,
): DownloadedProject | undefined {
  // Two separate passes, so a match by shared address wins over a match by uuid that stands
  // earlier in the list.
  return (
    downloads.find(({ sharedUrl = "" }) => extractProjectShortId(sharedUrl) === shortId) ??
    downloads.find((project) => project.uuid === uuid)
  );
}

export function isLinkTo(projectPage: string | undefined, url: URL): boolean {
  const link = parseOrbidenProjectLink(url);
  return link.kind === "project" && link.shortId === extractProjectShortId(projectPage ?? "");
}

/** Decides what a link to anything but the viewed project leads to. */
export function routeViewerLink(
  url: URL,
  downloads: readonly DownloadedProject[],
  isOnline: boolean,
): LinkOutcome {
  const link = parseOrbidenProjectLink(url);
  if (link.kind === "self") return { action: "ignore" };
  if (link.kind === "external") return { action: "external", href: url.href };
  // Comes before the connection check, so that downloaded projects open offline too.
  const downloaded = findDownloadedForLink(downloads, link.shortId, link.uuid);
  if (downloaded)
    return { action: "open", uuid: downloaded.uuid, sharedUrl: downloaded.sharedUrl, downloaded };
  // Tested before `isOnline`: a link without a known uuid is "unresolved" even when offline,
  // because a connection alone wouldn't make it open.
  if (link.uuid === null) return { action: "unavailable", reason: "unresolved" };
  if (!isOnline) return { action: "unavailable", reason: "offline" };
  return { action: "open", uuid: link.uuid, sharedUrl: orbidenShareUrl(link.shortId) };
}
