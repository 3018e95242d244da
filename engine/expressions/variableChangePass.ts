import { ExpressionNode } from "./language/expressionNode";
import type { Variable } from "./variable";

/** Listeners that keep setting one another's variables would never end. */
const MAX_WALKS_PER_VARIABLE = 100;

/**
 * Re-evaluates all expressions that read a changed variable. Variables that change as a result are visited once each, in
 * dependency order, so that none is read before it has its new value. A cycle of variables is cut where it closes.
 */
export class VariableChangePass {
  /** The variables that changed in the running walk; null between passes. */
  private changed: Set<Variable> | null = null;
  /** The variables whose walk is still to come. */
  private readonly starts = new Set<Variable>();
  /** The id of the expression that the pass is evaluating. Any other variable that changes was set by a listener. */
  private evaluatedId: string | undefined;

  /** @param getVariables the variables of the scene */
  constructor(private readonly getVariables: () => Iterable<Variable>) {}

  /** To be called at every change of a variable's value, also at those that the pass itself causes. */
  run(variable: Variable): void {
    if (this.changed !== null) {
      if (variable.expression.databaseId === this.evaluatedId) this.changed.add(variable);
      else this.starts.add(variable);
      return;
    }
    if (!ExpressionNode.identifierToExpWeakMap.has(variable)) return;
    const walkCounts = new Map<Variable, number>();
    this.starts.add(variable);
    try {
      for (const start of this.starts) {
        this.starts.delete(start);
        const count = walkCounts.get(start) ?? 0;
        walkCounts.set(start, count + 1);
        if (count < MAX_WALKS_PER_VARIABLE) this.walk(start);
      }
    } finally {
      this.changed = null;
      this.starts.clear();
      ExpressionNode.freeVisitedNodes();
    }
  }

  private walk(start: Variable): void {
    const dependents = this.getDependents(start);
    this.changed = new Set([start]);
    for (const dependent of dependents) {
      if (!this.changed.has(dependent)) continue;
      for (const reader of getReaders(dependent)) {
        this.evaluatedId = reader.context.id;
        reader.eval();
      }
      ExpressionNode.freeVisitedNodes();
    }
  }

  /** The variable and all that depend on it, each after those it depends on. */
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

/** The nodes that name the variable, without those in its own formula. */
function getReaders(variable: Variable): ExpressionNode[] {
  const readers = ExpressionNode.identifierToExpWeakMap.get(variable)?.getAll() ?? [];
  return readers.filter((node) => node.context.id !== variable.expression.databaseId);
}
