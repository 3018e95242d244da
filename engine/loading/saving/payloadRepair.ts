/*
 * Completes the payload of a save, then cuts the references that stay open. The writer is first
 * asked, in a few passes, for nodes that are neither in the payload nor stored. Healing belongs
 * after that, because it would otherwise strip dependencies whose nodes could still be written.
 * Both steps change what they are given and return a record of it.
 */
import type { NodeInfo } from "../../api/records/nodeInfo";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { removeDependencies } from "../../serialization/dependencyKeys";
import { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import { saveSpecFromIdSet } from "../tracking/saveSpec";
import type { NodeWriter } from "./nodeWriter";
import {
  addRepairReason,
  createPayloadRepairReport,
  type PayloadRepairReport,
  type RemovedNodeRef,
} from "./saveReports";

/**
 * A node written in one pass can bring dependencies that are missing in turn, so one pass may not
 * do.
 */
const MAX_FORCE_INCLUDE_PASSES = 3;

/**
 * Writes the nodes that a save spec has skipped although they are not stored: those that others depend on and, unless
 * only a subset is saved, all that the scene uses. Top-level objects that the project's list lacks are appended to it.
 */
export async function forceIncludeMissingNodes(
  library: SceneLibrary,
  writer: NodeWriter,
  projectDependencies: string[],
  subset: boolean,
): Promise<PayloadRepairReport> {
  const active = library.getActiveNodeIds();
  const persisted = library.getPersistedNodeIds();
  const report = createPayloadRepairReport();
  report.payloadNodeCountBefore = writer.nodes.length;
  report.liveActiveNodeCount = active.size;
  report.persistedNodeCount = persisted.size;

  // An empty id does not count as missing. The writer's ids are looked up at call time, so an id
  // drops out once its node is written.
  const isMissing = (id: string) => Boolean(id) && !writer.nodeIds.has(id) && !persisted.has(id);
  const collectMissingIds = () => {
    const listed = [...writer.nodes.flatMap(({ data }) => data.nodeDependencies), ...projectDependencies];
    const referenced = new Set(listed.filter(isMissing));
    const missing = new Set([...referenced, ...(subset ? [] : [...active].filter(isMissing))]);
    if (referenced.size > 0) addRepairReason(report, "referenced_but_unpersisted");
    // The missing ids include the referenced ones, so a larger size means that the scene uses a
    // node that nothing lists. If a is referenced, and a and b are active but unstored, the sizes
    // are 2 and 1.
    if (missing.size > referenced.size) addRepairReason(report, "live_unpersisted_missing_from_dirty_spec");
    return missing;
  };

  let missing = collectMissingIds();
  for (let pass = 0; pass < MAX_FORCE_INCLUDE_PASSES && missing.size > 0; pass++) {
    await writer.processAll(saveSpecFromIdSet(missing));
    const added = [...missing].filter((id) => writer.nodeIds.has(id));
    report.forceIncludeIds = report.forceIncludeIds.concat(added);
    // Collected before the check below, so that the ids reported after the loop are up to date
    // also when it ends here.
    missing = collectMissingIds();
    if (added.length === 0) break;
  }
  // Besides what the writer left out, this holds ids that first came up in the last pass, if the
  // passes ran out.
  report.unserializableIds = [...missing];

  if (!subset) {
    const listed = new Set(projectDependencies);
    report.sceneRootsAddedIds = library
      .getAll()
      .map(({ databaseId }) => databaseId)
      .filter((id) => !listed.has(id));
    for (const id of report.sceneRootsAddedIds) projectDependencies.push(id);
    if (report.sceneRootsAddedIds.length > 0) addRepairReason(report, "scene_roots_stale_after_first_walk");
  }
  report.payloadNodeCountAfter = writer.nodes.length;
  return report;
}

/** Removes the dependencies that are neither in the payload nor stored. Each node keeps a note of what it lost. */
export function healDanglingNodeDependencies(
  nodes: readonly NodeInfo[],
  availableIds: ReadonlySet<string>,
  activeIds: ReadonlySet<string>,
): RemovedNodeRef[] {
  const removedNodeRefs: RemovedNodeRef[] = [];
  for (const { id, name, type, data } of nodes) {
    const isDangling = (dependency: string) => Boolean(dependency) && !availableIds.has(dependency);
    if (!data.nodeDependencies.some(isDangling)) continue;
    const remaining = [...data.nodeDependencies];
    const notes: { removedRefId: string; previousIndex: number }[] = [];
    // Going backwards, a removal does not shift the entries still to be checked, so previousIndex
    // is also the place in the full list. If x and y dangle in [a, x, b, y], the notes hold 3 and
    // then 1, and the list recorded for x is [a, x, b].
    for (let previousIndex = remaining.length - 1; previousIndex >= 0; previousIndex--) {
      const removedRefId = remaining[previousIndex];
      if (!isDangling(removedRefId)) continue;
      notes.push({ removedRefId, previousIndex });
      removedNodeRefs.push({
        ownerNodeId: id,
        ownerNodeName: name,
        ownerNodeType: type,
        removedRefId,
        previousIndex,
        ownerSceneIndex: previousIndex,
        ownerNodeDependencies: [...remaining],
        removedRefIdShort: removedRefId.slice(0, 8),
        healReason: activeIds.has(removedRefId) ? "unserializable-active" : "no-such-node",
      });
      remaining.splice(previousIndex, 1);
    }
    // The indices fit because the loop shortened a copy; the node's own list still has its full
    // length here.
    removeDependencies(
      data,
      "nodeDependencies",
      notes.map(({ previousIndex }) => previousIndex),
    );
    data._healedDanglingRefs = notes;
  }
  return removedNodeRefs;
}

/** The objects that decals and switchers point at. */
export function collectReferencedObjectIds(library: SceneLibrary): string[] {
  const ofObjects = library.getAllRecursive().map((object) => {
    if (object instanceof ObjectSwitcher) return object.getActiveChildId();
    return object instanceof PrimitiveSquarePlane ? object.decal?.object?.databaseId : null;
  });
  const ofElements = library.uiLibrary.getAllRecursive().flatMap((element) => {
    if (!(element.settings instanceof SwitcherSettings)) return [];
    return [element.getReferenceObject(), ...element.settings.getPreviewConfigMap().keys()].map(
      (object) => object?.databaseId,
    );
  });
  // Absent objects and empty ids drop out. An object that several others point at stays in the
  // list several times.
  return [...ofObjects, ...ofElements].filter((id): id is string => Boolean(id));
}
