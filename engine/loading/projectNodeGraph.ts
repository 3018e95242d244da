import type { NodeInfo } from "../api/records/nodeInfo";
import type { NamedArrayBuffer, NamedBlob } from "../core/files/files";

export type NamedBinary = NamedArrayBuffer | NamedBlob;

/** A project as the loader takes it, from an archive or from the platform. */
export interface ProjectNodeGraph {
  /** A load starts at the first. */
  rootNodes: string[];
  nodes: NodeInfo[];
  /** Nodes from the platform name theirs by URL instead. */
  binaries?: NamedBinary[];
  /** The bytes of the archive that the graph was read from, which limit what its geometries may expand to. */
  archiveSize?: number;
  /** The project node's id as it was stored. */
  originalRootId?: string;
  /** Stored ids that nodes list but the archive lacks. An import leaves empty entries in their places. */
  phantomIds?: string[];
}

/** The roots are the nodes on which no other depends. */
export function recomputeRootNodes(graph: ProjectNodeGraph): void {
  const listed = new Set<string>();
  for (const { data } of graph.nodes) for (const id of data.nodeDependencies) listed.add(id);
  graph.rootNodes = graph.nodes.map(({ id }) => id).filter((id) => !listed.has(id));
}

export function moveIdToFront(ids: readonly string[], id: string): string[] {
  return [id, ...ids.filter((other) => other && other !== id)];
}
