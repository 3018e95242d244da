import { zipSync } from "fflate";
import {
  listSharedProjectArchiveEntries,
  type SharedProjectPayload,
} from "../../shared/qelt3/fromSharedProject";
import { uuidToShortId } from "../../shared/shortId";
import { type Answer, json, type PlatformRequest, text } from "../http";
import { html } from "../pages/html";
import { page } from "../pages/page";
import type { Platform } from "../platform";
import { binaryPath, findBinary } from "../sample/binaries";
import { buildScene } from "../sample/scene";
import type { Project, Workspace } from "../sample/workspaces";

/** A project with all its nodes, under its own id or that of a published snapshot. */
export function buildPayload(project: Project, id: string, request: PlatformRequest) {
  const address = (picture: string): string => request.address("cloudfront", binaryPath(picture));
  const { scene, nodes } = buildScene(project.id, project.name, project.scene, address);
  const files = project.hasAr ? [{ purpose: "webxr_enter_button", urls: ["enter-xr.svg"] }] : [];
  return {
    id,
    name: project.name,
    description: project.description,
    keywords: project.keywords,
    picture: project.picture && address(project.picture),
    files,
    credits: [],
    kavrelVersion: project.kavrelVersion,
    createdAt: project.updatedAt,
    scene: { ...scene, files },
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

const missing = (status = 404): Answer => text(status === 404 ? "Not Found" : "Forbidden", status);

const archiveAddress = (project: Project, request: PlatformRequest): string =>
  request.address("app", `/p/${uuidToShortId(project.id)}/download`);

/** Finds the snapshot that a public address names. Private projects are refused with the given status. */
function publicProject(
  platform: Platform,
  request: PlatformRequest,
  privateStatus: number,
): Project | Answer {
  const project = platform.library.projectOfSnapshot(request.params.id)?.item;
  if (project === undefined) return missing();
  return project.isPrivate ? missing(privateStatus) : project;
}

const isAnswer = (value: Project | Answer): value is Answer => "status" in value;

function answerPayload(platform: Platform, request: PlatformRequest, found: Project | Answer): Answer {
  if (isAnswer(found)) return found;
  const answer = json(buildPayload(found, request.params.id, request));
  if (found.isLively && platform.library.published(found).length === found.publications) {
    platform.library.publish(found);
  }
  return answer;
}

/** On the public host, which knows nobody. */
export const publicSnapshot = (platform: Platform, request: PlatformRequest): Answer =>
  answerPayload(platform, request, publicProject(platform, request, 403));

export const snapshot = (platform: Platform, request: PlatformRequest): Answer =>
  answerPayload(platform, request, publicProject(platform, request, 404));

/** A record that names the archive's address. */
export function snapshotDownload(platform: Platform, request: PlatformRequest): Answer {
  const found = publicProject(platform, request, 404);
  return isAnswer(found) ? found : json({ downloadUrl: archiveAddress(found, request) });
}

function isMember(platform: Platform, request: PlatformRequest, workspace: Workspace): boolean {
  return platform.accountOf(request)?.workspaceIds.includes(workspace.id) ?? false;
}

/** For members: the snapshot inside a record. */
export function memberSnapshot(platform: Platform, request: PlatformRequest): Answer {
  const found = platform.library.projectOfSnapshot(request.params.id);
  if (found === undefined) return missing();
  if (!isMember(platform, request, found.workspace)) return missing(403);
  return json({ sharedProject: buildPayload(found.item, request.params.id, request) });
}

/** For members: the archive's address as plain text. */
export function memberDownload(platform: Platform, request: PlatformRequest): Answer {
  const found = platform.library.projectOfSnapshot(request.params.id);
  if (found === undefined) return missing();
  if (!isMember(platform, request, found.workspace)) return missing(403);
  return text(archiveAddress(found.item, request));
}

function sharedProject(
  platform: Platform,
  request: PlatformRequest,
): { project: Project; id: string } | Answer {
  const found = platform.library.projectOfShortId(request.params.shortId);
  const [id] = found === undefined ? [] : platform.library.published(found.item);
  if (found === undefined || id === undefined) return missing();
  if (found.item.isPrivate && !isMember(platform, request, found.workspace)) return missing(403);
  return { project: found.item, id };
}

/** The archive itself. */
export function shareDownload(platform: Platform, request: PlatformRequest): Answer {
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
export function sharePage(platform: Platform, request: PlatformRequest): Answer {
  const shared = sharedProject(platform, request);
  if ("status" in shared) {
    const words = html`<h1>This project isn't shared</h1><p>Ask whoever sent you the link to share it again.</p>`;
    return page("Not shared", words, { status: shared.status });
  }
  const { name, description, picture } = shared.project;
  const image =
    picture && html`<img class="picture" src="${request.address("cloudfront", binaryPath(picture))}" alt="">`;
  return page(
    name,
    html`${image ?? null}<h1>${name}</h1><p>${description}</p><div class="stack"><a class="button" href="${archiveAddress(shared.project, request)}">Download project</a></div>`,
    { wide: true },
  );
}
