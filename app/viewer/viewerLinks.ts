import type { DownloadedProject } from "../../shared/downloadedProject";
import {
  extractProjectShortId,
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

export function findDownloadedForLink(
  downloads: readonly DownloadedProject[],
  shortId: string,
  uuid: string | null,
): DownloadedProject | undefined {
  return (
    downloads.find(({ sharedUrl = "" }) => extractProjectShortId(sharedUrl) === shortId) ??
    downloads.find((project) => project.uuid === uuid)
  );
}

/** Decides what a link of the viewed project leads to. */
export function routeViewerLink(
  url: URL,
  downloads: readonly DownloadedProject[],
  isOnline: boolean,
): LinkOutcome {
  const link = parseOrbidenProjectLink(url);
  if (link.kind === "self") return { action: "ignore" };
  if (link.kind === "external") return { action: "external", href: url.href };
  const downloaded = findDownloadedForLink(downloads, link.shortId, link.uuid);
  if (downloaded)
    return { action: "open", uuid: downloaded.uuid, sharedUrl: downloaded.sharedUrl, downloaded };
  if (link.uuid === null) return { action: "unavailable", reason: "unresolved" };
  if (!isOnline) return { action: "unavailable", reason: "offline" };
  return { action: "open", uuid: link.uuid, sharedUrl: orbidenShareUrl(link.shortId) };
}
