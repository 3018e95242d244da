import { QELT_ENV } from "../settings/projectDefaults";
import { getCurrentEnvironment, isProductionLikeEnvironment } from "./cloud";
import { deployment } from "./deployment";

export const isContentDeliveryUrl = (url: string | undefined): url is string =>
  url?.includes("cloudfront") ?? false;

/** Where the content-delivery service keeps the binary of a hash. */
export function getUrlOfHash(hash: string): string {
  if (hash.length < 6) throw new Error(`Invalid hash for object. "${hash}" is too short.`);
  const { production, other } = deployment.contentDeliveryHosts;
  const host = isProductionLikeEnvironment(QELT_ENV || getCurrentEnvironment()) ? production : other;
  return `${host}/${hash.slice(0, 2)}/${hash.slice(2, 4)}/${hash.slice(4, 6)}/${hash}`;
}

/** The URL of an environment's thumbnail, which is stored as a URL or a hash; otherwise an empty string. */
export function getEnvironmentThumbnailLink(thumbnailName: string | undefined): string {
  if (isContentDeliveryUrl(thumbnailName)) return thumbnailName;
  return thumbnailName && /^[0-9a-f]{40}$/i.test(thumbnailName) ? getUrlOfHash(thumbnailName) : "";
}
