import { LibraryBase, type Named } from "../../core/model/libraryBase";
import type { LibraryObject } from "../../core/model/libraryObject";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { nextAvailableName } from "../../core/values/nextAvailableName";
import { OrderedMap } from "../../core/values/orderedMap";

/** A library whose entries are keyed by database id, in insertion order. */
export abstract class KeyedLibrary<Entry extends LibraryObject & Named> extends LibraryBase<Entry> {
  protected readonly entries = new OrderedMap<string, Entry>();

  getAll(): Entry[] {
    return [...this.entries.values()];
  }

  getById(id: string): Entry | null {
    return this.entries.get(id) ?? null;
  }

  getAllByName(name: string): Entry[] {
    return this.getAll().filter((entry) => entry.getName() === name);
  }

  /** Another object with the id of an entry counts too. */
  contains(entry: Entry | null | undefined): boolean {
    return !!entry && this.entries.has(entry.databaseId);
  }

  isEmpty(): boolean {
    return this.entries.size === 0;
  }

  getNextAvailableName(name: string): string {
    const stored = this.processName(name);
    if (this.getByName(stored) === null) return stored; // as for nearly all that a project adds
    const taken = new Set(this.getAll().map((entry) => entry.getName()));
    return nextAvailableName(name, taken, 1, this.processName);
  }

  /** Returns the form in which the library stores a name. */
  processName(name: string): string {
    return name;
  }

  /** The following entry. */
  getNextObject(entry: Entry): Entry | null {
    return this.getById(this.entries.getNext(entry.databaseId) ?? "");
  }

  /** Appends the entry unless `before` is in the library. Emits nothing. */
  protected insert(entry: Entry, before: Entry | null = null): void {
    this.entries.insert(entry.databaseId, entry, before?.databaseId);
  }

  abstract atomicRemove(entry: Entry): void;

  /** Runs `add` for a new entry. Returns false for one that is there already. */
  protected addUndoably(entry: Entry, recorder: Recorder | undefined, add: () => void): boolean {
    if (this.contains(entry)) return false;
    runEdit(recorder, add, () => this.atomicRemove(entry));
    return true;
  }

  /** Undoing it calls `restore` with the entry that followed. Returns false for an entry that isn't there. */
  protected removeUndoably(
    entry: Entry,
    recorder: Recorder | undefined,
    restore: (next: Entry | null) => void,
  ): boolean {
    if (!this.contains(entry)) return false;
    const next = this.getNextObject(entry);
    runEdit(
      recorder,
      () => this.atomicRemove(entry),
      () => restore(next),
    );
    return true;
  }

  /** Emits nothing. */
  override clear(): void {
    this.entries.clear();
  }
}
