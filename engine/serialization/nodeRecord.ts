/**
 * What every stored node has. Whatever a node refers to stands in one of its lists, and is named everywhere else by its
 * place there; -1 stands for nothing.
 */
export interface NodeRecord {
  /** Nodes that this one is made of, its children first. They are read before it. */
  nodeDependencies: string[];
  /** Nodes that this one only points at. */
  referenceDependencies: string[];
  binaryDependencies: string[];
  /** Empty for an object without one. */
  instanceId?: string | null;
}

/** The place of an id in a list, which it is added to when it is missing. */
export function addDependency(dependencies: string[], id: string): number {
  const index = dependencies.indexOf(id);
  return index < 0 ? dependencies.push(id) - 1 : index;
}
