import { getOrAdd } from "./getOrAdd";

/**
 * A map in which a new key can go in front of another one. It moves there when the order is next read, so thousands of
 * keys that return one by one are put in order at once.
 */
export class OrderedMap<Key, Value> extends Map<Key, Value> {
  /** The keys that are still at the end, each with the one that it belongs in front of. */
  private misplaced: [key: Key, next: Key][] = [];

  /** Sets a key that the map doesn't have. It goes last unless `next` is in the map. */
  insert(key: Key, value: Value, next: Key | null | undefined): void {
    if (next != null && this.has(next)) this.misplaced.push([key, next]);
    this.set(key, value);
  }

  getNext(key: Key): Key | null {
    const keys = this.keys();
    for (const each of keys) if (each === key) return keys.next().value ?? null;
    return null;
  }

  override delete(key: Key): boolean {
    this.sort();
    return super.delete(key);
  }

  override clear(): void {
    this.misplaced = [];
    super.clear();
  }

  override keys(): MapIterator<Key> {
    this.sort();
    return super.keys();
  }

  override values(): MapIterator<Value> {
    this.sort();
    return super.values();
  }

  override entries(): MapIterator<[Key, Value]> {
    this.sort();
    return super.entries();
  }

  override [Symbol.iterator](): MapIterator<[Key, Value]> {
    return this.entries();
  }

  override forEach(visit: (value: Value, key: Key, map: Map<Key, Value>) => void): void {
    this.sort();
    super.forEach(visit);
  }

  private sort(): void {
    const { misplaced } = this;
    if (misplaced.length === 0) return;
    this.misplaced = [];
    const leading = new Map<Key, Key[]>();
    for (const [key, next] of misplaced) getOrAdd(leading, next, () => []).push(key);
    const entries = new Map(this);
    const others = new Set(entries.keys());
    for (const [key] of misplaced) others.delete(key);

    super.clear();
    const stack = [...others].reverse();
    for (let key = stack.pop(); key !== undefined; key = stack.pop()) {
      const inFront = leading.get(key);
      if (inFront) {
        leading.delete(key);
        stack.push(key);
        for (const each of inFront.reverse()) stack.push(each);
      } else {
        super.set(key, entries.get(key) as Value);
      }
    }
  }
}
