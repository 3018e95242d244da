import { isOrbidenHost } from "../platformDomain";

/** Whether a value is an http(s) URL, the only kind that may leave the app or be fetched. */
export function isHttpUrl(url: unknown): url is string {
  if (typeof url !== "string" || !URL.canParse(url)) return false;
  const { protocol } = new URL(url);
  return protocol === "http:" || protocol === "https:";
}

export const LOCAL_PLATFORM_HOSTS = ["localhost", "127.0.0.1"];
/** The local platform finds its other hosts under paths like `/~app/`. */
const SESSION_PATH = /^(?:\/+~[a-z]+)?\/+api\/+auth(?:\/|$)/i;

/**
 * Whether a path is one by which the platform signs people in and out. Content may name it, so no request to it may act
 * for the user.
 */
export function isSessionPath(url: string): boolean {
  const target = new URL(url);
  // A server may decode an escaped slash, and then follow the dots beside it.
  target.pathname = target.pathname.replace(/%([0-9a-f]{2})/gi, (_, code) =>
    String.fromCharCode(Number.parseInt(code, 16)),
  );
  return SESSION_PATH.test(target.pathname);
}

/** Whether a URL that content names may open in a browser. Those by which the platform signs people in and out may not. */
export function mayOpenInBrowser(url: unknown): url is string {
  if (!isHttpUrl(url)) return false;
  const { hostname } = new URL(url);
  const isPlatform = isOrbidenHost(hostname) || LOCAL_PLATFORM_HOSTS.includes(hostname);
  return !isPlatform || !isSessionPath(url);
}
