import { RecursionType } from "../core/model/objectNode";
import { type Recorder, runEdit } from "../core/undoRedo";

// What the tree of scene objects and the tree of user-interface elements have in common.

interface TreeNode<Node> {
  readonly databaseId: string;
  readonly parent: Node | null;
  readonly children: readonly Node[];
}

/** Returns the roots and their descendants. */
export function flattenTrees<Node extends TreeNode<Node>>(
  roots: Iterable<Node>,
  order: RecursionType = RecursionType.PRE_ORDER,
): Node[] {
  const nodes: Node[] = [];
  const visit = (node: Node) => {
    if (order === RecursionType.PRE_ORDER) nodes.push(node);
    for (const child of node.children) visit(child);
    if (order === RecursionType.POST_ORDER) nodes.push(node);
  };
  for (const root of roots) visit(root);
  return nodes;
}

/** Returns the first node in pre-order that passes the test. */
export function findInTrees<Node extends TreeNode<Node>>(
  roots: readonly Node[],
  test: (node: Node) => boolean,
): Node | null {
  for (const root of roots) {
    const found = test(root) ? root : findInTrees(root.children, test);
    if (found) return found;
  }
  return null;
}

/** Splits trees into the nodes that pass the test together with all their ancestors, and the topmost that don't. */
export function pruneTrees<Node extends TreeNode<Node>>(
  roots: readonly Node[],
  keep: (node: Node) => boolean,
) {
  const kept: Node[] = [];
  const dropped: Node[] = [];
  const visit = (node: Node) => {
    const isKept = keep(node);
    (isKept ? kept : dropped).push(node);
    if (isKept) node.children.forEach(visit);
  };
  roots.forEach(visit);
  return { kept, dropped };
}

export function isInSubtree<Node extends TreeNode<Node>>(node: Node | null, root: Node): boolean {
  return node !== null && (node === root || isInSubtree(node.parent, root));
}

export function getNextSibling<Node extends TreeNode<Node>>(
  node: Node,
  topLevel: readonly Node[],
): Node | null {
  const siblings = node.parent?.children ?? topLevel;
  const index = siblings.indexOf(node);
  return index < 0 ? null : (siblings[index + 1] ?? null);
}

/** Inserts before the node with the id of `next`, or at the end when there is none. */
export function insertBefore<Node extends TreeNode<Node>>(
  nodes: Node[],
  node: Node,
  next: Node | null,
): void {
  let index = next ? nodes.indexOf(next) : -1; // far quicker than comparing ids
  if (next && index < 0) index = nodes.findIndex(({ databaseId }) => databaseId === next.databaseId);
  nodes.splice(index < 0 ? nodes.length : index, 0, node);
}

/** A boolean property of nodes that can be toggled. */
export interface Flag<Node> {
  get(node: Node): boolean;
  set(node: Node, value: boolean): void;
}

export const VISIBLE: Flag<{ isVisible(): boolean; setVisible(value: boolean): void }> = {
  get: (node) => node.isVisible(),
  set: (node, value) => node.setVisible(value),
};

export const EXPANDED: Flag<{ isExpanded(): boolean; setExpanded(value: boolean): void }> = {
  get: (node) => node.isExpanded(),
  set: (node, value) => node.setExpanded(value),
};

export const TURNED_ON: Flag<{ isTurnedOn(): boolean; setTurnedOn(value: boolean): void }> = {
  get: (node) => node.isTurnedOn(),
  set: (node, value) => node.setTurnedOn(value),
};

/** Without a value, a mixed group is switched on. */
export function toggleFlag<Node>(
  flag: Flag<NoInfer<Node>>,
  nodes: readonly Node[],
  undoredo?: Recorder,
  value = nodes.some((node) => !flag.get(node)),
): void {
  for (const node of nodes) {
    const former = flag.get(node);
    runEdit(
      undoredo,
      () => flag.set(node, value),
      () => flag.set(node, former),
    );
  }
}
