export interface BinaryFetchFailure {
  readonly binaryId: string;
  readonly url: string;
  /** Null after a network error. */
  readonly status: number | null;
  readonly attempts: number;
  readonly lastError: string;
}

export interface RemovedBinary {
  readonly nodeId: string;
  readonly nodeName: string;
  readonly hash: string;
  readonly previousIndex: number;
}

export interface LoadHealReport {
  /** Nodes that got a placeholder or failed to deserialize. */
  readonly standInNodeIds: string[];
  readonly standInMaterialNodeIds: string[];
  readonly standInTextureNodeIds: string[];
  /** Nodes restored from the project's history. */
  readonly restoredNodeIds: string[];
  readonly removedBinaries: RemovedBinary[];
}

export interface DroppedDependencies {
  readonly nodeId: string;
  readonly missingDepIds: string[];
}

/** What a progressive load repaired and what it lost. */
export interface LoadOutcome {
  /** The fetches that failed and were not healed. */
  failures: BinaryFetchFailure[];
  /** Dependencies that gave no object. The view camera is always among them. */
  droppedNodeDependencies: DroppedDependencies[];
  danglingInteractionRepairs: number;
  /** Null when nothing was healed. */
  loadHealReport: LoadHealReport | null;
  fetchedBinaryIds: string[];
}

export function createLoadOutcome(): LoadOutcome {
  return {
    failures: [],
    droppedNodeDependencies: [],
    danglingInteractionRepairs: 0,
    loadHealReport: null,
    fetchedBinaryIds: [],
  };
}

export function createLoadHealReport(): LoadHealReport {
  return {
    standInNodeIds: [],
    standInMaterialNodeIds: [],
    standInTextureNodeIds: [],
    restoredNodeIds: [],
    removedBinaries: [],
  };
}

export function markStandInNodes(report: LoadHealReport | null, ids: readonly string[]): LoadHealReport {
  const marked = report ?? createLoadHealReport();
  const known = new Set(marked.standInNodeIds);
  for (const id of ids) if (!known.has(id)) marked.standInNodeIds.push(id);
  return marked;
}

export function excludeRemovedBinaryFailures(
  failures: readonly BinaryFetchFailure[],
  removedBinaries: readonly RemovedBinary[],
): BinaryFetchFailure[] {
  const removed = new Set(removedBinaries.map(({ hash }) => hash));
  return failures.filter(({ binaryId }) => !removed.has(binaryId));
}
