import type { LibraryObject } from "../../core/model/libraryObject";

/** The ordered parts of an interaction or a condition group. Calls `onChange` whenever one of them changes. */
export class PartList<Part extends LibraryObject & { clone(): Part }> {
  private parts: Part[] = [];

  constructor(
    private readonly onChange: () => void,
    parts: readonly Part[],
  ) {
    for (const part of parts) this.add(part);
  }

  /** The live array. */
  get items(): readonly Part[] {
    return this.parts;
  }

  getById(id: string): Part | null {
    return this.parts[this.indexOf(id)] ?? null;
  }

  getNextById(id: string): Part | null {
    const index = this.indexOf(id);
    return index < 0 ? null : (this.parts[index + 1] ?? null);
  }

  /** Appends the part unless `before` is in the list. Returns false for a missing part or one already held. */
  add(part: Part | null | undefined, before: Part | null = null): boolean {
    if (!part || this.parts.includes(part)) return false;
    const index = before === null ? -1 : this.parts.indexOf(before);
    this.parts.splice(index < 0 ? this.parts.length : index, 0, part);
    part.sigChange.connect(this.onChange);
    return true;
  }

  /** Returns the removed part, which loses all its listeners. */
  deleteById(id: string): Part | null {
    const index = this.indexOf(id);
    if (index < 0) return null;
    const [part] = this.parts.splice(index, 1);
    part.sigChange.disconnectAll();
    return part;
  }

  /** Replaces the parts with clones of the other list's. */
  copy(other: PartList<Part>): void {
    const clones = other.parts.map((part) => part.clone());
    for (const part of this.parts) part.sigChange.disconnect(this.onChange);
    this.parts = [];
    for (const clone of clones) this.add(clone);
  }

  private indexOf(id: string): number {
    return this.parts.findIndex((part) => part.databaseId === id);
  }
}
