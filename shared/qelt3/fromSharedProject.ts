import { REPLACED_FILE } from "../downloadErrors";
import { isOrbidenHost, PLATFORM_DOMAIN } from "../platformDomain";
import { isHttpUrl, isSessionPath } from "../url/external";
import { isNonEmptyString, isRecord, type Json, nodeGraphIds, nodeIdList } from "./ids";

/** A published project as the platform describes it. Only its outline is checked; every other field may be anything. */
export interface SharedProjectPayload extends Json {
  readonly id: string;
  readonly nodes: readonly unknown[];
  readonly scene?: object | null;
}

export interface SharedProjectNode extends Json {
  readonly id: string;
}

export interface SharedProjectArchiveEntries {
  /** The node entries, the project's own first. */
  readonly nodeFiles: { readonly id: string; readonly contents: string }[];
  /** Where each binary is fetched from. */
  readonly binaryUrls: ReadonlyMap<string, string>;
}

type NodesById = ReadonlyMap<string, SharedProjectNode>;

export function isSharedProjectPayload(value: unknown): value is SharedProjectPayload {
  if (!isRecord(value)) return false;
  const { id, nodes, scene } = value;
  return typeof id === "string" && Array.isArray(nodes) && (scene === undefined || typeof scene === "object");
}

/** The payload itself, or the one that an object wraps. */
export function asSharedProjectPayload(value: unknown): SharedProjectPayload | null {
  if (!isRecord(value)) return null;
  const candidates = [value, value.data, value.sharedProject, value.payload];
  return candidates.find(isSharedProjectPayload) ?? null;
}

