import { type FileData, NamedBlob } from "../../core/files/files";
import { getExtFromMimeType, getImageArraybufferMimeType } from "../../core/files/fileTypes";
import { isContentDeliveryUrl } from "../../core/platform/contentUrls";
import type { ProjectFile } from "../../core/settings/projectInfo";
import { isNullValue } from "../../core/values/plainValues";
import { FilePurpose } from "../enums";
import { runOperation } from "../errors";
import { fetchRequest, fetchResultArrayBuffer, qeltFetch } from "../qeltFetch";

/** Without cookies, since a project's author chooses its URLs. */
const getFile = (url: string): Promise<Response> =>
  qeltFetch(url, { ...fetchRequest(), credentials: "omit" }, undefined, { enableRetrying: true });

/** The bytes at a content-delivery URL. The project id only appears in errors. */
export function getBinary(projectId: string, fileName: string): Promise<ArrayBuffer> {
  return runOperation(
    "Error getting binary",
    async () => {
      if (isContentDeliveryUrl(fileName)) return fetchResultArrayBuffer(await getFile(fileName));
      throw new Error(`Binary URL is not a CloudFront URL (project ${projectId}): ${fileName}`);
    },
    { projectId, fileName },
  );
}

/** The image of a project file, such as a custom AR button. */
export async function fetchProjectFileData(
  file: ProjectFile | null | undefined,
  projectId: string | null | undefined,
): Promise<FileData | null> {
  const url = file?.urls?.[0];
  if (!projectId || !url || isNullValue(url)) return null;
  const bytes = await getBinary(projectId, url);
  const type = getImageArraybufferMimeType(bytes);
  return { file: new Blob([bytes], { type }), name: url, extension: getExtFromMimeType(type).slice(1) };
}

export function getThumbnailUrl(item: {
  readonly thumbnails?: readonly (string | undefined)[];
  readonly files?: readonly ProjectFile[] | null;
}): string | null {
  const custom = item.files?.find(({ purpose }) => purpose === FilePurpose.THUMB_CUSTOM);
  const url = custom?.urls?.length ? custom.urls[0] : item.thumbnails?.at(-1);
  return isContentDeliveryUrl(url) ? url : null;
}

/** Downloads a binary into the entries of an archive. An error status rejects, so that no archive lacks a file. */
export async function fetchBinary(url: string, binaryId: string, binaries: NamedBlob[]): Promise<void> {
  const bytes = await fetchResultArrayBuffer(await getFile(url));
  binaries.push(new NamedBlob(new Blob([bytes]), binaryId));
}

export const binaryIdFromUrl = (url: string): string => url.slice(url.lastIndexOf("/") + 1);
