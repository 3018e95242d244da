import { errorMessage } from "../../shared/errorMessage";
import { PLATFORM_DOMAIN } from "../../shared/platformDomain";
import { isCancellation } from "./cancelDownloads";

/** The HTTP status in a download's error message, which the bridge may have prefixed. */
export function parseArchiveDownloadHttpStatus(error: unknown): number | null {
  const message = errorMessage(error);
  const match = /\b(?:Download failed|Failed to fetch binary):\s*(\d{3})\b/i.exec(message);
  return match ? Number(match[1]) : null;
}

/** The path of a platform URL; all platform hosts respond to a path alike. */
function orbidenApiPathname(url: string): string | null {
  if (!URL.canParse(url)) return null;
  const { hostname, pathname } = new URL(url);
  return hostname.endsWith(`.${PLATFORM_DOMAIN}`) ? pathname : null;
}

/** Whether the disk is full, or the project itself goes beyond what a download may take. */
const failsAnywhere = (error: unknown): boolean =>
  /\b(?:ENOSPC|EDQUOT)\b|no space left|too large to download|due to timeout/i.test(String(error));

/**
 * Tries the URLs in order until one yields an archive. A path that failed with a server error is skipped on the
 * platform's other hosts.
 */
export async function downloadFirstSuccessfulCandidate(
  candidates: readonly string[],
  attempt: (candidate: string) => Promise<string>,
): Promise<{ readonly localPath: string; readonly candidate: string }> {
  const failedPaths = new Set<string>();
  let lastError: unknown = new Error("No download candidates succeeded");
  for (const candidate of candidates) {
    const path = orbidenApiPathname(candidate);
    if (path !== null && failedPaths.has(path)) continue;
    try {
      return { localPath: await attempt(candidate), candidate };
    } catch (error) {
      if (isCancellation(error) || failsAnywhere(error)) throw error;
      lastError = error;
      if (path !== null && (parseArchiveDownloadHttpStatus(error) ?? 0) >= 500) failedPaths.add(path);
    }
  }
  throw lastError;
}
