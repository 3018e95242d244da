import { extname } from "node:path";
import { unzipSync } from "fflate";
import { json, type PlatformRequest, type PlatformResponse, text } from "../http";
import type { Platform } from "../platform";
import { isPublic } from "../state/storedProject";

type Handler = (platform: Platform, request: PlatformRequest) => PlatformResponse | Promise<PlatformResponse>;

const MAX_UNPACKED_BYTES = 1024 ** 3;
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

const signedIn =
  (handler: Handler): Handler =>
  (platform, request) =>
    platform.accountOf(request) === null ? text("Unauthorized", 401) : handler(platform, request);

const query = ({ url }: PlatformRequest, name: string): string => url.searchParams.get(name) ?? "";

const segmentsOf = (path: string): string[] => path.toLowerCase().split("/").filter(Boolean); // disks may ignore case

/** A top folder that is named after a project belongs to it. */
const projectOf = ({ library }: Platform, path: string) => library.project(segmentsOf(path)[0] ?? "");

function mayChange(platform: Platform, request: PlatformRequest, path: string): boolean {
  const project = projectOf(platform, path);
  return project === undefined || platform.may(request, project.workspace, "project_update");
}

/** Whoever can open a project may add the AR file of a configuration, but not replace the project's own. */
function mayAddArFile(platform: Platform, request: PlatformRequest, path: string): boolean {
  const project = projectOf(platform, path);
  if (project === undefined) return true;
  const [id, ...rest] = segmentsOf(path);
  const isConfiguration = /^(android|ios)\/[^/]+$/.test(rest.join("/")) && !rest[1].startsWith(`${id}.`);
  return (
    isConfiguration && (isPublic(project.item) || platform.may(request, project.workspace, "project_read"))
  );
}

const forbidden = (): PlatformResponse => text("Forbidden", 403);

export async function readUpload(request: PlatformRequest) {
  const form = await request.formData();
  const [filePath, file] = [form.get("filePath"), form.get("upload")];
  if (typeof filePath !== "string" || !(file instanceof Blob)) return null;
  return { filePath, bytes: new Uint8Array(await file.arrayBuffer()) };
}

/** Null for a damaged or oversized archive. */
function unpack(archive: Uint8Array): Record<string, Uint8Array> | null {
  let total = 0;
  try {
    return unzipSync(archive, {
      filter({ name, originalSize }) {
        total += originalSize;
        if (total > MAX_UNPACKED_BYTES) throw new RangeError("The archive is too large");
        return !name.endsWith("/");
      },
    });
  } catch {
    return null;
  }
}

/** Visitors of a shared project upload the AR files of their configurations, without an account. */
export const unzip: Handler = async (platform, request) => {
  const { domain } = request.params;
  const resetsPath = query(request, "resetPath") === "true";
  const sent = await readUpload(request);
  if ((domain !== "ar" || resetsPath) && platform.accountOf(request) === null)
    return text("Unauthorized", 401);
  const files = sent && unpack(sent.bytes);
  if (!sent || !files) return text("Bad Request", 400);
  const mayWrite = (path: string) =>
    mayChange(platform, request, path) || (domain === "ar" && mayAddArFile(platform, request, path));
  if (resetsPath && !mayChange(platform, request, sent.filePath)) return forbidden();
  if (!Object.keys(files).every((name) => mayWrite(`${sent.filePath}/${name}`))) return forbidden();
  platform.staticFiles.write(domain, sent.filePath, files, resetsPath);
  return json({ filePath: sent.filePath });
};

export const upload = signedIn(async (platform, request) => {
  const sent = await readUpload(request);
  if (!sent) return text("Bad Request", 400);
  if (!mayChange(platform, request, sent.filePath)) return forbidden();
  platform.staticFiles.write(request.params.domain, "", { [sent.filePath.replace(/^\/+/, "")]: sent.bytes });
  return json({ filePath: sent.filePath });
});

export const sizes = signedIn(async ({ staticFiles }, request) => {
  const names: unknown = await new Response(await request.text()).json().catch(() => null);
  if (!Array.isArray(names)) return text("Bad Request", 400);
  const measure = (name: unknown) =>
    staticFiles.list(request.params.domain, String(name)).reduce((sum, { size }) => sum + size, 0);
  return json({ sizes: names.map(measure) });
});

export const remove = signedIn((platform, request) => {
  const filePath = query(request, "filePath");
  if (!mayChange(platform, request, filePath)) return forbidden();
  platform.staticFiles.remove(request.params.domain, filePath);
  return json({});
});

export const meta: Handler = ({ staticFiles }, request) => {
  const filePath = query(request, "filePath");
  return staticFiles.isFile(request.params.domain, filePath) ? json({ filePath }) : text("Not Found", 404);
};

/** AR files are served to anyone who knows their paths, so only a project's members learn them. */
export const list = signedIn((platform, request) => {
  const subdir = query(request, "subdir");
  const items = platform.staticFiles.list(request.params.domain, subdir).filter(({ name }) => {
    const project = projectOf(platform, `${subdir}/${name}`);
    return project === undefined || platform.may(request, project.workspace, "project_read");
  });
  return json({ items });
});

/** Anybody may have uploaded the file, so it never runs as a page of the site. */
export const serveArFile: Handler = ({ staticFiles }, { params: { path } }) => {
  const body = staticFiles.read("ar", path);
  if (body === null) return text("Not Found", 404);
  const headers = {
    "Content-Type": TYPES[extname(path)] ?? "application/octet-stream",
    "Content-Security-Policy": "sandbox",
    "X-Content-Type-Options": "nosniff",
    "Cache-Control": "no-cache",
  };
  return { status: 200, headers, body };
};
