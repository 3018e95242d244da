/*
 * Turns the API's project and node records into the two shapes used elsewhere: ModelBase, a
 * catalogue entry without content, and NodeInfo, which carries the node's JSON for the loader.
 * Credits, settings and sharing options pass through small converters that both paths can share.
 * The functions build new outer objects and leave the API records unchanged, though nested values
 * may be the same objects.
 */
import type { Credits } from "../../core/settings/credits";
import type { ProjectFile } from "../../core/settings/projectInfo";
import { NodeStatus } from "../enums";
import type { ApiCredit, ApiNode, ApiProject, Instant, JsonObject } from "./apiRecords";
import { createNodeInfo, type NodeData, type NodeInfo } from "./nodeInfo";
import { NodeType } from "./nodeType";
import { resourceViewToOldView, type ShareView } from "./shareView";

/** The catalogue entry of a project or a node. */
export interface ModelBase {
  id: string;
  projectId?: string;
  /** The workspace. */
  ownerId?: string;
  category: string;
  name: string;
  description: string;
  keywords?: readonly string[];
  /**
   * A project without a picture gives a list with one undefined entry, not an empty list, so check
   * the entry and not just the length.
   */
  thumbnails: readonly (string | undefined)[];
  screenshots: readonly string[];
  deleted?: boolean;
  featured: boolean;
  status: NodeStatus;
  timeCreated?: Instant;
  /**
   * For a node this equals `timeCreated`, as ApiNode has no update time.
   */
  timeUpdated?: Instant;
  readonly?: boolean;
  published?: readonly string[];
  files?: readonly ProjectFile[];
  credits?: Credits[];
  forkedFromId?: string;
  qeltVersion?: string;
  folder?: string;
  projectCredits: readonly Credits[];
  zintaraSettings?: JsonObject;
  view?: ShareView;
}

export function isObjectEmpty(object: object): boolean {
  return Object.keys(object).length === 0;
}

/**
 * Null, missing and empty settings all become undefined, so callers can leave the member out with
 * one truth test.
 */
export const settingsOf = ({ settings }: Partial<ApiProject>) =>
  settings && !isObjectEmpty(settings) ? settings : undefined;

export function resourcesCreditToCredits({
  system,
  author,
  project,
  licenseLabel,
  timestamp,
}: ApiCredit): Credits {
  // The comparison ignores case, so "Orbiden" matches too. Such a credit keeps only ids, and its
  // names, URLs and licence label are dropped.
  if (system.toLowerCase() === "orbiden") {
    return { orbidenCredit: { authorId: author.id, projectId: project.id }, timestamp };
  }
  return {
    externalCredit: {
      system,
      authorName: author.name,
      authorUrl: author.url,
      projectId: project.id,
      projectName: project.name,
      projectUrl: project.url,
      licenseLabel,
    },
    timestamp,
  };
}

/** The API's categories are node types by value. An unknown one stays, and the loader skips its node. */
export function nodeCategoryEnumToNodeType(category: string): NodeType {
  // A cast without a check at run time, so code that switches on the type must allow for values
  // outside NodeType.
  return category as NodeType;
}

/**
 * The return type promises `credits`, which ModelBase leaves optional: null or missing credits
 * become an empty list.
 */
export function resourcesProjectToModelBase(
  project: ApiProject,
  category: NodeType = NodeType.PROJECT,
): ModelBase & { credits: Credits[] } {
  const zintaraSettings = settingsOf(project);
  // The two spreads at the end add `zintaraSettings` and `view` only when there is something to
  // hold, so the keys are absent otherwise and not present with undefined.
  return {
    id: project.id,
    projectId: project.id,
    ownerId: project.folder?.workspace?.id,
    category,
    name: project.name,
    description: project.description,
    keywords: project.keywords,
    thumbnails: [project.picture],
    screenshots: [],
    deleted: project.deleted,
    featured: false,
    status: NodeStatus.PRIVATE,
    timeCreated: project.createdAt,
    timeUpdated: project.updatedAt,
    readonly: project.readonly,
    published: project.published,
    files: project.files,
    credits: project.credits?.map(resourcesCreditToCredits) ?? [],
    forkedFromId: project.forkedFromId,
    qeltVersion: project.kavrelVersion,
    folder: project.folder?.id,
    projectCredits: [],
    ...(zintaraSettings && { zintaraSettings }),
    ...(project.view && { view: resourceViewToOldView(project.view, project.id) }),
  };
}

/**
 * Ownership, folder, deletion and read-only state are read from the node's project. They are
 * undefined when the query didn't select it.
 */
export function resourcesNodeToModelBase(node: ApiNode): ModelBase {
  return {
    id: node.id,
    projectId: node.projectId,
    ownerId: node.project?.folder?.workspace?.id,
    category: node.category,
    name: node.name,
    description: node.description,
    keywords: [],
    thumbnails: [],
    screenshots: [],
    deleted: node.project?.deleted,
    featured: false,
    status: NodeStatus.PRIVATE,
    timeCreated: node.createdAt,
    timeUpdated: node.createdAt,
    readonly: node.project?.readonly,
    files: node.files,
    forkedFromId: node.forkedFromId,
    folder: node.project?.folder?.id,
    projectCredits: [],
  };
}

/** The loader fills `binaryDependencies` from `binaryUrls`. Values below the top level of `data` are shared. */
export function resourcesNodeToNodeInfo(source: ApiNode | ApiProject, category?: NodeType): NodeInfo {
  // Widens the union to one type, so that members of either kind can be read without telling the
  // two apart. Nothing changes at run time.
  const record: ApiProject & Partial<ApiNode> = source;
  const stored = (record.data ?? record.scene) as Partial<NodeData> | undefined;
  // Only a missing or null content fails here. An empty object passes and gets empty dependency
  // lists below.
  if (!stored) throw new Error(`Node ${record.id} has no data`);
  // The stored members are spread first so that the lists after them win. A stored
  // `binaryDependencies` is thus discarded, and the URLs are copied because `binaries` is
  // read-only while the loader's list is not.
  const data: NodeData = {
    ...stored,
    binaryDependencies: [],
    nodeDependencies: stored.nodeDependencies ?? [],
    referenceDependencies: stored.referenceDependencies ?? [],
    binaryUrls: [...(record.binaries ?? [])],
  };
  // The spread may carry members that NodeInfo lacks, such as `scene`, but createNodeInfo picks
  // its fields by name and drops them. Members set after the spread replace the record's own, so a
  // project's keywords are not passed on.
  return createNodeInfo({
    ...record,
    type: category ?? nodeCategoryEnumToNodeType(record.category ?? ""),
    thumbnails: record.picture ? [record.picture] : [],
    credits: record.credits?.map(resourcesCreditToCredits),
    keywords: [],
    data,
    qeltVersion: record.kavrelVersion,
    zintaraSettings: settingsOf(record),
  });
}
