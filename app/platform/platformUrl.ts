import {
  deleteAccountUrl,
  graphqlEndpoint,
  type LoginTarget,
  loginUrl,
  logoutUrl,
  PRODUCTION_ORIGIN,
} from "../../shared/auth/urls";
import { isOrbidenHost } from "../../shared/platformDomain";
import { isWeb } from "./shellKind";

/** The origin of images, files and versions; absolute in every environment. */
export const getPlatformOrigin = (): string => PRODUCTION_ORIGIN;

/** A plain browser on this machine uses the server that served the page. */
export function useRelativeUrls(): boolean {
  if (typeof window === "undefined") return false;
  return isWeb() && ["localhost", "127.0.0.1"].includes(window.location.hostname);
}

/** The origin of the page's requests; empty where they are relative. */
export const getPlatformBaseUrl = (): string => (useRelativeUrls() ? "" : getPlatformOrigin());

/** A page of the platform as this page can reach it. */
export function toReachableUrl(url: string): string {
  if (getPlatformBaseUrl() !== "" || !URL.canParse(url)) return url;
  const { hostname, pathname, search } = new URL(url);
  return isOrbidenHost(hostname) ? pathname + search : url;
}

export const getGraphQLEndpoint = (): string => graphqlEndpoint(getPlatformBaseUrl());
export const getLogoutUrl = (): string => logoutUrl(getPlatformBaseUrl());
export const getDeleteAccountUrl = (uuid: string): string => deleteAccountUrl(getPlatformBaseUrl(), uuid);

export const getLoginUrl = (
  options: { readonly next?: string; readonly target?: LoginTarget } = {},
): string => loginUrl({ origin: getPlatformBaseUrl(), ...options });
