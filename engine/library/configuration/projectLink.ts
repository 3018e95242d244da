import { uuidToUuidBase62 } from "../../core/uuid";

const EDITOR_PATH = "kavrel";
const LOCAL_HOSTS = ["localhost", "127.0.0.1", "[::1]"];
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** The project's public page: the page itself without its query, unless that is the editor. Empty without a page. */
export function getProjectDirectLink(): string {
  if (!globalThis.location) return "";
  const { origin, hostname, pathname, search } = globalThis.location;
  if (pathname.includes(EDITOR_PATH) && !LOCAL_HOSTS.includes(hostname)) {
    const id = new URLSearchParams(search).get("model") ?? "";
    if (UUID.test(id)) return `${origin}/p/${uuidToUuidBase62(id)}`;
    console.warn("getProjectDirectLink: Missing project UUID");
  }
  return origin + pathname;
}
