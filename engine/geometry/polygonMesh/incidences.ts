/** The elements around an element, in insertion order. Reading gives a copy, so a loop over it may edit the mesh. */
export interface Incidences<T> {
  readonly length: number;
  includes(element: T): boolean;
  indexOf(element: T): number;
  find(test: (element: T) => boolean): T | undefined;
}

/** Longer lists get a `Set`. */
const MAX_SHORT_LENGTH = 64;
/** Most lists have no more elements. */
const USUAL_LENGTH = 4;

export const NO_INCIDENCES: readonly never[] = [];

/** The elements around the hub of a fan, of which there can be very many. */
class LongIncidences<T> implements Incidences<T> {
  private readonly members: Set<T>;
  /**
   * Where the list begins in `elements`. A hub is taken apart from the front, and put together again there, so the
   * elements before an index are moved when they are the fewer.
   */
  private start = 0;
  private snapshot: readonly T[] | null = null;

  constructor(private readonly elements: T[]) {
    this.members = new Set(elements);
  }

  get length(): number {
    return this.members.size;
  }

  includes(element: T): boolean {
    return this.members.has(element);
  }

  indexOf(element: T): number {
    return this.includes(element) ? this.elements.indexOf(element, this.start) - this.start : -1;
  }

  find(test: (element: T) => boolean): T | undefined {
    for (let i = this.start; i < this.elements.length; i++)
      if (test(this.elements[i])) return this.elements[i];
    return undefined;
  }

  read(): readonly T[] {
    this.snapshot ??= this.elements.slice(this.start);
    return this.snapshot;
  }

  insert(element: T, place: number): void {
    this.snapshot = null;
    this.members.add(element);
    if (this.start > 0 && place < this.length / 2) {
      this.elements.copyWithin(this.start - 1, this.start, this.start + place);
      this.start--;
      this.elements[this.start + place] = element;
    } else {
      this.elements.splice(this.start + place, 0, element);
    }
  }

  remove(element: T, place: number): void {
    this.snapshot = null;
    this.members.delete(element);
    if (place < this.length / 2) {
      this.elements.copyWithin(this.start + 1, this.start, this.start + place);
      this.start++;
    } else {
      this.elements.splice(this.start + place, 1);
    }
  }
}

export function readIncidences<T>(list: Incidences<T>): readonly T[] {
  return list instanceof LongIncidences ? list.read() : (list as readonly T[]).slice();
}

/** Adds an element that is not listed yet, at the end or at its former index. */
export function addIncidence<T>(list: Incidences<T>, element: T, place = list.length): Incidences<T> {
  if (place < 0 || list.includes(element)) return list;
  if (list instanceof LongIncidences) {
    list.insert(element, place);
    return list;
  }
  const elements = insert(list as T[], element, place);
  return elements.length > MAX_SHORT_LENGTH ? new LongIncidences(elements) : elements;
}

/**
 * Arrays are made for the usual number of elements at once, and longer ones for exactly what they hold: `push` would
 * make room for another sixteen, which would double the memory of a mesh.
 */
function insert<T>(list: T[], element: T, place: number): T[] {
  if (list.length >= USUAL_LENGTH) return list.toSpliced(place, 0, element);
  if (list.length === 0) {
    const elements = [element, element, element, element];
    elements.length = 1; // keeps the room
    return elements;
  }
  list.push(element);
  if (place < list.length - 1) {
    list.copyWithin(place + 1, place);
    list[place] = element;
  }
  return list;
}

function remove<T>(list: T[], place: number): readonly T[] {
  if (list.length === 1) return NO_INCIDENCES;
  list.copyWithin(place, place + 1);
  list.pop();
  return list;
}

/** Removes the element at an index; does nothing for -1. */
export function removeIncidence<T>(list: Incidences<T>, element: T, place: number): Incidences<T> {
  if (place < 0) return list;
  if (!(list instanceof LongIncidences)) return remove(list as T[], place);
  list.remove(element, place);
  return list;
}
