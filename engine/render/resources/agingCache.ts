export interface CacheEntry {
  /** The render calls since the entry was last used; its users reset it. */
  unusedCounter: number;
  dispose(): void;
}

/** Owns GPU objects, and frees those that go unused for a number of render calls. */
export class AgingCache<Key, Entry extends CacheEntry> {
  private readonly entries = new Map<Key, Entry>();

  constructor(private readonly unusedLimit: number) {}

  get size(): number {
    return this.entries.size;
  }

  get(key: Key): Entry | undefined {
    return this.entries.get(key);
  }

  /** Disposes the entry that it replaces. */
  set(key: Key, entry: Entry): Entry {
    this.entries.get(key)?.dispose();
    this.entries.set(key, entry);
    return entry;
  }

  delete(key: Key): void {
    this.entries.get(key)?.dispose();
    this.entries.delete(key);
  }

  sum(measure: (entry: Entry) => number): number {
    let sum = 0;
    for (const entry of this.entries.values()) sum += measure(entry);
    return sum;
  }

  /** Once per render call. */
  age(): void {
    this.entries.forEach(this.ageEntry, this);
  }

  clear(): void {
    for (const entry of this.entries.values()) entry.dispose();
    this.entries.clear();
  }

  private ageEntry(entry: Entry, key: Key): void {
    if (++entry.unusedCounter >= this.unusedLimit) this.delete(key);
  }
}
