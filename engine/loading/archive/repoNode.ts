import { isRecord } from "../../../shared/qelt3/ids";
import { createNodeInfo, type NodeData, type NodeInfo } from "../../api/records/nodeInfo";
import type { NodeType } from "../../api/records/nodeType";
import { SerializationError } from "../../core/files/serializationError";
import type { NodeRecord } from "../../serialization/nodeRecord";
import type { ProjectPayload } from "../projectPayload";
import { yieldEvery } from "../yieldEvery";
import { Prefix } from "./archiveLayout";

/** A node as archives and save requests hold it: the lists and the instance id lie beside the data. */
export interface RepoNode extends Omit<NodeInfo, "type" | "data">, NodeRecord {
  category: NodeType;
  data: Record<string, unknown>;
}

/** A node of the two older local formats: the data itself, with the envelope inside. */
export interface LegacyNode extends Record<string, unknown> {
  name: string;
  instanceId?: string;
  __metadata__?: { tags?: string[]; category: NodeType; credits?: string };
}

const listOf = <T>(value: readonly T[] | undefined): readonly T[] | undefined =>
  Array.isArray(value) ? value : undefined;

/** Anything but an id becomes an empty entry, so that the indices into the list stay valid. */
const idsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map((id) => (typeof id === "string" ? id : "")) : [];

function withLists(
  data: Record<string, unknown>,
  lists: Partial<Record<keyof NodeRecord, unknown>>,
): NodeData {
  return Object.assign(data, {
    nodeDependencies: idsOf(lists.nodeDependencies),
    binaryDependencies: idsOf(lists.binaryDependencies),
    referenceDependencies: idsOf(lists.referenceDependencies),
  });
}

/** Takes over the stored node's `data` object. */
export function repoNodeToNodeInfo(stored: RepoNode): NodeInfo {
  const data = withLists(isRecord(stored.data) ? stored.data : {}, stored);
  // Archives built from a published project have the instance id in the data only.
  if (stored.instanceId !== undefined) data.instanceId = stored.instanceId;
  return createNodeInfo({
    ...stored,
    id: String(stored.id ?? ""),
    type: stored.category,
    data,
    instanceId: data.instanceId,
    keywords: listOf(stored.keywords),
    credits: listOf(stored.credits)?.filter((credit) => isRecord(credit)),
    files: listOf(stored.files)?.filter((file) => isRecord(file)),
  });
}

/** Leaves its argument as it is; values below the top level of `data` are shared. */
export function nodeInfoToRepoNode(node: NodeInfo): RepoNode {
  const { nodeDependencies, binaryDependencies, referenceDependencies, instanceId, ...data } = node.data;
  return {
    id: node.id,
    category: node.type,
    name: node.name,
    description: node.description,
    data,
    keywords: node.keywords,
    thumbnails: node.thumbnails,
    published: node.published,
    files: node.files,
    screenshots: node.screenshots,
    forkedFromId: node.forkedFromId,
    credits: node.credits,
    libraryItem: node.libraryItem,
    nodeDependencies,
    binaryDependencies,
    referenceDependencies,
    instanceId,
    ...(node.qeltVersion && { qeltVersion: node.qeltVersion }),
    ...(node.zintaraSettings && { zintaraSettings: node.zintaraSettings }),
  };
}

export async function convertNodesToRepoNodes(payload: ProjectPayload<NodeInfo>): Promise<ProjectPayload> {
  const nodes: RepoNode[] = [];
  for (const [i, node] of payload.nodes.entries()) {
    nodes.push(nodeInfoToRepoNode(node));
    await yieldEvery(i);
  }
  return { ...payload, nodes };
}

const withoutFolder = (name: string): string => name.replace(Prefix.NODE, "");

function fromLegacyNode({ __metadata__, ...stored }: LegacyNode, id: string, type: NodeType): NodeInfo {
  const data = withLists(stored, stored);
  return createNodeInfo({
    id,
    type,
    name: stored.name,
    instanceId: stored.instanceId,
    keywords: __metadata__?.tags,
    data,
  });
}

/** Reads an entry named "nodes/<id>.qelt2.json". */
export function legacyLocal2NodeToNodeInfo(stored: LegacyNode, entryName: string): NodeInfo {
  const metadata = stored.__metadata__;
  if (!metadata) throw new SerializationError("The node has no metadata");
  const node = fromLegacyNode(stored, withoutFolder(entryName).replace(".qelt2.json", ""), metadata.category);
  if (metadata.credits) node.credits = listOf(JSON.parse(metadata.credits)) ?? [];
  return node;
}

/** Reads an entry named "nodes/<id>.<category>". */
export function legacyLocal1NodeToNodeInfo(stored: LegacyNode, entryName: string): NodeInfo {
  const [id, ...category] = withoutFolder(entryName).split(".");
  return fromLegacyNode(stored, id, category.join(".") as NodeType);
}
