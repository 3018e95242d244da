import { ErrorImport } from "../../core/errors";
import { FILE_LIMITS } from "../../core/limits/fileBudget";

/** A node with several parents is built once for each, so a few dozen nodes can stand for billions of objects. */
const MAX_REPEATED_NODES = 100_000;

/** Throws unless the nodes below the roots can be built as a tree in reasonable time. */
export function checkNodeTree<Node>(
  roots: readonly Node[],
  getChildren: (node: Node) => readonly Node[],
): void {
  const seen = new Set<Node>();
  const path = new Set<Node>();
  let repeats = 0;
  const visit = (node: Node): void => {
    if (path.has(node)) throw new ErrorImport("An object of the imported file is its own ancestor.");
    if (path.size >= FILE_LIMITS.levels)
      throw new ErrorImport("The objects of the imported file are nested too deeply.");
    if (seen.has(node) && ++repeats > MAX_REPEATED_NODES)
      throw new ErrorImport("The imported file repeats its objects too often.");
    seen.add(node);
    path.add(node);
    for (const child of getChildren(node)) visit(child);
    path.delete(node);
  };
  for (const root of roots) visit(root);
}
