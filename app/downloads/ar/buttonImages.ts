import { archiveFetchCredentials } from "../../../shared/qelt3/fromSharedProject";
import { BINARY_PATH } from "../../../shared/url/projectPaths";
import { member } from "../../lib/member";
import type { GraphqlRequest } from "../../platform/platformBridge";
import { getPlatformOrigin } from "../../platform/platformUrl";
import { fetchImageAsDataUrl } from "../imageDataUrl";

const AR_DATA_PATH = "/ar/data/";
/** The purpose of the file that holds a project's own Enter XR image. */
const WEBXR_ENTER_BUTTON_PURPOSE = "webxr_enter_button";
const FILES_QUERY = "query ($id: UUID!) { project(id: $id) { scene files { purpose urls } } }";

export function resolveArImageUrl(reference: string): string | null {
  const name = reference.trim();
  if (/^(?:null)?$/i.test(name)) return null;
  if (/^(?:data:|https?:\/\/)/.test(name)) return name;
  const path = name.startsWith(AR_DATA_PATH) ? name : AR_DATA_PATH + name.replace(/^\//, "");
  return getPlatformOrigin() + path;
}

/** Fetches the AR button's image as a data URL; null on failure. */
export const fetchArButtonImageAsDataUrl = (reference: string): Promise<string | null> =>
  fetchImageAsDataUrl(resolveArImageUrl(reference));

/** The name of the first file with the given purpose. */
export function readFileNameByPurpose(files: unknown, purpose: string): string | undefined {
  if (!Array.isArray(files)) return undefined;
  return files
    .filter((file) => member(file, "purpose") === purpose)
    .map((file) => member(file, "urls"))
    .filter(Array.isArray)
    .flat()
    .filter((url) => typeof url === "string")
    .map((url) => url.trim())
    .find((url) => !/^(?:null)?$/i.test(url));
}

/** The candidate URLs of a stored file, which belongs to a scene or to a project. */
export function binaryUrlCandidates(name: string, owners: readonly string[]): string[] {
  if (/^(?:https?:\/\/|data:)/i.test(name)) return [name];
  const path = name.split("/").map(encodeURIComponent).join("/");
  return [...new Set(owners)]
    .filter((owner) => owner !== "")
    .map((owner) => `${getPlatformOrigin()}${BINARY_PATH}${encodeURIComponent(owner)}/${path}`);
}

/** Fetches a project's custom Enter XR button image; null if there is none. */
export async function fetchXrButtonImageDataUrl(
  graphql: GraphqlRequest,
  projectId: string,
): Promise<string | null> {
  if (!projectId) return null;
  const response = await graphql(FILES_QUERY, { id: projectId }).catch(() => null);
  const project = member(response, "data", "project");
  const scene = member(project, "scene");
  const id = member(scene, "id");
  const sceneId = typeof id === "string" ? id : "";

  const sceneFile = readFileNameByPurpose(member(scene, "files"), WEBXR_ENTER_BUTTON_PURPOSE);
  const projectFile = readFileNameByPurpose(member(project, "files"), WEBXR_ENTER_BUTTON_PURPOSE);
  const urls: string[] = [];
  if (sceneFile) urls.push(...binaryUrlCandidates(sceneFile, [sceneId, projectId]));
  if (projectFile && projectFile !== sceneFile) {
    urls.push(...binaryUrlCandidates(projectFile, [projectId, sceneId]));
  }
  for (const url of urls) {
    const image = await fetchImageAsDataUrl(url, archiveFetchCredentials(url));
    if (image) return image;
  }
  if (urls.length > 0) {
    const names = [...new Set([sceneFile, projectFile])].filter(Boolean);
    console.warn("[AR] custom Enter XR image could not be fetched", { projectId, names });
  }
  return null;
}
