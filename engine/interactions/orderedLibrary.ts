/*
 * Keeps entries in order and makes adding and removing them undoable. `add` and `remove` check
 * membership, then hand `runEdit` the change together with its inverse. Both are built from the
 * atomic methods, which alter the array first and emit afterwards, so listeners find the library
 * already changed. Names are made unique only in `atomicAdd` without `keepName`; otherwise the
 * caller answers for them.
 */
import { LibraryBase } from "../core/model/libraryBase";
import type { Signal } from "../core/signal";
import { type Recorder, runEdit } from "../core/undoRedo";
import { nextAvailableName } from "../core/values/nextAvailableName";

interface NamedEntry {
  readonly databaseId: string;
  getName(): string;
  setName(name: string): void;
}

/** A library whose entries have unique names and an order that the user chooses. */
export abstract class OrderedLibrary<Entry extends NamedEntry> extends LibraryBase<Entry> {
  protected entries: Entry[] = [];
  protected abstract readonly sigAdded: Signal<Entry>;
  protected abstract readonly sigRemoved: Signal<Entry>;

  getAll(): Entry[] {
    // A copy, so callers can add or remove entries while looping over it.
    return [...this.entries];
  }

  isEmpty(): boolean {
    return this.entries.length === 0;
  }

  contains(entry: Entry | null | undefined): boolean {
    return this.entries.includes(entry as Entry);
  }

  getById(databaseId: string): Entry | null {
    return this.entries.find((entry) => entry.databaseId === databaseId) ?? null;
  }

  /** The following entry; for one that isn't in the library, the last. */
  getNextObject(entry: Entry | null | undefined): Entry | null {
    const index = this.entries.indexOf(entry as Entry);
    // Null after the last entry and in an empty library.
    return (index < 0 ? this.entries.at(-1) : this.entries[index + 1]) ?? null;
  }

  getNextAvailableName(name: string): string {
    if (this.entries.every((entry) => entry.getName() !== name)) return name;
    return nextAvailableName(name, new Set(this.entries.map((entry) => entry.getName())));
  }

  add(entry: Entry, undoredo: Recorder = null, keepName = false, before: Entry | null = null): boolean {
    if (this.contains(entry)) return false;
    runEdit(
      undoredo,
      () => this.atomicAdd(entry, keepName, before),
      () => this.atomicRemove(entry),
    );
    return true;
  }

  remove(entry: Entry, undoredo: Recorder = null): boolean {
    if (!this.contains(entry)) return false;
    // Looked up while the entry still has a position. Removing B from A, B, C notes C, so undo
    // puts B back before C; removing C notes null, and undo appends it.
    const next = this.getNextObject(entry);
    runEdit(
      undoredo,
      () => this.atomicRemove(entry),
      () => this.atomicAdd(entry, true, next),
    );
    return true;
  }

  atomicAdd(entry: Entry, keepName = false, before: Entry | null = null): void {
    // Comes before the insertion, or the entry's own name would count as taken.
    if (!keepName) entry.setName(this.getNextAvailableName(entry.getName()));
    this.insert(entry, before);
    this.sigAdded.emit(entry);
  }

  atomicRemove(entry: Entry): boolean {
    this.takeOut(entry);
    this.sigRemoved.emit(entry);
    return true;
  }

  /** Appends the entry unless `before` is in the library. */
  insert(entry: Entry, before: Entry | null = null): readonly Entry[] {
    const index = before === null ? -1 : this.entries.indexOf(before);
    this.entries.splice(index < 0 ? this.entries.length : index, 0, entry);
    return this.entries;
  }

  /** Emits nothing. */
  override clear(): void {
    this.entries = [];
  }

  protected takeOut(entry: Entry): void {
    this.entries = this.entries.filter((other) => other !== entry);
  }
}
