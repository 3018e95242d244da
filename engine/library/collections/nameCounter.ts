import { nextAvailableName } from "../../core/values/nextAvailableName";

/** The names in use in a large collection, from which a free one is found without looking at all of them. */
export class NameCounter {
  private readonly counts = new Map<string, number>();
  /** Where the search for each wanted name ended. Valid until a name is freed. */
  private readonly lastFound = new Map<string, string>();

  constructor(names: Iterable<string> = []) {
    for (const name of names) this.add(name);
  }

  has(name: string): boolean {
    return this.counts.has(name);
  }

  add(name: string): void {
    this.counts.set(name, (this.counts.get(name) ?? 0) + 1);
  }

  delete(name: string): void {
    const count = this.counts.get(name) ?? 0;
    if (count > 1) {
      this.counts.set(name, count - 1);
    } else {
      this.counts.delete(name);
      this.lastFound.clear();
    }
  }

  getNextAvailable(name: string): string {
    if (!this.has(name)) return name;
    const found = nextAvailableName(this.lastFound.get(name) ?? name, this);
    this.lastFound.set(name, found);
    return found;
  }
}
