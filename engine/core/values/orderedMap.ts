import { getOrAdd } from "./getOrAdd";

/**
 * A map in which a new key can go in front of another one. It moves there when the order is next read, so thousands of
 * keys that return one by one are put in order at once.
 */
export class OrderedMap<Key, Value> extends Map<Key, Value> {
  /** The keys that are still at the end, by the one that they belong in front of. Each has a list of its own, too. */
  private misplaced: Map<Key, Key[]> | null = null;

  /** Sets a key in front of another one. Without that one, a new key goes last, and a present one stays. */
  insert(key: Key, value: Value, next: Key | null | undefined): void {
    if (next != null && next !== key && this.has(next)) {
      this.delete(key);
      this.misplaced ??= new Map();
      getOrAdd(this.misplaced, next, () => []).push(key);
      this.misplaced.set(key, []);
    }
    this.set(key, value);
  }

  /** Leaves the order for later, since thousands of keys may go first one by one. */
  getFirst(): Key | undefined {
    let first = super.keys().next().value;
    for (let each = first; each !== undefined; each = this.misplaced?.get(each)?.[0]) first = each;
    return first;
  }

  getNext(key: Key): Key | null {
    const keys = this.keys();
    for (const each of keys) if (each === key) return keys.next().value ?? null;
    return null;
  }

  override delete(key: Key): boolean {
    if (this.misplaced?.has(key)) this.sort();
    return super.delete(key);
  }

  override clear(): void {
    this.misplaced = null;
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
    if (misplaced === null) return;
    this.misplaced = null;
    const moved = new Set([...misplaced.values()].flat());
    const entries: [Key, Value][] = [];
    const stack = [...super.keys()].filter((key) => !moved.has(key)).reverse();
    for (let key = stack.pop(); key !== undefined; key = stack.pop()) {
      const inFront = misplaced.get(key);
      if (inFront) {
        misplaced.delete(key);
        stack.push(key);
        for (const each of inFront.reverse()) stack.push(each);
      } else {
        entries.push([key, this.get(key) as Value]);
      }
    }
    super.clear();
    for (const [key, value] of entries) super.set(key, value);
  }
}
