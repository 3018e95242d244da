import { parseJson } from "../../shared/parseJson";
import { PLATFORM_DOMAIN } from "../../shared/platformDomain";
import { isRecord } from "../../shared/qelt3/ids";
import { MEMBERS_PROJECT_PATH, PUBLIC_PROJECT_PATH } from "../../shared/url/projectPaths";
import { getPlatformOrigin } from "../platform/platformUrl";

const SHARE_ORIGIN = `https://app.${PLATFORM_DOMAIN}`;

const DOMAIN_PATTERN = PLATFORM_DOMAIN.replaceAll(".", "\\.");
/** Matches the platform's web host; the group captures the environment label and its dot. */
const ENVIRONMENT_HOST = new RegExp(`^www\\.([a-z0-9-]+\\.)${DOMAIN_PATTERN}$`);
const PUBLIC_CDN_URL = new RegExp(`//public\\.(?:[a-z0-9-]+\\.)?${DOMAIN_PATTERN}/shared_project/`, "i");

/** A project's author chooses these, and each may take its time to fail. */
const MAX_FILE_URLS = 10;

/** The properties of a file entry that most likely hold its URL. */
const PREFERRED_MEMBERS = ["qelt3", "download", "source", "original", "url"];

const CLOUD_STORAGE = [
  "blob.core.windows.net",
  ".amazonaws.com",
  "cloudfront.net",
  "storage.googleapis.com",
  "/qelt-resources/",
];
const SIGNATURES = ["x-amz-", "sig=", "signature=", "token=", "se="];

/** Published projects are also served by a public host, which needs no session. */
export function publicCdnSharedProjectUrl(origin: string, sharedProjectId: string): string | null {
  if (!URL.canParse(origin)) return null;
  const { hostname } = new URL(origin);
  const isProduction = [`www.${PLATFORM_DOMAIN}`, `app.${PLATFORM_DOMAIN}`, PLATFORM_DOMAIN].includes(
    hostname,
  );
  const environment = isProduction ? "" : ENVIRONMENT_HOST.exec(hostname)?.[1];
  if (environment === undefined) return null;
  return `https://public.${environment}${PLATFORM_DOMAIN}/shared_project/${sharedProjectId}`;
}

/** Collects all http(s) URLs in a value recursively, preferred properties first. */
function collectUrlCandidates(value: unknown): string[] {
  if (typeof value === "string") return /^https?:\/\//i.test(value) ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(collectUrlCandidates);
  if (!isRecord(value)) return [];
  const others = Object.keys(value).filter((member) => !PREFERRED_MEMBERS.includes(member));
  return [...PREFERRED_MEMBERS, ...others].flatMap((member) => collectUrlCandidates(value[member]));
}

function isLikelyProjectArchiveUrl(candidate: string): boolean {
  const url = candidate.toLowerCase();
  if (["/sharedproject/", "/shared_project/", "/download"].some((part) => url.includes(part))) return true;
  if (url.endsWith(".qelt3") || url.endsWith(".zip")) return true;
  if (!CLOUD_STORAGE.some((part) => url.includes(part))) return false;
  const query = url.includes("?") ? url.slice(url.indexOf("?")) : "";
  return url.includes(".qelt3?") || SIGNATURES.some((part) => query.includes(part));
}

/** The candidate URLs of a project's archive, the most likely first. */
export function getDownloadCandidates(
  sharedProjectId?: string | null,
  fileUrls?: unknown,
  sharedUrl?: string | null,
): string[] {
  const primary: string[] = [];
  const secondary: string[] = [];
  if (sharedProjectId) {
    const origin = getPlatformOrigin();
    const onEachHost = (path: string) => [origin + path, SHARE_ORIGIN + path];
    const publicUrl = publicCdnSharedProjectUrl(origin, sharedProjectId);
    if (publicUrl) primary.push(publicUrl);
    primary.push(...onEachHost(PUBLIC_PROJECT_PATH + sharedProjectId));
    secondary.push(
      ...onEachHost(`${PUBLIC_PROJECT_PATH}${sharedProjectId}/download`),
      ...onEachHost(MEMBERS_PROJECT_PATH + sharedProjectId),
      ...onEachHost(`${MEMBERS_PROJECT_PATH}${sharedProjectId}/download`),
    );
  }
  if (sharedUrl) {
    secondary.push(`${sharedUrl}/download`);
    if (URL.canParse(sharedUrl)) secondary.push(new URL("download", sharedUrl).href);
  }
  const parsed = typeof fileUrls === "string" ? parseJson(fileUrls) : undefined;
  const files = new Set(collectUrlCandidates([fileUrls, parsed]).filter(isLikelyProjectArchiveUrl));
  return [...new Set([...primary, ...secondary, ...[...files].slice(0, MAX_FILE_URLS)])];
}

/** The candidate URLs of a project's published JSON, which stored archives are compared with. */
export function getSharedProjectSnapshotCandidates(sharedProjectId?: string | null): string[] {
  return getDownloadCandidates(sharedProjectId).filter((candidate) => {
    const url = candidate.toLowerCase();
    if (url.includes("/download")) return false;
    return url.includes("/public/shared_project/") || PUBLIC_CDN_URL.test(url);
  });
}
