/*
 * Repairs a downloaded node graph in place, so that gaps in the stored project do not stop it from
 * being read. Ids that are depended on but absent get placeholder nodes, and binaries that storage
 * lacks are cut out of the nodes that list them. Both repairs return a record of what they
 * changed, while the check for objects with several parents just logs.
 */
import type { NodeInfo } from "../../api/records/nodeInfo";
import { isProjectNodeType, NodeType } from "../../api/records/nodeType";
import { binaryIdFromUrl } from "../../api/requests/binaries";
import { collectDependencyIds, removeDependencies } from "../../serialization/dependencyKeys";
import type { ProjectNodeGraph } from "../projectNodeGraph";
import { isMissingBinaryStatus } from "./fetchProjectBinaries";
import {
  type BinaryFetchFailure,
  createLoadHealReport,
  type LoadHealReport,
  type RemovedBinary,
} from "./loadOutcome";
import {
  createPlaceholderMaterialNode,
  createPlaceholderObjectNode,
  createPlaceholderTextureNode,
} from "./placeholderNodes";

/**
 * Kinds that belong under a single parent. Other nodes, such as a material used by many models,
 * may be listed repeatedly without a warning.
 */
const SCENE_OBJECT_TYPES: ReadonlySet<NodeType> = new Set([NodeType.MODEL, NodeType.CAMERA, NodeType.LIGHT]);

/** Warns of objects with more than one parent. The first parent that loads keeps such an object. */
export function warnMultiplyReferencedNodes({ nodes }: ProjectNodeGraph): void {
  const counts = new Map<string, number>();
  for (const { type, data } of nodes) {
    if (type !== NodeType.MODEL) continue;
    // The set makes a parent that lists the same child twice count once. With children [a, a] in
    // one model and [a] in another, the count for a is 2, not 3.
    for (const id of new Set(data.nodeDependencies)) counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  for (const node of nodes) {
    const count = counts.get(node.id) ?? 0;
    if (count > 1 && SCENE_OBJECT_TYPES.has(node.type)) {
      console.warn(
        `Node "${node.name}" (${node.id}) is referenced in more than one node (${count} times).`,
        node,
      );
    }
  }
}

/** The ids that nodes depend on and that no node has, those of the project first. */
export function findMissingNodeIds({ nodes }: ProjectNodeGraph): string[] {
  const present = new Set(nodes.map(({ id }) => id));
  const project = nodes.find(({ type }) => isProjectNodeType(type));
  // The project's node is put in front although it occurs again in `nodes`; the set below drops
  // the repeats and keeps first positions. If the project lists x and an earlier node lists y,
  // both missing, the result is [x, y].
  const listed = (project ? [project, ...nodes] : nodes).flatMap(({ data }) => data.nodeDependencies);
  // Empty ids mark no dependency and are left out, so they never get a placeholder.
  return [...new Set(listed.filter((id) => id && !present.has(id)))];
}

/** Appends a placeholder for each missing node, of the kind that its users expect. */
export function healMissingNodes(graph: ProjectNodeGraph): LoadHealReport {
  const report = createLoadHealReport();
  const missingIds = findMissingNodeIds(graph);
  if (missingIds.length === 0) return report;
  // Both sets are gathered before any placeholder is pushed, so they reflect just the stored
  // nodes.
  const materialIds = new Set(graph.nodes.flatMap(({ data }) => collectDependencyIds(data, "material")));
  const textureIds = new Set(graph.nodes.flatMap(({ data }) => collectDependencyIds(data, "texture")));
  for (const id of missingIds) {
    report.standInNodeIds.push(id);
    // Material is tested first, so an id used both as material and as texture becomes a material.
    // An id in neither set becomes an object and shows up in `standInNodeIds` alone.
    if (materialIds.has(id)) {
      graph.nodes.push(createPlaceholderMaterialNode(id));
      report.standInMaterialNodeIds.push(id);
    } else if (textureIds.has(id)) {
      graph.nodes.push(createPlaceholderTextureNode(id));
      report.standInTextureNodeIds.push(id);
    } else {
      graph.nodes.push(createPlaceholderObjectNode(id));
    }
  }
  return report;
}

/** Cuts the binaries that storage doesn't have out of the nodes, which keep a note of it. */
export function removeMissingBinaries(
  nodes: readonly NodeInfo[],
  failures: readonly BinaryFetchFailure[],
): RemovedBinary[] {
  // A failure with another kind of status does not prove that the binary is gone, so its nodes
  // keep the dependency.
  const missing = new Set(
    failures.filter(({ status }) => isMissingBinaryStatus(status)).map(({ binaryId }) => binaryId),
  );
  const removedBinaries: RemovedBinary[] = [];
  for (const { id: nodeId, name: nodeName, type, data } of nodes) {
    // An entry without an id is identified through the URL at the same position. The result is
    // reversed to run from the highest position down: for hits at 0 and 2 it is [2, 0], and
    // removing 2 first leaves position 0 valid.
    const removed = data.binaryDependencies
      .map((id, i) => ({ hash: id || binaryIdFromUrl(data.binaryUrls?.[i] ?? ""), previousIndex: i }))
      .filter(({ hash }) => missing.has(hash))
      .reverse();
    if (removed.length === 0) continue;

    const positions = removed.map(({ previousIndex }) => previousIndex);
    removeDependencies(data, "binaryDependencies", positions);
    // Filters by the positions from before the cut, to keep the URLs aligned with the ids: with
    // positions [2, 0], URLs [u0, u1, u2] become [u1]. Nodes without URLs stay without.
    data.binaryUrls &&= data.binaryUrls.filter((_, i) => !positions.includes(i));
    // Notes of earlier healings are kept in front. Each `previousIndex` refers to the list as it
    // was just before its own healing, not to the first stored list.
    data._healedMissingBinaries = [
      ...(Array.isArray(data._healedMissingBinaries) ? data._healedMissingBinaries : []),
      ...removed,
    ];
    // An animation's channels describe blocks of its one binary.
    if (type === NodeType.ANIMATION && Array.isArray(data.objectChannels)) data.objectChannels = [];
    for (const binary of removed) removedBinaries.push({ nodeId, nodeName, ...binary });
  }
  return removedBinaries;
}
