import type { BinaryData } from "../core/files/binary";
import type { LibraryObject } from "../core/model/libraryObject";
import { getUuidV4String } from "../core/uuid";

/**
 * What every stored node has. Whatever a node refers to is in one of its lists, and is named everywhere else by its
 * index there; -1 stands for nothing. `dependencyKeys.ts` says which key points into which list.
 */
export interface NodeRecord {
  /** The nodes that this one depends on, its children first. They are read before it. */
  nodeDependencies: string[];
  /** Nodes that this one only points at. They are resolved once all nodes have been read. */
  referenceDependencies: string[];
  binaryDependencies: string[];
  /** Empty for an object without one. */
  instanceId?: string | null;
}

/** The objects behind a node's `nodeDependencies` or `referenceDependencies`; empty where a node didn't load. */
export type Dependencies = readonly unknown[];

/** The bytes behind a node's `binaryDependencies`; empty where the archive lacks them. */
export type Binaries = readonly (BinaryData | null | undefined)[];

/** Returns the index of an id in a list, which it is added to when it is missing. */
export function addDependency(dependencies: string[], id: string): number {
  const index = dependencies.indexOf(id);
  return index < 0 ? dependencies.push(id) - 1 : index;
}

/** As `addDependency`, for an object that may be missing. */
export function getOrAddDependencyIndex(
  object: Pick<LibraryObject, "getDatabaseId"> | null | undefined,
  dependencies: string[],
): number {
  return object ? addDependency(dependencies, object.getDatabaseId()) : -1;
}

/** Resolves a stored index. Returns null for -1, a missing entry, and an object of another class. */
export function getDependency<Kind>(
  dependencies: Dependencies,
  index: number | null | undefined,
  Class: abstract new (...args: never[]) => Kind,
): Kind | null {
  const dependency = dependencies[index ?? -1];
  return dependency instanceof Class ? dependency : null;
}

/** Gives an instance id to the objects that have none. */
export function populateInstanceIDs(
  objects: Iterable<Pick<LibraryObject, "getInstanceId" | "setInstanceId">>,
): void {
  for (const object of objects) if (!object.getInstanceId()) object.setInstanceId(getUuidV4String());
}
