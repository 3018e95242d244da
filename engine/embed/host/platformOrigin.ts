import { PRODUCTION_ORIGIN } from "../../../shared/auth/urls";
import { isOrbidenHost } from "../../../shared/platformDomain";
import { LOCAL_PLATFORM_HOSTS } from "../../../shared/url/external";

/** The platform that served the script of a URL, or production for the copy of it that a shop serves itself. */
export function findPlatformOrigin(scriptUrl: string): string {
  const { hostname, origin } = new URL(scriptUrl);
  return isOrbidenHost(hostname) || LOCAL_PLATFORM_HOSTS.includes(hostname) ? origin : PRODUCTION_ORIGIN;
}

/** Where the host page, which is on another site, finds its projects. */
export const PLATFORM_ORIGIN = findPlatformOrigin(import.meta.url);
