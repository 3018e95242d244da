import Fuse from "fuse.js";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { ExpressionInterpreter } from "../../expressions/language/interpreter";
import type { Variable } from "../../expressions/variable";
import { KeyedLibrary } from "./keyedLibrary";

const SEARCH_OPTIONS = { shouldSort: true, threshold: 0.45, distance: 10 };

/** The variables of a scene, in the order that its author gave them. */
export class VariableLibrary extends KeyedLibrary<Variable> {
  /** A move emits `sigRemove`, then `sigAdd`. */
  readonly sigAdd = new Signal<Variable>();
  readonly sigRemove = new Signal<Variable>();
  /** Signals to listeners of `sigRemove` that the variable is about to be added again. */
  isMoving = false;

  constructor(private readonly interpreter: ExpressionInterpreter) {
    super();
  }

  /** May rename the variable. */
  add(variable: Variable | null | undefined, undoredo?: Recorder): boolean {
    if (!variable || this.contains(variable)) return false;
    variable.setName(this.getNextAvailableName(variable.getName()));
    variable.expression.interpreter = this.interpreter;
    variable.interpret();
    return this.addUndoably(variable, undoredo, () => this.atomicAdd(variable));
  }

  remove(variable: Variable | null | undefined, undoredo?: Recorder): boolean {
    if (!variable) return false;
    return this.removeUndoably(variable, undoredo, (next) => this.atomicAdd(variable, next));
  }

  move(variable: Variable, before: Variable | null, undoredo?: Recorder): boolean {
    if (!this.contains(variable)) return false;
    const next = this.getNextObject(variable);
    runEdit(
      undoredo,
      () => this.atomicMove(variable, before),
      () => this.atomicMove(variable, next),
    );
    return true;
  }

  atomicMove(variable: Variable, before: Variable | null = null): void {
    this.isMoving = true;
    try {
      this.atomicRemove(variable);
    } finally {
      this.isMoving = false;
    }
    this.atomicAdd(variable, before);
  }

  atomicAdd(variable: Variable, before: Variable | null = null): void {
    this.entries.delete(variable.databaseId);
    this.insert(variable, before);
    this.sigAdd.emit(variable);
  }

  atomicRemove(variable: Variable): void {
    if (!this.contains(variable)) return;
    this.entries.delete(variable.databaseId);
    this.sigRemove.emit(variable);
  }

  /** By identity. */
  override contains(variable: Variable | null | undefined): boolean {
    return !!variable && this.getById(variable.databaseId) === variable;
  }

  override getNextAvailableName(name?: string): string {
    return super.getNextAvailableName(name || "variable");
  }

  /** Makes an identifier of the name. */
  override processName(name: string): string {
    return name.replace(/^(?=\d)|[^A-Za-z0-9]+/g, "_");
  }

  /** Returns the variable whose name best matches the start of the query. */
  search(text: string): Variable | null {
    if (text.trim() === "") return null; // the matcher would return every name
    const names = this.getAll().map((variable) => variable.getName());
    const [best] = new Fuse(names, SEARCH_OPTIONS).search(text);
    return best ? this.getByName(best.item) : null;
  }

  /** A hook for hosts; expressions follow their variables by themselves. */
  resetAllExpressions(): void {}
}
