/** The platform's folders of project data. */
export const PUBLIC_PROJECT_PATH = "/api/qelt-resources/v1/public/shared_project/";
export const MEMBERS_PROJECT_PATH = "/api/qelt-resources/v1/sharedProject/";
export const BINARY_PATH = "/api/qelt-repo/v2/binary/";
const SHARE_PATH = "/p/";

const DATA_PATHS = [PUBLIC_PROJECT_PATH, MEMBERS_PROJECT_PATH, BINARY_PATH, SHARE_PATH];

/**
 * Whether a URL of the platform leads to project data. A project's author can name any other one too, and a signed-in
 * request to it may end or replace the session.
 */
export function isProjectDataPath({ pathname }: URL): boolean {
  // A server may decode an escaped slash, and then follow the dots beside it.
  return DATA_PATHS.some((path) => pathname.startsWith(path)) && !/%(?:2f|5c)/i.test(pathname);
}
