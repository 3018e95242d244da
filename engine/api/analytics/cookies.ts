/*
 * Reads cookies by name and works out which one holds the session of the current page.
 */
import { deployment } from "../../core/platform/deployment";

/** A missing cookie reads as an empty string. */
export function readCookies(names: readonly string[]): Record<string, string> {
  const pairs = document.cookie.split(";").map((entry) => entry.split("=").map((piece) => piece.trim()));
  // Entries without `=` are dropped, among them the single empty one that an empty cookie string
  // yields. Of two entries with the same name, the later wins.
  const values = new Map(pairs.filter((pair) => pair.length > 1).map(([name, value]) => [name, value]));
  return Object.fromEntries(names.map((name) => [name, values.get(name) ?? ""]));
}

export const readCookie = (name: string): string => readCookies([name])[name];

/** Sites under other domains name the cookie after their own. */
export function getSessionCookieName(pageUrl: string): string {
  const label = pageUrl.split(".")[1];
  return label === undefined || label === deployment.platformDomain.split(".")[0]
    ? "qelt-sid"
    : `${label}-sid`;
}

export const getSessionId = (): string => readCookie(getSessionCookieName(location.href));
export const getGidCookie = (): string => readCookie("_gid");
