import { ExpressionNode } from "./expressionNode";
import type { Variable } from "./variable";

/**
 * Brings all that reads a changed variable up to date. Variables that change by this are taken in the order in which
 * they depend on one another, each of them once, so that none is read before it has its new value. A circle of
 * variables is cut where it closes.
 */
export class VariableChangePass {
  /** The variables that changed in the running walk; null between passes. */
  private changed: Set<Variable> | null = null;

  /** @param getVariables the variables of the scene */
  constructor(private readonly getVariables: () => Iterable<Variable>) {}

  /** To be called at every change of a variable's value, also at those that the pass itself causes. */
  run(variable: Variable): void {
    if (this.changed !== null) {
      this.changed.add(variable);
      return;
    }
    if (!ExpressionNode.identifierToExpWeakMap.has(variable)) return;
    const starts = new Set([variable]);
    try {
      for (const start of starts) {
        const dependents = this.getDependents(start);
        this.changed = new Set([start]);
        for (const dependent of dependents) {
          if (!this.changed.has(dependent)) continue;
          for (const reader of getReaders(dependent)) reader.eval();
          ExpressionNode.freeVisitedNodes();
        }
        // Listeners may have changed others, which then start a walk of their own.
        for (const other of this.changed) if (!dependents.has(other)) starts.add(other);
      }
    } finally {
      this.changed = null;
      ExpressionNode.freeVisitedNodes();
    }
  }

  /** The variable and all that depend on it, each behind those it depends on. */
  private getDependents(start: Variable): ReadonlySet<Variable> {
    const owners = new Map<string | undefined, Variable>();
    for (const variable of this.getVariables()) owners.set(variable.expression.databaseId, variable);
    const order: Variable[] = [];
    const seen = new Set([start]);
    const path = [{ variable: start, readers: getReaders(start).values() }];
    while (path.length > 0) {
      const { variable, readers } = path[path.length - 1];
      const { done, value: reader } = readers.next();
      const owner = done ? undefined : owners.get(reader.context.id);
      if (done) {
        order.push(variable);
        path.pop();
      } else if (owner !== undefined && !seen.has(owner)) {
        seen.add(owner);
        path.push({ variable: owner, readers: getReaders(owner).values() });
      }
    }
    return new Set(order.reverse());
  }
}

/** The nodes that name the variable, without those in its own formula. References to nodes that are gone are dropped. */
function getReaders(variable: Variable): ExpressionNode[] {
  const readers: ExpressionNode[] = [];
  const references = ExpressionNode.identifierToExpWeakMap.get(variable);
  for (const reference of references ?? []) {
    const node = reference.deref();
    if (node === undefined || node.context.temporary) references?.delete(reference);
    else if (node.context.id !== variable.expression.databaseId) readers.push(node);
  }
  return readers;
}
