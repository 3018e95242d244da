import { zipSync } from "fflate";
import {
  listSharedProjectArchiveEntries,
  type SharedProjectPayload,
} from "../../shared/qelt3/fromSharedProject";
import { uuidToShortId } from "../../shared/shortId";
import { json, type PlatformRequest, type PlatformResponse, text } from "../http";
import { html } from "../pages/html";
import { page } from "../pages/page";
import { viewerPage } from "../pages/viewerPage";
import type { Platform } from "../platform";
import { binaryPath, findBinary } from "../sample/binaries";
import { readScene } from "../sample/scenes";
import type { Project, Workspace } from "../sample/workspaces";

/** A project with all its nodes, under its own id or that of a published snapshot. */
export function buildPayload(project: Project, id: string, request: PlatformRequest) {
  const binaryUrl = (nameOrHash: string): string => request.urlOf("cloudfront", binaryPath(nameOrHash));
  const { scene, nodes } = readScene(project.scene, binaryUrl);
  const files = project.hasAr ? [{ purpose: "webxr_enter_button", urls: ["enter-xr.svg"] }] : [];
  return {
    id,
    name: project.name,
    description: project.description,
    keywords: project.keywords,
    picture: project.picture && binaryUrl(project.picture),
    files,
    credits: [],
    kavrelVersion: project.kavrelVersion,
    createdAt: project.updatedAt,
    scene: { ...scene, name: project.name, files },
    nodes,
  } satisfies SharedProjectPayload;
}

function buildArchive(payload: SharedProjectPayload): Uint8Array {
  const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(payload);
  const encoder = new TextEncoder();
  const none = new Uint8Array();
  const entries: Record<string, Uint8Array> = { "binaries/": none, "nodes/": none };
  for (const { id, contents } of nodeFiles) entries[`nodes/${id}`] = encoder.encode(contents);
  for (const id of binaryUrls.keys()) entries[`binaries/${id}`] = findBinary(id)?.bytes ?? none;
  return zipSync(entries, { level: 0 });
}

const missing = (status = 404): PlatformResponse => text(status === 404 ? "Not Found" : "Forbidden", status);

const archiveUrl = (project: Project, request: PlatformRequest): string =>
  request.urlOf("app", `/p/${uuidToShortId(project.id)}/download`);

/** Finds the snapshot that a public URL names. Private projects are refused with the given status. */
function publicProject(
  platform: Platform,
  request: PlatformRequest,
  privateStatus: number,
): Project | PlatformResponse {
  const project = platform.library.projectOfSnapshot(request.params.id)?.item;
  if (project === undefined) return missing();
  return project.isPrivate ? missing(privateStatus) : project;
}

const isResponse = (value: Project | PlatformResponse): value is PlatformResponse => "status" in value;

function payloadResponse(
  platform: Platform,
  request: PlatformRequest,
  found: Project | PlatformResponse,
): PlatformResponse {
  if (isResponse(found)) return found;
  const response = json(buildPayload(found, request.params.id, request));
  if (found.isLively && platform.library.published(found).length === found.publications) {
    platform.library.publish(found);
  }
  return response;
}

/** On the public host, which has no sessions. */
export const publicSnapshot = (platform: Platform, request: PlatformRequest): PlatformResponse =>
  payloadResponse(platform, request, publicProject(platform, request, 403));

/** What the share page loads, so members get private projects too. */
export function snapshot(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = platform.library.projectOfSnapshot(request.params.id);
  const isOwn = found !== undefined && isMember(platform, request, found.workspace);
  return payloadResponse(platform, request, isOwn ? found.item : publicProject(platform, request, 404));
}

/** An object with the archive's URL. */
export function snapshotDownload(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = publicProject(platform, request, 404);
  return isResponse(found) ? found : json({ downloadUrl: archiveUrl(found, request) });
}

function isMember(platform: Platform, request: PlatformRequest, workspace: Workspace): boolean {
  return platform.accountOf(request)?.workspaceIds.includes(workspace.id) ?? false;
}

/** For members: the snapshot wrapped in an object. */
export function memberSnapshot(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = platform.library.projectOfSnapshot(request.params.id);
  if (found === undefined) return missing();
  if (!isMember(platform, request, found.workspace)) return missing(403);
  return json({ sharedProject: buildPayload(found.item, request.params.id, request) });
}

/** For members: the archive's URL as plain text. */
export function memberDownload(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = platform.library.projectOfSnapshot(request.params.id);
  if (found === undefined) return missing();
  if (!isMember(platform, request, found.workspace)) return missing(403);
  return text(archiveUrl(found.item, request));
}

function sharedProject(
  platform: Platform,
  request: PlatformRequest,
): { project: Project; id: string } | PlatformResponse {
  const found = platform.library.projectOfShortId(request.params.shortId);
  const [id] = found === undefined ? [] : platform.library.published(found.item);
  if (found === undefined || id === undefined) return missing();
  if (found.item.isPrivate && !isMember(platform, request, found.workspace)) return missing(403);
  return { project: found.item, id };
}

/** The archive itself. */
export function shareDownload(platform: Platform, request: PlatformRequest): PlatformResponse {
  const shared = sharedProject(platform, request);
  if ("status" in shared) return shared;
  const { project, id } = shared;
  return {
    status: 200,
    headers: {
      "Content-Type": "application/octet-stream",
      "Content-Disposition": `attachment; filename*=UTF-8''${encodeURIComponent(project.name)}.qelt3`,
    },
    body: buildArchive(buildPayload(project, id, request)),
  };
}

/** The page that a share link opens. */
export function sharePage(platform: Platform, request: PlatformRequest): PlatformResponse {
  const shared = sharedProject(platform, request);
  if ("status" in shared) {
    const words = html`<h1>This project isn't shared</h1><p>Ask whoever sent you the link to share it again.</p>`;
    return page("Not shared", words, { status: shared.status });
  }
  return viewerPage(shared.project.name);
}
