/*
 * Answers the requests that store, list, measure, remove and serve static files, which lie in
 * areas named by the `domain` parameter. The rules of `staticFileRights` decide on each path, and
 * `platform.staticFiles` does the disk work. A refused change is answered with 403, whereas files
 * that the caller may not see look absent: they are left out of lists, and reading them gives 404.
 * `unzip` is the one handler for uploads that also lets visitors in, so it checks accounts itself
 * instead of through `signedIn`.
 */
import { extname } from "node:path";
import { unzipSync } from "fflate";
import { json, type PlatformRequest, type PlatformResponse, text } from "../http";
import type { Platform } from "../platform";
import { mayAddArFile, mayChange, mayList, mayRead } from "./staticFileRights";

type Handler = (platform: Platform, request: PlatformRequest) => PlatformResponse | Promise<PlatformResponse>;

/**
 * 1 GiB for all entries together, including those that are skipped. Two entries of 600 MiB make
 * 1200 MiB, so the second one ends the unpacking.
 */
const MAX_UNPACKED_BYTES = 1024 ** 3;
/**
 * Keyed by the extension with its dot, as `extname` returns it. Other extensions are served as
 * plain bytes.
 */
const TYPES: Readonly<Record<string, string>> = {
  ".glb": "model/gltf-binary",
  ".usdz": "model/vnd.usdz+zip",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".gif": "image/gif",
};

/**
 * Answers 401 before the handler runs, so the wrapped handlers can count on an account and no body
 * is read in vain.
 */
const signedIn =
  (handler: Handler): Handler =>
  (platform, request) =>
    platform.accountOf(request) === null ? text("Unauthorized", 401) : handler(platform, request);

const query = ({ url }: PlatformRequest, name: string): string => url.searchParams.get(name) ?? "";

const forbidden = (): PlatformResponse => text("Forbidden", 403);

/**
 * Null if the path is missing or isn't text, or if the upload isn't a file; `unzip` and `upload`
 * turn that into status 400.
 */
export async function readUpload(request: PlatformRequest) {
  const form = await request.formData();
  const [filePath, file] = [form.get("filePath"), form.get("upload")];
  if (typeof filePath !== "string" || !(file instanceof Blob)) return null;
  return { filePath, bytes: new Uint8Array(await file.arrayBuffer()) };
}

/** Asks `isWanted` about each file before it is inflated. Null for a damaged or oversized archive. */
function unpack(archive: Uint8Array, isWanted: (name: string) => boolean): Record<string, Uint8Array> | null {
  let total = 0;
  try {
    return unzipSync(archive, {
      filter({ name, size, originalSize }) {
        total += Math.max(size, originalSize); // an uncompressed entry is copied, whatever size it claims
        if (total > MAX_UNPACKED_BYTES) throw new RangeError("The archive is too large");
        return !name.endsWith("/") && isWanted(name);
      },
    });
  } catch {
    return null;
  }
}

/**
 * Visitors of a shared project upload the AR files of their configurations, without an account. A file's name
 * stands for its content, so one that is there already stays, and theirs counts as stored.
 */
export const unzip: Handler = async (platform, request) => {
  const { domain } = request.params;
  const resetsPath = query(request, "resetPath") === "true";
  const sent = await readUpload(request);
  if ((domain !== "ar" || resetsPath) && platform.accountOf(request) === null)
    return text("Unauthorized", 401);
  if (!sent) return text("Bad Request", 400);
  // Emptying a folder needs the right to change the folder itself, whatever the archive holds. The
  // callback below shares this flag: one refused entry refuses the whole archive, and the entries
  // after it are not inflated.
  let isRefused = resetsPath && !mayChange(platform, request, sent.filePath);
  const files = unpack(sent.bytes, (name) => {
    const path = `${sent.filePath}/${name}`;
    if (isRefused) return false;
    if (mayChange(platform, request, path)) return true;
    isRefused = domain !== "ar" || !mayAddArFile(platform, request, path);
    // A file that exists is skipped without refusing the archive, so the sender still gets 200.
    return !isRefused && !platform.staticFiles.isFile(domain, path);
  });
  // Has to come before the check of `files`, so that a caller without the right gets 403 even when
  // the archive is damaged as well.
  if (isRefused) return forbidden();
  if (!files) return text("Bad Request", 400);
  platform.staticFiles.write(domain, sent.filePath, files, resetsPath);
  return json({ filePath: sent.filePath });
};

export const upload = signedIn(async (platform, request) => {
  const sent = await readUpload(request);
  if (!sent) return text("Bad Request", 400);
  if (!mayChange(platform, request, sent.filePath)) return forbidden();
  // The key is the path within the area, without leading slashes: "/p/a.txt" is written as
  // "p/a.txt".
  platform.staticFiles.write(request.params.domain, "", { [sent.filePath.replace(/^\/+/, "")]: sent.bytes });
  return json({ filePath: sent.filePath });
});

/**
 * Checks each file by its full path, so listing the top folder, "", yields only what the account
 * may list.
 */
const listOwnFiles = (platform: Platform, request: PlatformRequest, folder: string) =>
  platform.staticFiles
    .list(request.params.domain, folder)
    .filter(({ name }) => mayList(platform, request, `${folder}/${name}`));

export const sizes = signedIn(async (platform, request) => {
  // A body that isn't JSON becomes null, and is refused like any other value that isn't an array.
  // The sizes keep the order of the names, and files that the account may not list add nothing.
  const names: unknown = await new Response(await request.text()).json().catch(() => null);
  if (!Array.isArray(names)) return text("Bad Request", 400);
  const measure = (name: unknown) =>
    listOwnFiles(platform, request, String(name)).reduce((sum, { size }) => sum + size, 0);
  return json({ sizes: names.map(measure) });
});

export const remove = signedIn((platform, request) => {
  const filePath = query(request, "filePath");
  if (!mayChange(platform, request, filePath)) return forbidden();
  platform.staticFiles.remove(request.params.domain, filePath);
  return json({});
});

export const meta: Handler = (platform, request) => {
  const filePath = query(request, "filePath");
  const exists =
    mayRead(platform, request, filePath) && platform.staticFiles.isFile(request.params.domain, filePath);
  return exists ? json({ filePath }) : text("Not Found", 404);
};

export const list = signedIn((platform, request) =>
  json({ items: listOwnFiles(platform, request, query(request, "subdir")) }),
);

/** Anybody may have uploaded the file, so it never runs as a page of the site. */
export const serveArFile: Handler = (platform, request) => {
  const { path } = request.params;
  const body = mayRead(platform, request, path) ? platform.staticFiles.read("ar", path) : null;
  if (body === null) return text("Not Found", 404);
  // With "no-cache" a browser has to ask again before it reuses a copy, so replaced files and
  // changed rights take effect.
  const headers = {
    "Content-Type": TYPES[extname(path)] ?? "application/octet-stream",
    "Content-Security-Policy": "sandbox",
    "X-Content-Type-Options": "nosniff",
    "Cache-Control": "private, no-cache",
  };
  return { status: 200, headers, body };
};
