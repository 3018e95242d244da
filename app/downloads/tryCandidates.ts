import { failsAnywhere, parseArchiveDownloadHttpStatus } from "../../shared/downloadErrors";
import { PLATFORM_DOMAIN } from "../../shared/platformDomain";
import { isCancellation } from "./cancelDownloads";

/** The path of a platform URL; all platform hosts respond to a path alike. */
function orbidenApiPathname(url: string): string | null {
  if (!URL.canParse(url)) return null;
  const { hostname, pathname } = new URL(url);
  return hostname.endsWith(`.${PLATFORM_DOMAIN}`) ? pathname : null;
}

/**
 * Tries the URLs in order until one yields an archive. A path that failed with a server error is skipped on the
 * platform's other hosts.
 */
export async function downloadFirstSuccessfulCandidate(
  candidates: readonly string[],
  attempt: (candidate: string) => Promise<string>,
): Promise<{ readonly localPath: string; readonly candidate: string }> {
  const failedPaths = new Set<string>();
  let failure: unknown;
  for (const candidate of candidates) {
    const path = orbidenApiPathname(candidate);
    if (path !== null && failedPaths.has(path)) continue;
    try {
      return { localPath: await attempt(candidate), candidate };
    } catch (error) {
      if (isCancellation(error) || failsAnywhere(error)) throw error;
      const status = parseArchiveDownloadHttpStatus(error);
      // Not every project is found at every URL, so that says nothing about why another URL has failed.
      if (status !== 404 || failure === undefined) failure = error;
      if (path !== null && (status ?? 0) >= 500) failedPaths.add(path);
    }
  }
  throw failure ?? new Error("No download candidates succeeded");
}
