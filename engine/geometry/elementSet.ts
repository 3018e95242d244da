/**
 * The elements of a mesh in the order in which they were added. Walks see elements added on the way and skip those
 * removed before their turn, as with a plain set.
 *
 * An element that an undo brings back returns to its former place, because the order decides what edits do: a step
 * that is undone and done again has to give the same mesh.
 */
export class ElementSet<T> implements ReadonlySet<T> {
  private readonly places = new Map<T, number>();
  private nextPlace = 0;
  private isSorted = true;

  get size(): number {
    return this.places.size;
  }

  has(element: T): boolean {
    return this.places.has(element);
  }

  add(element: T, place = this.nextPlace): void {
    if (this.places.has(element)) return;
    if (place < this.nextPlace) this.isSorted = false;
    else this.nextPlace = place + 1;
    this.places.set(element, place);
  }

  /** Removes an element and answers its place, by which `add` can put it back. */
  remove(element: T): number | undefined {
    const place = this.places.get(element);
    this.places.delete(element);
    return place;
  }

  clear(): void {
    this.places.clear();
  }

  keys(): MapIterator<T> {
    return this.getSorted().keys();
  }

  values(): MapIterator<T> {
    return this.keys();
  }

  *entries(): MapIterator<[T, T]> {
    for (const element of this.keys()) yield [element, element];
  }

  [Symbol.iterator](): MapIterator<T> {
    return this.keys();
  }

  forEach(callback: (element: T, key: T, set: ReadonlySet<T>) => void): void {
    for (const element of this) callback(element, element, this);
  }

  /** Puts returned elements into place when the order is next asked for, once for a whole undo. */
  private getSorted(): ReadonlyMap<T, number> {
    if (!this.isSorted) {
      const entries = [...this.places].sort(([, a], [, b]) => a - b);
      this.places.clear();
      for (const [element, place] of entries) this.places.set(element, place);
      this.isSorted = true;
    }
    return this.places;
  }
}
