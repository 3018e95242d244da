/*
 * Sorts a link into a project on the platform, a page of this app or anything else, and doesn't
 * throw on text that is no URL. On a platform host the path is tried first, then the "model"
 * parameter; a link that yields neither goes on to the comparison of origins.
 */
import { isOrbidenHost, PLATFORM_DOMAIN } from "../../../shared/platformDomain";
import { shortIdToUuid, uuidToShortId } from "../../../shared/shortId";

/**
 * Anchored to the start of the path, so "/blog/p/abc" doesn't match. The id ends at the first
 * character that is no letter or digit, so "/p/abc)." gives "abc".
 */
const PROJECT_PATH = /^\/p\/([0-9A-Za-z]+)/;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export const isUuid = (text: string): boolean => UUID.test(text);

export const orbidenShareUrl = (shortId: string): string => `https://app.${PLATFORM_DOMAIN}/p/${shortId}`;

export function extractProjectShortId(url: string | URL): string | null {
  if (!URL.canParse(url)) return null;
  return PROJECT_PATH.exec(new URL(url).pathname)?.[1] ?? null;
}

export type OrbidenProjectLink =
  | { readonly kind: "project"; readonly shortId: string; readonly uuid: string | null }
  /** A page of this app. */
  | { readonly kind: "self" }
  | { readonly kind: "external" };

/** The destination of a link inside a viewed project. */
export function parseOrbidenProjectLink(
  link: string | URL,
  ownOrigin = typeof window === "undefined" ? undefined : window.location.origin,
): OrbidenProjectLink {
  if (!URL.canParse(link)) return { kind: "external" };
  const { hostname, searchParams, origin } = new URL(link);
  if (isOrbidenHost(hostname)) {
    const shortId = extractProjectShortId(link);
    // An id that can't be converted still makes a project link, with a null uuid that callers must
    // handle.
    if (shortId !== null) return { kind: "project", shortId, uuid: shortIdToUuid(shortId) };
    const model = searchParams.get("model")?.toLowerCase() ?? "";
    if (isUuid(model)) return { kind: "project", shortId: uuidToShortId(model), uuid: model };
  }
  // Pages loaded from files have the origin "null".
  return { kind: ownOrigin && ownOrigin !== "null" && origin === ownOrigin ? "self" : "external" };
}
