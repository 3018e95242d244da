/*
 * Keeps data sets under unique, identifier-like names and signals each one that enters or leaves.
 * The undoable methods wrap the atomic ones, which an undo or redo calls again.
 */
import { Signal } from "../../core/signal";
import type { Recorder } from "../../core/undoRedo";
import type { DataSet } from "../../expressions/dataSet";
import { KeyedLibrary } from "./keyedLibrary";

/** The data tables of a scene. */
export class DataSetLibrary extends KeyedLibrary<DataSet> {
  readonly sigAdd = new Signal<DataSet>();
  readonly sigRemove = new Signal<DataSet>();

  /** May rename the data set. */
  add(dataSet: DataSet | null | undefined, undoredo?: Recorder): boolean {
    // Checked before the renaming, because the check in addUndoably would come too late to spare a
    // member its name. The renaming is no part of the recorded edit, so undo doesn't reverse it.
    if (!dataSet || this.contains(dataSet)) return false;
    dataSet.setName(this.getNextAvailableName(dataSet.getName()));
    return this.addUndoably(dataSet, undoredo, () => this.atomicAdd(dataSet));
  }

  remove(dataSet: DataSet | null | undefined, undoredo?: Recorder): boolean {
    if (!dataSet) return false;
    return this.removeUndoably(dataSet, undoredo, (next) => this.atomicAdd(dataSet, next));
  }

  atomicAdd(dataSet: DataSet, before: DataSet | null = null): void {
    this.insert(dataSet, before);
    this.sigAdd.emit(dataSet);
  }

  atomicRemove(dataSet: DataSet): void {
    if (this.entries.delete(dataSet.databaseId)) this.sigRemove.emit(dataSet);
  }

  override processName(name: string): string {
    // A whole run becomes one underscore: "Sales Q1" gives "sales_q1", and "a - b" gives "a_b".
    return name.replace(/[^A-Za-z0-9]+/g, "_").toLowerCase();
  }
}
