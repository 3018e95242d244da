/*
 * Derives the label, icon and availability of a project's download button from the download hook.
 * findDownloadState returns a key of DOWNLOAD_STATES, so the two stay in step by type.
 */
import { Check, Download, RefreshCw } from "lucide-react";
import type { useDownloads } from "../../downloads/useDownloads";
import { Spinner } from "../../ui/feedback/Spinner";
import type { ProjectListItem } from "../data/queries";

/** The looks of a project's download button. */
export const DOWNLOAD_STATES = {
  downloading: { label: "Downloading…", icon: <Spinner />, isEnabled: false },
  outdated: { label: "Update download", icon: <RefreshCw />, isEnabled: true },
  downloaded: { label: "Already downloaded", icon: <Check />, isEnabled: false },
  absent: { label: "Download project", icon: <Download />, isEnabled: true },
};

export function findDownloadState(
  downloads: ReturnType<typeof useDownloads>,
  { id, sharedProjectId, sharedVersion }: Pick<ProjectListItem, "id" | "sharedProjectId" | "sharedVersion">,
): keyof typeof DOWNLOAD_STATES {
  // The order matters: an update in progress can also count as outdated, and must keep the button
  // disabled.
  if (downloads.isDownloading(id)) return "downloading";
  // Tested before isDownloaded, which would otherwise give an outdated copy the disabled "Already
  // downloaded" button.
  if (downloads.hasUpdate(id, sharedProjectId, sharedVersion)) return "outdated";
  return downloads.isDownloaded(id) ? "downloaded" : "absent";
}
