import type { NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import type { ProjectNodeGraph } from "../projectNodeGraph";

/** The index over a graph that one load works against. Of two nodes with one id, the later counts. */
export class PreloadedProjectData {
  /** The bytes in which the project came: its archive, or else its binaries. */
  readonly storedSize: number;
  readonly variables: readonly NodeInfo[];
  private readonly nodesWithRefs: readonly NodeInfo[];
  private readonly nodes = new Map<string, NodeInfo>();
  private readonly binaries = new Map<string, ArrayBuffer>();

  constructor(graph: ProjectNodeGraph) {
    for (const node of graph.nodes) this.nodes.set(node.id, node);
    const nodes = this.getAllNodes();
    this.variables = nodes.filter(({ type }) => type === NodeType.VARIABLE);
    this.nodesWithRefs = nodes.filter(({ data }) => data.referenceDependencies?.length > 0);
    for (const binary of graph.binaries ?? []) {
      if ("arrayBuffer" in binary) this.binaries.set(binary.name, binary.arrayBuffer);
    }
    this.storedSize =
      graph.archiveSize ?? [...this.binaries.values()].reduce((sum, { byteLength }) => sum + byteLength, 0);
  }

  getNode(id: string): NodeInfo | undefined {
    return this.nodes.get(id);
  }

  getAllNodes(): NodeInfo[] {
    return [...this.nodes.values()];
  }

  getNodesWithRefs(): readonly NodeInfo[] {
    return this.nodesWithRefs;
  }

  getBinary(name: string): ArrayBuffer | undefined {
    return this.binaries.get(name);
  }
}
