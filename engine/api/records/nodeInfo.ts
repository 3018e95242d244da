import type { Credits } from "../../core/settings/credits";
import type { ProjectFile } from "../../core/settings/projectInfo";
import type { NodeRecord } from "../../serialization/nodeRecord";
import type { JsonObject } from "./apiRecords";
import type { NodeType } from "./nodeType";

/** A node's JSON. Its kind's serializer knows the rest of its members. */
export interface NodeData extends NodeRecord {
  /** Where the binaries of a node from the platform are fetched, in the order of `binaryDependencies`. */
  binaryUrls?: string[];
  [key: string]: unknown;
}

/** A node with its envelope, as the loader reads and the saver builds it. */
export interface NodeInfo {
  id: string;
  type: NodeType;
  name: string;
  description: string;
  data: NodeData;
  keywords: readonly string[];
  thumbnails: readonly string[];
  screenshots: readonly string[];
  forkedFromId?: string;
  instanceId?: string | null;
  credits: readonly Credits[];
  files?: readonly ProjectFile[];
  published?: readonly string[];
  qeltVersion?: string;
  libraryItem?: boolean;
  zintaraSettings?: JsonObject;
}

export interface NodeInfoFields extends Partial<Omit<NodeInfo, "keywords" | "data">> {
  id: string;
  type: NodeType;
  name: string;
  /** Some writers leave an empty list of references out. */
  data: Omit<NodeRecord, "referenceDependencies"> & Partial<NodeRecord>;
  keywords?: readonly (string | null)[] | null;
}

export function createNodeInfo(fields: NodeInfoFields): NodeInfo {
  const node: NodeInfo = {
    id: fields.id,
    type: fields.type,
    name: fields.name,
    description: fields.description ?? "",
    data: fields.data as NodeData,
    keywords: (fields.keywords ?? []).filter((keyword): keyword is string => Boolean(keyword)),
    thumbnails: fields.thumbnails ?? [],
    screenshots: fields.screenshots ?? [],
    forkedFromId: fields.forkedFromId,
    instanceId: fields.instanceId,
    credits: fields.credits ?? [],
  };
  if (fields.files) node.files = fields.files;
  if (fields.published) node.published = fields.published;
  if (fields.qeltVersion) node.qeltVersion = fields.qeltVersion;
  if (typeof fields.libraryItem === "boolean") node.libraryItem = fields.libraryItem;
  if (fields.zintaraSettings) node.zintaraSettings = fields.zintaraSettings;
  return node;
}
