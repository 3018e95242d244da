/** The phone shell's web view serves the device's files under this path. */
const WEB_VIEW_FILES = "/_capacitor_file_";

export const isPhoneFileUrl = (url: string): boolean => url.includes(WEB_VIEW_FILES);

/** Marks the end of the app's data folder in an absolute path. */
const DATA_FOLDERS = ["/Library/NoCloud/", "/Documents/", "/files/"];

function decode(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

/** The absolute path of the file behind a web view URL. */
function devicePath(url: string): string | null {
  const marker = url.indexOf(WEB_VIEW_FILES);
  if (marker >= 0) return url.slice(marker + WEB_VIEW_FILES.length);
  return url.startsWith("file:") && URL.canParse(url) ? new URL(url).pathname : null;
}

/** Resolves a viewer URL or a stored path to a path within the app's data folder. */
export function viewerUrlToDataPath(viewerUrl: string): string | null {
  const url = viewerUrl.trim();
  if (!url.includes("://") && !url.startsWith("/")) return url || null;
  const encoded = devicePath(url);
  if (encoded === null) return null;
  const path = decode(encoded.split("?", 1)[0]);
  const folder = DATA_FOLDERS.find((marker) => path.includes(marker));
  if (folder) return path.slice(path.indexOf(folder) + folder.length);
  const projects = path.indexOf("projects/");
  return projects >= 0 ? path.slice(projects) : path.replace(/^\/+/, "") || null;
}
