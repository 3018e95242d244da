export type GetNeighbours<T> = (object: T) => Iterable<T>;

/** Flood fill: removes from the set and returns everything connected to the seed, breadth first. */
export function flood<T>(
  objectsToCheckSet: Set<T>,
  getObjectNeighboursFunction: GetNeighbours<T>,
  seed: T | undefined = objectsToCheckSet.values().next().value,
): T[] {
  if (seed === undefined) return [];
  objectsToCheckSet.delete(seed);
  const reached: T[] = [seed];
  for (const object of reached) {
    for (const neighbour of getObjectNeighboursFunction(object)) {
      if (objectsToCheckSet.delete(neighbour)) reached.push(neighbour);
    }
  }
  return reached;
}

/** Splits objects into groups that are connected through neighbours, in the order of their first members. */
export function getContinuousComponents<T>(
  objectsList: Iterable<T>,
  getObjectNeighboursFunction: GetNeighbours<T>,
): T[][] {
  const rest = new Set(objectsList);
  const components: T[][] = [];
  // Iterates over a copy: reading the first member of a `Set` gets slower with every member deleted before it.
  for (const seed of [...rest]) {
    if (rest.has(seed)) components.push(flood(rest, getObjectNeighboursFunction, seed));
  }
  return components;
}
