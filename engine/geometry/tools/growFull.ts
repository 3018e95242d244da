interface Connected<T> {
  getNeighbours(): readonly T[];
}

/** Returns the elements and all that they are connected to, near ones first. */
export function growFull<T extends Connected<T>>(elements: Iterable<T>): Set<T> {
  const connected = new Set(elements);
  // The loop also visits the elements that it adds.
  for (const element of connected) for (const neighbour of element.getNeighbours()) connected.add(neighbour);
  return connected;
}
