/**
 * The elements around an element, in insertion order. An array that has been read is never modified: a
 * loop over it may safely edit the mesh.
 */
export interface Incidences<T> {
  readonly length: number;
  includes(element: T): boolean;
  indexOf(element: T): number;
  find(test: (element: T) => boolean): T | undefined;
}

/**
 * Most lists have a few elements. Every change makes a new array of them, without the spare capacity that would double
 * the memory of a mesh.
 */
const MAX_SHORT_LENGTH = 64;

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
  return list instanceof LongIncidences ? list.read() : (list as readonly T[]);
}

/** Adds an element that is not listed yet, at the end or at its former index. */
export function addIncidence<T>(list: Incidences<T>, element: T, place = list.length): Incidences<T> {
  if (place < 0 || list.includes(element)) return list;
  if (list instanceof LongIncidences) {
    list.insert(element, place);
    return list;
  }
  const elements = insert(list as readonly T[], element, place);
  return elements.length > MAX_SHORT_LENGTH ? new LongIncidences(elements) : elements;
}

/** Short lists are spelled out, because `toSpliced` takes three times as long. */
function insert<T>(list: readonly T[], element: T, place: number): T[] {
  if (place === list.length) {
    if (place === 0) return [element];
    if (place === 1) return [list[0], element];
    if (place === 2) return [list[0], list[1], element];
    if (place === 3) return [list[0], list[1], list[2], element];
  }
  return list.toSpliced(place, 0, element);
}

function remove<T>(list: readonly T[], place: number): readonly T[] {
  if (list.length === 1) return NO_INCIDENCES;
  const first = list[place > 0 ? 0 : 1];
  if (list.length === 2) return [first];
  const second = list[place > 1 ? 1 : 2];
  if (list.length === 3) return [first, second];
  return list.length === 4 ? [first, second, list[place > 2 ? 2 : 3]] : list.toSpliced(place, 1);
}

/** Removes the element at an index; does nothing for -1. */
export function removeIncidence<T>(list: Incidences<T>, element: T, place: number): Incidences<T> {
  if (place < 0) return list;
  if (!(list instanceof LongIncidences)) return remove(list as readonly T[], place);
  list.remove(element, place);
  return list;
}
