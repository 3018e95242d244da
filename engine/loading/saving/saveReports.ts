import type { NodeType } from "../../api/records/nodeType";

export const SaveAbortReason = { Meshing: "Meshing", Default: "Default" } as const;
export type SaveAbortReason = (typeof SaveAbortReason)[keyof typeof SaveAbortReason];

export const SaveStatus = { PROGRESS: 0, DONE: 1, FAILED: 2, INTERRUPTED: 3 } as const;
export type SaveStatus = (typeof SaveStatus)[keyof typeof SaveStatus];

export type RepairReason =
  | "referenced_but_unpersisted"
  | "live_unpersisted_missing_from_dirty_spec"
  | "scene_roots_stale_after_first_walk"
  | "dead_ref_healed";

/** What a save added to and removed from the nodes that its spec chose. */
export interface PayloadRepairReport {
  forceIncludeIds: string[];
  /** Missing nodes that no step could write. */
  unserializableIds: string[];
  sceneRootsAddedIds: string[];
  healedDeadRefCount: number;
  payloadNodeCountBefore: number;
  payloadNodeCountAfter: number;
  liveActiveNodeCount: number;
  persistedNodeCount: number;
  readonly repairReasons: RepairReason[];
}

/** An entry that was removed from a node's dependencies. */
export interface RemovedNodeRef {
  readonly ownerNodeId: string;
  readonly ownerNodeName: string;
  readonly ownerNodeType: NodeType;
  readonly removedRefId: string;
  readonly previousIndex: number;
  readonly ownerSceneIndex: number;
  /** The list when the entry was removed; entries are removed from the last to the first. */
  readonly ownerNodeDependencies: string[];
  readonly removedRefIdShort: string;
  readonly healReason: "unserializable-active" | "no-such-node";
}

/** A reference that was removed from an interaction of the scene. */
export interface LiveRepair {
  readonly interactionId: string;
  readonly interactionName: string;
  readonly removedRefId: string;
  readonly removedRefName: string;
  readonly removedRefKind:
    | "plugin"
    | "ui"
    | "material"
    | "sound"
    | "pluginSelection"
    | "qeltEvent"
    | "interaction"
    | "variable";
}

export interface SaveHealReport {
  removedNodeRefs: RemovedNodeRef[];
  readonly liveRepairs: LiveRepair[];
}

export function createSaveHealReport(): SaveHealReport {
  return { removedNodeRefs: [], liveRepairs: [] };
}

export function createPayloadRepairReport(): PayloadRepairReport {
  return {
    forceIncludeIds: [],
    unserializableIds: [],
    sceneRootsAddedIds: [],
    healedDeadRefCount: 0,
    payloadNodeCountBefore: 0,
    payloadNodeCountAfter: 0,
    liveActiveNodeCount: 0,
    persistedNodeCount: 0,
    repairReasons: [],
  };
}

export function addRepairReason(report: PayloadRepairReport, reason: RepairReason): void {
  if (!report.repairReasons.includes(reason)) report.repairReasons.push(reason);
}
