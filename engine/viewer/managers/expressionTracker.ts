import { type Recorder, runEdit, runFollowUp } from "../../core/undoRedo";
import type { DataSet } from "../../expressions/dataSet";
import type { Expression } from "../../expressions/expression";
import { toLiteral } from "../../expressions/expressionText";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { ExpressionInterpreter } from "../../expressions/language/interpreter";
import type { Variable } from "../../expressions/variable";
import type { ExpressionHelper, ExpressionOwner } from "../../library/expressionHelper";

interface OwnerEntry {
  /** What `SELF()` means in the owner's formulas; undefined leaves that to the owner. */
  readonly self: ExpressionContext["self"];
  /** Reports a new input of a formula as the owner's change, which saves go by. */
  readonly emitInputChange: () => void;
  formulas: readonly Expression[];
}

/** Knows the formulas of a scene, and keeps them in step with the variables and data sets that they name. */
export class ExpressionTracker {
  /** With the number of owners, which may share settings. Plain numbers, which most expressions are, stay out. */
  private readonly tracked = new Map<Expression, number>();
  private readonly owners = new Map<ExpressionOwner, OwnerEntry>();
  /** Looked at again when their formulas are next needed: animations change their owners in every frame. */
  private readonly changedOwners = new Set<ExpressionOwner>();

  constructor(
    private readonly scene: ExpressionHelper,
    private readonly undoredo: Recorder,
  ) {}

  addOwner(owner: ExpressionOwner, emitInputChange = () => {}, self?: ExpressionContext["self"]): void {
    if (!this.owners.has(owner)) this.owners.set(owner, { self, emitInputChange, formulas: [] });
    this.scan(owner);
  }

  /** It may have gained or lost formulas. */
  noteChange(owner: ExpressionOwner): void {
    this.changedOwners.add(owner);
  }

  removeOwner(owner: ExpressionOwner): void {
    const entry = this.owners.get(owner);
    this.owners.delete(owner);
    this.changedOwners.delete(owner);
    for (const formula of entry?.formulas ?? []) {
      this.untrack(formula);
      if (entry?.self && formula.context.self === entry.self) formula.context.self = null;
    }
  }

  clear(): void {
    for (const owner of this.owners.keys()) this.removeOwner(owner);
    this.changedOwners.clear();
  }

  interpretAll(): void {
    for (const formula of this.getFormulas()) formula.interpret();
  }

  /** Of a name that has come, gone or got new content. */
  interpretUsers(name: string): void {
    for (const formula of this.getUsers(name)) formula.interpret();
  }

  rename(item: Variable | DataSet, oldName: string): void {
    const name = item.getName();
    this.replaceName(this.getFormulas(), oldName, name);
    this.interpretUsers(name);
  }

  /** The formulas of a removed variable keep their values. */
  inlineVariable(variable: Variable): void {
    const name = variable.getName();
    const literal = toLiteral(variable.value);
    if (literal !== null) this.replaceName(this.getUsers(name), name, literal);
    this.interpretUsers(name);
  }

  private replaceName(formulas: readonly Expression[], name: string, replacement: string): void {
    runFollowUp(this.undoredo, (undoredo) => {
      const [former, replaced] = [new Map<Expression, string>(), new Map<Expression, string>()];
      for (const formula of formulas) {
        const input = ExpressionInterpreter.renameIdentifier(formula.input, name, replacement);
        if (input === formula.input) continue;
        former.set(formula, formula.input);
        replaced.set(formula, input);
      }
      if (replaced.size === 0) return;
      runEdit(
        undoredo,
        () => this.setInputs(replaced),
        () => this.setInputs(former),
      );
    });
  }

  private setInputs(inputs: ReadonlyMap<Expression, string>): void {
    for (const [formula, input] of inputs) formula.input = input;
    for (const owner of this.owners.values())
      if (owner.formulas.some((formula) => inputs.has(formula))) owner.emitInputChange();
  }

  private getUsers(name: string): Expression[] {
    return this.getFormulas().filter(
      (formula) =>
        formula.input.includes(name) && (formula.hasIdentifier(name) || formula.hasUnknownIdentifier(name)),
    );
  }

  /** Without the disposed ones. */
  private getFormulas(): Expression[] {
    for (const owner of this.changedOwners) this.scan(owner);
    this.changedOwners.clear();
    return [...this.tracked.keys()].filter((formula) => !formula.isDisposed);
  }

  private scan(owner: ExpressionOwner): void {
    const entry = this.owners.get(owner);
    if (!entry) return;
    const former = entry.formulas;
    entry.formulas = owner.getExpressions().filter((expression) => expression.isFormula);
    for (const formula of entry.formulas) {
      if (entry.self) formula.context.self = entry.self;
      formula.setInterpreter(this.scene.interpreter); // it may belong to a part that the owner got later
      this.tracked.set(formula, (this.tracked.get(formula) ?? 0) + 1);
    }
    for (const formula of former) this.untrack(formula);
  }

  private untrack(formula: Expression): void {
    const owners = (this.tracked.get(formula) ?? 0) - 1;
    if (owners > 0) this.tracked.set(formula, owners);
    else this.tracked.delete(formula);
  }
}
