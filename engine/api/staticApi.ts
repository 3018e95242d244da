import type { Cloud } from "../core/platform/cloud";
import { ClientApi } from "./clientApi";
import { fetchRequest, fetchResult, qeltFetch } from "./qeltFetch";

const API_URL = "/api/qelt-static/v2";
const MEBIBYTE = 1024 * 1024;
export const MAX_IMAGE_FILE_SIZE = 30 * MEBIBYTE;
export const ALLOWED_IMAGE_FORMATS = ["jpg", "jpeg", "png", "gif", "svg+xml"];
const PROFILE_IMAGE = { size: "150x150", format: "png" };

/** A storage area of the service. */
export type StaticDomain = "viewer" | "ar" | "user";

export interface StaticUnzipResult {
  /** The request's path and query, unless the service names another. */
  readonly url: string;
  /** Without a leading slash. */
  readonly filePath: string;
}

/** The reasons why an image would be refused. */
export function validateImage({ type, size }: Pick<Blob, "type" | "size">): string[] {
  const format = type.replace("image/", "");
  const errors: string[] = [];
  if (!ALLOWED_IMAGE_FORMATS.includes(format)) errors.push(`Image type ${format} is not supported`);
  if (size > MAX_IMAGE_FILE_SIZE)
    errors.push(`Maximum file size is ${Math.round(MAX_IMAGE_FILE_SIZE / MEBIBYTE)} MB`);
  return errors;
}

function toForm(fields: Readonly<Record<string, string | Blob>>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return form;
}

const logAndUse =
  <T>(message: string, fallback: T) =>
  (error: unknown): T => {
    console.error(message, error);
    return fallback;
  };

/** Has the service unpack an archive into a folder, which `resetPath` empties first. */
export async function unzipFile(
  filePath: string,
  zip: Blob,
  domain: StaticDomain,
  resetPath: boolean,
  cloud?: Cloud,
): Promise<StaticUnzipResult> {
  const url = `${API_URL}/${domain}/unzip?resetPath=${resetPath}`;
  const form = toForm({ filePath });
  form.append("upload", zip, filePath);
  try {
    const result = await fetchResult<{ filePath?: string }>(
      await qeltFetch(url, fetchRequest("POST", form), cloud),
    );
    if (typeof result.filePath !== "string") throw new Error("static upload returned no file path");
    return { url, ...result, filePath: result.filePath.replace(/^\//, "") };
  } catch (cause) {
    console.error("Error while trying to upload the file!", cause);
    throw new Error((cause as Error | null)?.message || "Static unzip upload failed", { cause });
  }
}

/** The client of the service that keeps files to be served as they are. Only two operations reject. */
export class StaticApi extends ClientApi {
  /** Resolves with the service's response, or with nothing after a failure. */
  uploadFile(filePath: string, domain: StaticDomain, file: Blob): Promise<unknown> {
    return this.send("POST", `${domain}/upload`, toForm({ upload: file, filePath }))
      .then(fetchResult)
      .catch(logAndUse("Error upload file!", undefined));
  }

  unzipFile(filePath: string, zip: Blob, domain: StaticDomain, resetPath: boolean, cloud = this.cloud) {
    return unzipFile(filePath, zip, domain, resetPath, cloud);
  }

  getSizesForAll(subdirs: readonly string[]): Promise<unknown[]> {
    return this.send("POST", "viewer/sizes", JSON.stringify(subdirs))
      .then(fetchResult<{ sizes: unknown[] }>)
      .then(({ sizes }) => sizes, logAndUse("Error getting sizes!", []));
  }

  async removeFileOrSubDir(filePath: string, domain: StaticDomain = "viewer"): Promise<void> {
    await this.send("POST", `${domain}/remove?${new URLSearchParams({ filePath })}`).catch(
      logAndUse("Error removing file!", undefined),
    );
  }

  /** Resolves with the path of the converted image. A refused image rejects with the array of reasons. */
  async uploadProfileImage(uuid: string, file: Blob): Promise<string> {
    const errors = validateImage(file);
    if (errors.length > 0) {
      console.error("Error uploading a image", errors);
      throw errors;
    }
    const { size, format } = PROFILE_IMAGE;
    const base = `/profile/${uuid}/${new Date().toISOString().replace(/\D/g, "")}`;
    const form = toForm({
      upload: file,
      filePath: `${base}.${format}`,
      targetFormat: format,
      targetSizes: size,
    });
    const response = await this.send("POST", `user/image?targetSizes=${size}`, form);
    if (response.status >= 400) await fetchResult(response); // throws the HTTP error
    return `${base}_${size}.${format}`;
  }

  /** Whether the file exists. */
  getFileMeta(filePath: string, domain: StaticDomain = "viewer"): Promise<boolean> {
    return this.send("GET", `${domain}/meta?${new URLSearchParams({ filePath })}`).then(
      ({ status }) => status < 400,
      () => false,
    );
  }

  getViewerList(projectId?: string, domain: StaticDomain = "viewer"): Promise<unknown[]> {
    return this.send(
      "GET",
      `${domain}/list${projectId ? `?${new URLSearchParams({ subdir: projectId })}` : ""}`,
    )
      .then(fetchResult<{ items: unknown[] }>)
      .then(({ items }) => items, logAndUse("Error getting viewer list!", []));
  }

  private send(method: "GET" | "POST", path: string, body?: string | FormData): Promise<Response> {
    return qeltFetch(`${API_URL}/${path}`, fetchRequest(method, body), this.cloud);
  }
}
