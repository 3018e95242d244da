import { errorMessage } from "./errorMessage";

// Only the message of an error reaches the page from the host, so downloads are told apart by it.
export const DOWNLOAD_FAILED = "Download failed";
export const BINARY_FAILED = "Failed to fetch binary";
export const TOO_LARGE = "too large to download";
export const REPLACED_FILE = "one of its files was replaced";

const HTTP_STATUS = new RegExp(`\\b(?:${DOWNLOAD_FAILED}|${BINARY_FAILED}):\\s*(\\d{3})\\b`, "i");
const ANYWHERE = new RegExp(`\\b(?:ENOSPC|EDQUOT)\\b|no space left|${TOO_LARGE}|${REPLACED_FILE}`, "i");

/** The HTTP status in a download's error message, which the bridge may have prefixed. */
export function parseArchiveDownloadHttpStatus(error: unknown): number | null {
  const match = HTTP_STATUS.exec(errorMessage(error));
  return match ? Number(match[1]) : null;
}

/**
 * Whether no other URL is tried: the disk is full, the project goes beyond what a download may take, or its author may
 * be guessing what a file of the viewer's holds.
 */
export const failsAnywhere = (error: unknown): boolean => ANYWHERE.test(String(error));
