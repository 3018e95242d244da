/*
 * Delivers shared projects as JSON payloads, archives and pages. The routes start from a snapshot
 * id or from a project's short id, find the project, and decide by its visibility and the caller's
 * membership. The finders return either a project or a ready refusal, and callers tell them apart
 * with `isResponse` before going on. Payloads and archives are both built from a stored snapshot,
 * so later edits of the project don't show in them.
 */
import { zipSync } from "fflate";
import {
  listSharedProjectArchiveEntries,
  type SharedProjectPayload,
} from "../../shared/qelt3/fromSharedProject";
import { uuidToShortId } from "../../shared/shortId";
import { json, type PlatformRequest, type PlatformResponse, text } from "../http";
import { type Html, html } from "../pages/html";
import { page } from "../pages/page";
import { viewerPage } from "../pages/viewerPage";
import type { Platform } from "../platform";
import type { Workspace } from "../sample/workspaces";
import { isHash } from "../state/binaryStore";
import {
  isPublic,
  isShared,
  type StoredProject as Project,
  type StoredFile,
  type Version,
} from "../state/storedProject";
import { signInUrl } from "./accounts/gates";
import { binaryUrl } from "./binaries";

/**
 * Only hashes become URLs of this platform; other URLs pass unchanged, and a file without `urls`
 * stays without. projectMutations turns the URLs back into hashes when clients return them.
 */
export const publishFiles = (files: readonly StoredFile[], request: PlatformRequest) =>
  files.map((file) => ({
    ...file,
    urls: file.urls?.map((url) => (isHash(url) ? binaryUrl(request, url) : url)),
  }));

/** A project or a snapshot with all its nodes. */
export function buildPayload({ library }: Platform, version: Version, request: PlatformRequest) {
  // The fields are picked by name, so anything else that a version holds stays out of the payload.
  // A new field has to be added both here and below.
  const { id, name, description, keywords, picture, credits, imports, settings, kavrelVersion, createdAt } =
    version;
  const { scene, nodes } = library.readContent(version.content);
  const files = publishFiles(version.files, request);
  // The files appear twice, at the top and in the scene, and the scene takes its name from the
  // version, whatever its content says.
  return {
    ...{ id, name, description, keywords, files, credits, imports, settings, kavrelVersion, createdAt },
    picture: picture && binaryUrl(request, picture),
    scene: { ...scene, name, files },
    nodes: nodes.map((node) => ({
      ...node,
      binaries: node.binaries.map((hash) => binaryUrl(request, hash)),
      files: publishFiles(node.files ?? [], request),
    })),
  } satisfies SharedProjectPayload;
}

/**
 * An id that is listed must have its snapshot. If not, the state is inconsistent, and throwing
 * shows that sooner than a 404 would.
 */
function findSnapshot({ library }: Platform, id: string): Version {
  const found = library.snapshot(id);
  if (found === undefined) throw new Error(`The snapshot ${id} is listed but not stored`);
  return found;
}

const snapshotPayload = (platform: Platform, id: string, request: PlatformRequest) =>
  buildPayload(platform, findSnapshot(platform, id), request);

/**
 * Packs the payload into a ZIP file in memory: one entry per node, and one per binary named by its
 * hash.
 */
function buildArchive({ binaries }: Platform, payload: SharedProjectPayload): Uint8Array {
  const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(payload);
  const encoder = new TextEncoder();
  const none = new Uint8Array();
  // The two folders are entries of their own, so they exist even in an archive without nodes or
  // binaries.
  const entries: Record<string, Uint8Array> = { "binaries/": none, "nodes/": none };
  for (const { id, contents } of nodeFiles) entries[`nodes/${id}`] = encoder.encode(contents);
  // The bytes come from the store, not from the URLs. A binary that isn't there becomes an empty
  // entry and doesn't stop the download.
  for (const id of binaryUrls.keys()) entries[`binaries/${id}`] = binaries.find(id)?.bytes ?? none;
  // Level 0 stores the entries uncompressed, which saves time at the cost of size.
  return zipSync(entries, { level: 0 });
}

/**
 * Any status other than 404 is worded as "Forbidden".
 */
const missing = (status = 404): PlatformResponse => text(status === 404 ? "Not Found" : "Forbidden", status);

/**
 * Built from the project's id, not the snapshot's, so the same link leads to whatever is published
 * when it is opened.
 */
const archiveUrl = (project: Project, request: PlatformRequest): string =>
  request.urlOf("app", `/p/${uuidToShortId(project.id)}/download`);

/** Finds the snapshot that a public URL names. Private projects are refused with the given status. */
function publicProject(
  platform: Platform,
  request: PlatformRequest,
  privateStatus: number,
): Project | PlatformResponse {
  // An unknown snapshot is always a 404. For a private project the caller chooses: 403 admits that
  // it exists, 404 doesn't.
  const project = platform.library.projectOfSnapshot(request.params.id)?.item;
  if (project === undefined) return missing();
  return isPublic(project) ? project : missing(privateStatus);
}

/**
 * Tells the two apart by the `status` key, so a project must never get a field of that name.
 */
const isResponse = (value: Project | PlatformResponse): value is PlatformResponse => "status" in value;

/**
 * Reads the snapshot id from the request again, so `found` must come from a lookup of that same
 * id.
 */
function payloadResponse(
  platform: Platform,
  request: PlatformRequest,
  found: Project | PlatformResponse,
): PlatformResponse {
  return isResponse(found) ? found : json(snapshotPayload(platform, request.params.id, request));
}

