import type { NamedBlob } from "../core/files/files";
import type { ProjectFile } from "../core/settings/projectInfo";
import type { RepoNode } from "./archive/repoNode";

/** A project in stored form, ready to be packed or sent. */
export interface ProjectPayload<Node = RepoNode> {
  /** The project node's id comes first. */
  rootNodes: string[];
  nodes: Node[];
  /** Named by content hash, except screenshots. A name may occur more than once. */
  binaries: NamedBlob[];
  files: readonly ProjectFile[];
  /** Every node that the project uses, also those that this payload leaves out as unchanged. */
  activeNodes: string[];
  projectId: string;
}