export function parseSharedProjectPayload(text: string): SharedProjectPayload | null {
  const json = text.trim();
  if (json === "" || /^https?:\/\//i.test(json)) return null;
  try {
    return asSharedProjectPayload(JSON.parse(json));
  } catch {
    return null;
  }
}

/** The nodes that can be archived: those with an id. */
export function sharedProjectNodes(sharedProject: SharedProjectPayload): SharedProjectNode[] {
  return sharedProject.nodes.filter(
    (node): node is SharedProjectNode => isRecord(node) && isNonEmptyString(node.id),
  );
}

/** Binaries are named by the last part of their path; the query only signs the URL. */
export function binaryIdFromUrl(url: string): string {
  const [withoutQuery] = url.split("?", 1);
  return withoutQuery.slice(withoutQuery.lastIndexOf("/") + 1) || withoutQuery;
}

/** The ids of a node's binaries. The first URL found for each id is added to `uniqueBinaryUrls`. */
export function collectBinaryIds(node: Json, uniqueBinaryUrls: Map<string, string>): string[] {
  const more = isRecord(node.data) ? node.data.binaryUrls : undefined;
  const ids = new Set<string>();
  for (const binary of [node.binaries, more].filter(Array.isArray).flat(1)) {
    if (!isNonEmptyString(binary)) continue;
    const isUrl = isHttpUrl(binary);
    const id = isUrl ? binaryIdFromUrl(binary) : binary;
    if (id === "" || ids.has(id)) continue;
    ids.add(id);
    if (isUrl && !uniqueBinaryUrls.has(id)) uniqueBinaryUrls.set(id, binary);
  }
  return [...ids];
}

export function lightmapTextureIsArchived(node: Json, pbrMaterial: Json, nodesById: NodesById): boolean {
  const config = pbrMaterial.lightmapTextureConfig;
  const index = isRecord(config) ? config.imageDependencyIdx : undefined;
  if (typeof index !== "number" || index < 0) return false;
  const texture = nodesById.get(nodeGraphIds(node, "nodeDependencies")[index]);
  return Array.isArray(texture?.binaries) && texture.binaries.some(isNonEmptyString);
}

/** A copy of the node's data in which a lightmap whose image was never baked is turned off. */
export function sanitizeNodeDataForArchive(node: Json, nodesById: NodesById): Json {
  if (!isRecord(node.data)) return {};
  const data = { ...node.data };
  if (node.category !== "material" || !isRecord(data.pbrMaterial)) return data;
  const pbrMaterial = { ...data.pbrMaterial };
  if (pbrMaterial.lightmapEnabled === true && !lightmapTextureIsArchived(node, pbrMaterial, nodesById)) {
    console.warn("[download:qelt3] dropping lightmap without baked texture data");
    pbrMaterial.lightmapEnabled = false;
  }
  return { ...data, pbrMaterial };
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export function serializeNodeFile(
  node: SharedProjectNode,
  nodesById: NodesById,
  binaryIds: readonly string[],
): string {
  const nodeDependencies = nodeGraphIds(node, "nodeDependencies");
  const referenceDependencies = nodeGraphIds(node, "referenceDependencies");
  const type = typeof node.type === "string" ? node.type : undefined;
  const data = sanitizeNodeDataForArchive(node, nodesById);
  return JSON.stringify({
    id: node.id,
    category: isNonEmptyString(node.category) ? node.category : type,
    name: node.name,
    description: node.description,
    data: {
      ...data,
      nodeDependencies,
      referenceDependencies,
      ...(type !== undefined && typeof data.type !== "string" && { type }),
    },
    files: listOf(node.files),
    libraryItem: Boolean(node.libraryItem),
    forkedFromId: node.forkedFromId,
    nodeDependencies,
    binaryDependencies: binaryIds,
    referenceDependencies,
  });
}

export function serializeProjectFile(
  sharedProject: SharedProjectPayload,
  allBinaryIds: readonly string[],
): string {
  const { id, name, description, scene, keywords, picture, files, credits, settings } = sharedProject;
  return JSON.stringify({
    id,
    category: "project",
    name: name || "Project",
    description: description || "",
    data: scene ?? {},
    keywords: listOf(keywords),
    thumbnails: picture ? [picture] : [],
    published: [],
    files: listOf(files),
    screenshots: [],
    credits: listOf(credits),
    nodeDependencies: isRecord(scene) ? nodeIdList(scene.nodeDependencies) : [],
    binaryDependencies: allBinaryIds,
    referenceDependencies: [],
    zintaraSettings: settings ?? undefined,
  });
}

/** The contents of a shared project's archive: one JSON string per node, and the binaries to fetch. */
export function listSharedProjectArchiveEntries(
  sharedProject: SharedProjectPayload,
): SharedProjectArchiveEntries {
  const allNodes = sharedProjectNodes(sharedProject);
  const nodesById = new Map(allNodes.map((node) => [node.id, node]));
  const binaryUrls = new Map<string, string>();
  const nodeFiles = allNodes
    .filter(({ id }) => id !== sharedProject.id) // the payload itself describes the project
    .map((node) => ({
      id: node.id,
      contents: serializeNodeFile(node, nodesById, collectBinaryIds(node, binaryUrls)),
    }));
  const project = {
    id: sharedProject.id,
    contents: serializeProjectFile(sharedProject, [...binaryUrls.keys()]),
  };
  return { nodeFiles: [project, ...nodeFiles], binaryUrls };
}

/** Shared projects are public there, and signed-in requests are refused. */
export function isPublicOrbidenCdnHost(hostname: string): boolean {
  const host = hostname.toLowerCase();
  return host.startsWith("public.") && host.endsWith(`.${PLATFORM_DOMAIN}`);
}

/** Whether a binary is named by the SHA-1 of its bytes, as nearly all are. */
export const isNamedByHash = (binaryId = ""): boolean => /^[0-9a-f]{40}$/.test(binaryId);

/**
 * Whether a request for project data carries the session's cookies: the platform may protect its files by them. The
 * project's author chooses the URLs of its binaries, and its formulas read what arrives. So cookies go only with a file
 * that the author must know: the path ends in the hash of its bytes. `checkBinary` refuses any other bytes.
 */
export function archiveFetchCredentials(url: string, binaryId?: string): "include" | "omit" {
  if (!URL.canParse(url)) return "omit";
  const { hostname, pathname } = new URL(url);
  const isKnown = binaryId === undefined || (isNamedByHash(binaryId) && pathname.endsWith(`/${binaryId}`));
  const takesCookies = isOrbidenHost(hostname) && !isPublicOrbidenCdnHost(hostname) && !isSessionPath(url);
  return isKnown && takesCookies ? "include" : "omit";
}

/** Throws if a binary's bytes have another SHA-1 than the one that names it. Some networks send a page of their own. */
export function checkBinary(binaryId: string, sha1: Uint8Array): void {
  const hash = Array.from(sha1, (byte) => byte.toString(16).padStart(2, "0")).join("");
  if (!isNamedByHash(binaryId) || hash === binaryId) return;
  throw new Error(
    `The project archive is damaged: ${REPLACED_FILE}. Try another network, or ask its author to publish it again.`,
  );
}
