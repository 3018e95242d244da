/** An element of a mesh, which knows where its set keeps it. It can be in one mesh at a time. */
export interface Placed {
  place: number;
}

/**
 * The elements of a mesh in the order in which they were added. Walks see elements added on the way and skip those
 * removed before their turn, as with a plain set.
 *
 * A removed element leaves its place empty: an undo puts it back there, because the order decides what edits do. A
 * step that is undone and done again has to give the same mesh.
 */
export class ElementSet<T extends Placed> implements ReadonlySet<T> {
  private places: (T | undefined)[] = [];
  private count = 0;

  get size(): number {
    return this.count;
  }

  has(element: T): boolean {
    return this.places[element.place] === element;
  }

  /** Adds an element at the end, or at the empty place that it had before. */
  add(element: T, place = this.places.length): void {
    if (this.has(element)) return;
    element.place = this.places[place] ? this.places.length : place;
    this.places[element.place] = element;
    this.count++;
  }

  /** Removes an element and answers its place, by which `add` can put it back. */
  remove(element: T): number | undefined {
    if (!this.has(element)) return undefined;
    this.places[element.place] = undefined;
    this.count--;
    return element.place;
  }

  clear(): void {
    this.places = [];
    this.count = 0;
  }

  /** For every place, how many elements come before it. */
  getIndices(): Uint32Array {
    const indices = new Uint32Array(this.places.length);
    let index = 0;
    for (let place = 0; place < indices.length; place++) {
      indices[place] = index;
      if (this.places[place]) index++;
    }
    return indices;
  }

  *keys(): MapIterator<T> {
    // The list may grow, or be replaced, on the way.
    for (let place = 0; place < this.places.length; place++) {
      const element = this.places[place];
      if (element) yield element;
    }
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
}
