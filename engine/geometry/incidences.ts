/**
 * The elements of a mesh list their neighbours in small lists, searched one by one. Every change makes a new list:
 * a walk is not disturbed by what it does to the mesh, and no list holds room to grow, which would double the memory
 * of a mesh.
 */
export type Incidences<T> = readonly T[];

export const NO_INCIDENCES: readonly never[] = Object.freeze([]);

/** Adds an element that is not listed yet, at the end or at the place it had before. */
export function addIncidence<T>(list: Incidences<T>, element: T, place = list.length): Incidences<T> {
  return place < 0 || list.includes(element) ? list : list.toSpliced(place, 0, element);
}

export function removeIncidence<T>(list: Incidences<T>, element: T): Incidences<T> {
  const place = list.indexOf(element);
  return place < 0 ? list : list.toSpliced(place, 1);
}
