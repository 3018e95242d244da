/** The `place` of an element that is in no set. */
export const NO_PLACE = -1;

/** A mesh element. It stores its index in the first set that took it, which spares that set a hash table. */
export interface Placed {
  place: number;
}

/**
 * The elements of a mesh in insertion order. As with a `Set`, iteration visits elements added meanwhile and skips those
 * removed before their turn.
 *
 * A removed element leaves its slot empty and an undo puts it back there, because the order decides what edits do: a
 * step that is undone and redone has to give the same mesh.
 */
export class ElementSet<T extends Placed> implements ReadonlySet<T> {
  private places: (T | undefined)[] = [];
  private count = 0;
  /** All slots before this one are empty. Keeps "take the first element and remove it" linear. */
  private start = 0;
  /** The slots of elements that were in another set when they were added. */
  private sharedPlaces: Map<T, number> | null = null;

  get size(): number {
    return this.count;
  }

  has(element: T): boolean {
    return this.getPlace(element) !== NO_PLACE;
  }

  /** Returns the element's slot, or `NO_PLACE`. */
  getPlace(element: T): number {
    const { place } = element;
    if (place !== NO_PLACE && this.places[place] === element) return place;
    return this.sharedPlaces?.get(element) ?? NO_PLACE;
  }

  /** Adds an element at the end, or in the empty slot that it had before. */
  add(element: T, formerPlace?: number): void {
    if (this.has(element)) return;
    const place = formerPlace === undefined || this.places[formerPlace] ? this.places.length : formerPlace;
    if (element.place === NO_PLACE) element.place = place;
    else {
      this.sharedPlaces ??= new Map();
      this.sharedPlaces.set(element, place);
    }
    this.places[place] = element;
    this.start = Math.min(this.start, place);
    this.count++;
  }

  /** Removes an element and returns its slot, with which `add` can put it back. */
  remove(element: T): number | undefined {
    const place = this.getPlace(element);
    if (place === NO_PLACE) return undefined;
    this.release(element);
    this.places[place] = undefined;
    this.count--;
    return place;
  }

  clear(): void {
    for (const element of this) this.release(element);
    this.places = [];
    this.count = this.start = 0;
  }

  private release(element: T): void {
    if (!this.sharedPlaces?.delete(element)) element.place = NO_PLACE;
  }

  /** For every slot, how many elements come before it. */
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
    while (this.start < this.places.length && !this.places[this.start]) this.start++;
    // The array may grow, or be replaced, during the iteration.
    for (let place = this.start; place < this.places.length; place++) {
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
