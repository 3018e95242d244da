import type { NodeInfo } from "../../api/records/nodeInfo";
import { isProjectNodeType } from "../../api/records/nodeType";
import { getUuidV4String } from "../../core/uuid";
import { getOrAdd } from "../../core/values/getOrAdd";
import { moveIdToFront, type ProjectNodeGraph, recomputeRootNodes } from "../projectNodeGraph";

export const UUIDProcessing = {
  NONE: 0,
  /** New node and settings ids, for a copy. */
  RECREATE: 1,
  /** New instance ids as well, so that a scene can import one project twice. */
  RECREATE_IMPORT: 2,
} as const;
export type UUIDProcessing = (typeof UUIDProcessing)[keyof typeof UUIDProcessing];

/** How many nodes are processed before a step ends. */
const STEP = 2000;

function* recreateIds(graph: ProjectNodeGraph, isImport: boolean): Generator<void, Map<string, string>> {
  const newIds = new Map<string, string>();
  const newSettingsIds = new Map<string, string>();
  for (const [i, node] of graph.nodes.entries()) {
    if (i % STEP === 0) yield;
    node.forkedFromId = node.id;
    node.id = getUuidV4String();
    newIds.set(node.forkedFromId, node.id);
    if (isImport) node.data.instanceId = getUuidV4String();
    const settings = node.data.settings as { settingsId?: string } | null | undefined;
    if (settings?.settingsId) {
      const settingsId = getOrAdd(newSettingsIds, settings.settingsId, () => getUuidV4String());
      settings.settingsId = settingsId;
    }
  }

  const phantomIds = new Set<string>();
  const remap = (
    node: NodeInfo,
    ids: readonly string[] = [],
    kind: "nodeDependency" | "referenceDependency",
  ) =>
    ids.map((id) => {
      const newId = newIds.get(id);
      if (newId) return newId;
      if (isImport || kind === "nodeDependency") {
        const action = isImport ? "removing phantom reference" : "preserving original UUID";
        console.warn(`UUID processing: ${kind} "${id}" of node "${node.name}" has no mapping — ${action}.`);
      }
      if (!isImport) return id;
      if (id) phantomIds.add(id);
      return ""; // an empty entry keeps the node's indices valid
    });
  for (const [i, node] of graph.nodes.entries()) {
    if (i % STEP === 0) yield;
    node.data.nodeDependencies = remap(node, node.data.nodeDependencies, "nodeDependency");
    node.data.referenceDependencies &&= remap(node, node.data.referenceDependencies, "referenceDependency");
  }
  if (phantomIds.size > 0) graph.phantomIds = [...phantomIds];
  return new Map([...newSettingsIds, ...newIds]);
}

/** Gives the graph's nodes new ids, in place, and finds its roots. Returns the new node and settings ids by the old. */
export function processProjectUUIDs(
  graph: ProjectNodeGraph,
  processing: UUIDProcessing,
): Map<string, string> {
  const steps = processUUIDsInSteps(graph, processing);
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/** The same for large graphs: callers give the page turns between the steps. */
export function* processUUIDsInSteps(
  graph: ProjectNodeGraph,
  processing: UUIDProcessing,
): Generator<void, Map<string, string>> {
  const isImport = processing === UUIDProcessing.RECREATE_IMPORT;
  const newIds =
    processing === UUIDProcessing.NONE ? new Map<string, string>() : yield* recreateIds(graph, isImport);
  yield;
  recomputeRootNodes(graph);
  if (isImport) {
    const projects = graph.nodes.filter(({ type }) => isProjectNodeType(type));
    const roots = new Set(graph.rootNodes);
    // In a damaged archive the project may lie on a cycle, and so be no root.
    const project = projects.find(({ id }) => roots.has(id)) ?? projects[0];
    if (project) graph.rootNodes = moveIdToFront(graph.rootNodes, project.id);
  }
  return newIds;
}
