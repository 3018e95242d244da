export type GetNeighbours<T> = (object: T) => Iterable<T>;

/** Takes out of a set what is connected to a seed, nearest first and the seed before all. */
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
  // Not "while any are left": a set takes ever longer to find its first member when those before it are gone.
  for (const seed of [...rest]) {
    if (rest.has(seed)) components.push(flood(rest, getObjectNeighboursFunction, seed));
  }
  return components;
}