/** On the public host, which has no sessions. */
export const publicSnapshot = (platform: Platform, request: PlatformRequest): PlatformResponse =>
  payloadResponse(platform, request, publicProject(platform, request, 403));

/** What the share page loads. Members also get private projects. */
export function snapshot(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = platform.library.projectOfSnapshot(request.params.id);
  // Anyone who isn't a member falls through to the public rule, where a private project looks just
  // like an unknown one.
  const isOwn = found !== undefined && isMember(platform, request, found.workspace);
  return payloadResponse(platform, request, isOwn ? found.item : publicProject(platform, request, 404));
}

/** An object with the archive's URL. */
export function snapshotDownload(platform: Platform, request: PlatformRequest): PlatformResponse {
  // There is no exception for members here: a private project gives them a 404 as well. Their way
  // to the archive is memberDownload.
  const found = publicProject(platform, request, 404);
  return isResponse(found) ? found : json({ downloadUrl: archiveUrl(found, request) });
}

/**
 * Membership means the right to read projects in that workspace, not merely having an account.
 */
function isMember(platform: Platform, request: PlatformRequest, workspace: Workspace): boolean {
  return platform.may(request, workspace, "project_read");
}

/** For members: the snapshot wrapped in an object. */
export function memberSnapshot(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = platform.library.projectOfSnapshot(request.params.id);
  if (found === undefined) return missing();
  // Being public doesn't help here: without the right to read, even a public project is refused.
  if (!isMember(platform, request, found.workspace)) return missing(403);
  return json({ sharedProject: snapshotPayload(platform, request.params.id, request) });
}

/** For members: the archive's URL as plain text. */
export function memberDownload(platform: Platform, request: PlatformRequest): PlatformResponse {
  const found = platform.library.projectOfSnapshot(request.params.id);
  if (found === undefined) return missing();
  if (!isMember(platform, request, found.workspace)) return missing(403);
  return text(archiveUrl(found.item, request));
}

/** The project of a share link. Members may open that of a project that was never shared, but there is no archive yet. */
function sharedProject(platform: Platform, request: PlatformRequest): Project | PlatformResponse {
  const found = platform.library.projectOfShortId(request.params.shortId);
  if (found === undefined) return missing();
  const { item: project, workspace } = found;
  if (isPublic(project) || isMember(platform, request, workspace)) return project;
  // Reached only by callers without access. A project that counts as shared gives 403, any other
  // 404.
  return missing(isShared(project) ? 403 : 404);
}

/** The archive itself. */
export function shareDownload(platform: Platform, request: PlatformRequest): PlatformResponse {
  // Applies the same access rule as the share page, so a link that shows a project to someone also
  // lets them download it once it is published.
  const project = sharedProject(platform, request);
  if (isResponse(project)) return project;
  // The first published snapshot is the one delivered. The list is empty for a project that
  // members can open but nobody has published.
  const [id] = project.published;
  if (id === undefined) return missing();
  // The name is percent-encoded as UTF-8, since plain header values can't carry every character:
  // “Café” becomes `Caf%C3%A9.qelt3`.
  return {
    status: 200,
    headers: {
      "Content-Type": "application/octet-stream",
      "Content-Disposition": `attachment; filename*=UTF-8''${encodeURIComponent(project.name)}.qelt3`,
    },
    body: buildArchive(platform, snapshotPayload(platform, id, request)),
  };
}

/** What to do about a link that shows nothing. */
const explainRefusal = (platform: Platform, request: PlatformRequest): Html =>
  platform.accountOf(request) === null
    ? html`<h1>This project isn't open to everyone</h1><p>If it belongs to your workspace, sign in to see it.</p><div class="stack"><a class="button" href="${signInUrl(request)}">Sign in</a></div>`
    : html`<h1>This project isn't shared</h1><p>Ask whoever sent you the link to share it again.</p>`;

/** Browsers send no session with frames on other sites, so there even members are refused. */
const FRAME_REFUSAL = html`<h1>This project isn't open to everyone</h1><p>Members of its workspace can see it in a tab of its own.</p><a href="" target="_blank">Open in a new tab</a>`;

/** Where "Edit project" on the preview page leads. */
function missingEditor({ name }: Project, request: PlatformRequest): PlatformResponse {
  // The link keeps only the path. With the query it would still carry `kavrel=true` and lead back
  // to this page.
  const words = html`<h1>There is no editor here</h1><p>The sample platform stores and shows projects, but can't edit them.</p><div class="stack"><a class="button" href="${request.url.pathname}">View “${name}”</a></div>`;
  return page("No editor", words, { status: 404, request });
}

/** The page that a share link opens. */
export function sharePage(platform: Platform, request: PlatformRequest): PlatformResponse {
  const project = sharedProject(platform, request);
  // The viewer page is given no more than the name; the payload comes from a separate request,
  // which checks access again.
  if (!isResponse(project)) {
    const isForEditor = request.url.searchParams.get("kavrel") === "true";
    return isForEditor ? missingEditor(project, request) : viewerPage(project.name);
  }
  // Browsers name the kind of request in this header. In a frame, the refusal offers a new tab;
  // elsewhere it explains what to do and passes on the 403 or 404 of sharedProject.
  return request.header("sec-fetch-dest") === "iframe"
    ? viewerPage("Not shared", FRAME_REFUSAL)
    : page("Not shared", explainRefusal(platform, request), { status: project.status, request });
}
