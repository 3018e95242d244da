/*
 * Serves the stored projects and the engine's assets to the page under two schemes of their own,
 * and redirects the file URLs by which the engine asks for its assets. A request's URL becomes a
 * relative path, which must resolve inside the one folder of its scheme before the disk is looked
 * at. Answers name the file by its path instead of holding its contents. Refused and missing paths
 * are written to the boot log.
 */
import { constants, existsSync } from "node:fs";
import { access, stat } from "node:fs/promises";
import { basename, extname, resolve, sep } from "node:path";
import type { BootLog } from "../bootLog";
import { isProjectFileExtension } from "../lib/constants";
import type { UserData } from "../lib/userData";
import type { SchemeResponse, ShellSession } from "../shell/hostShell";

const PROJECT_SCHEME = "local-qelt3";
const ASSET_SCHEME = "zintara-asset";

const FORBIDDEN: SchemeResponse = { status: 403, body: "Forbidden" };
const NOT_FOUND: SchemeResponse = { status: 404, body: "Not Found" };

/** Call before the shell is ready. */
export function registerPrivilegedSchemes(session: ShellSession): void {
  session.declarePrivilegedSchemes([PROJECT_SCHEME, ASSET_SCHEME]);
}

/** Lets the page read stored project files and the engine's assets, and nothing else of the disk. */
export function registerRendererAssetProtocols(
  session: ShellSession,
  options: { readonly userData: UserData; readonly assetsDir: string; readonly bootLog: BootLog },
): void {
  const { userData, assetsDir, bootLog } = options;
  session.handleScheme(PROJECT_SCHEME, (url) => serveProject(url, userData, bootLog));
  // A handler returns a promise, and async also turns an exception of the synchronous serveAsset
  // into a rejection.
  session.handleScheme(ASSET_SCHEME, async (url) => serveAsset(url, assetsDir, bootLog));
  session.onBeforeRequest((url) => {
    const assetPath = getZintaraRelativePathFromFileUrl(url);
    return assetPath === null ? null : `${ASSET_SCHEME}:///${assetPath}`;
  });
}

async function serveProject(url: string, userData: UserData, bootLog: BootLog): Promise<SchemeResponse> {
  const name = requestedPath(url).replace(/^projects\/+/, "");
  // Projects lie directly in their folder, so a name with a folder left in it, such as
  // "x/a.qelt3", is refused.
  const isAccepted = name === basename(name) && isProjectFileExtension(extname(name).toLowerCase());
  const path = isAccepted ? resolveWithin(userData.getProjectDir(), name) : null;
  if (path === null) {
    bootLog("[local-qelt3] refused an unsafe request path");
    return FORBIDDEN;
  }
  if (!existsSync(path)) {
    bootLog("[local-qelt3] requested project is missing");
    return NOT_FOUND;
  }
  // A folder exists too, and a file may be unreadable. Both are found here, while the status can
  // still tell, because the answer carries only the path.
  try {
    await access(path, constants.R_OK);
    if (!(await stat(path)).isFile()) throw new Error("not a file");
  } catch (error) {
    bootLog(`[local-qelt3] file read failed: ${(error as Error).message}`);
    return { status: 500, body: "Local file fetch failed" };
  }
  // Without no-store, the page could get a cached archive after the project was replaced or
  // deleted.
  const headers = { "Content-Type": "application/octet-stream", "Cache-Control": "no-store" };
  return { status: 200, headers, body: { file: path } };
}

function serveAsset(url: string, assetsDir: string, bootLog: BootLog): SchemeResponse {
  const relativePath = requestedPath(url);
  const path = resolveWithin(assetsDir, relativePath);
  if (path === null) {
    bootLog("[zintara-asset] refused an unsafe request path");
    return FORBIDDEN;
  }
  if (!existsSync(path)) {
    bootLog(`zintara asset missing: ${relativePath}`);
    return NOT_FOUND;
  }
  return { status: 200, body: { file: path } };
}

/** The first path segment may be parsed as the URL's host. */
function requestedPath(url: string): string {
  const { host, pathname } = new URL(url);
  return (host + pathname).replace(/^\/+/, "");
}

/** Resolves a path inside a folder; null if it escapes the folder or is malformed. */
export function resolveWithin(rootDir: string, relPath: string): string | null {
  // An empty path would resolve to the folder itself. A backslash separates folders on Windows
  // only, so it is refused everywhere.
  if (relPath === "" || /[\\\0]/.test(relPath)) return null;
  const root = resolve(rootDir);
  const path = resolve(root, relPath);
  // The separator keeps out siblings: "/assets2/c" starts with "/assets", but not with "/assets/".
  return path === root || path.startsWith(root + sep) ? path : null;
}

/** The asset path of a root-absolute `file:` URL below "/zintara/"; null for other URLs. */
export function getZintaraRelativePathFromFileUrl(rawUrl: string): string | null {
  try {
    const { protocol, pathname } = new URL(rawUrl);
    if (protocol !== "file:") return null;
    // An incomplete escape throws here and ends as null, as does a malformed URL above.
    const path = decodeURIComponent(pathname).replaceAll("\\", "/");
    // On Windows a root-absolute URL gets the drive of the page, so /C:/zintara/a counts like
    // /zintara/a. Something must follow the folder, which itself has no asset path.
    return /^\/(?:[a-zA-Z]:\/)?zintara\/(.+)$/s.exec(path)?.[1] ?? null;
  } catch {
    return null;
  }
}
