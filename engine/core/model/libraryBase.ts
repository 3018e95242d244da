import type { Recorder } from "../undoRedo";

export interface Named {
  getName(): string;
}

/** The base of the scene library and of the collections it owns. */
export abstract class LibraryBase<Entry extends Named> {
  /** Returns a new array, so callers may edit the library while they iterate. */
  abstract getAll(): Entry[];

  abstract remove(entry: Entry, undoredo?: Recorder): unknown;

  clear(): void {
    for (const entry of this.getAll()) this.remove(entry);
  }

  getByName(name: string): Entry | null {
    return this.getAll().find((entry) => entry.getName() === name) ?? null;
  }
}
