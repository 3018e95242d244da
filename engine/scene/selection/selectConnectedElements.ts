import { Selection } from "./selection";

interface Connected<T> {
  getNeighbours(): readonly T[];
}

/** The elements and all that they are connected to, near ones first. */
export function growFull<T extends Connected<T>>(elements: Iterable<T>): Set<T> {
  const connected = new Set(elements);
  // The walk comes to the elements that it adds.
  for (const element of connected) for (const neighbour of element.getNeighbours()) connected.add(neighbour);
  return connected;
}

/** Selects the connected pieces of a mesh that the selected vertices or else edges or else faces are in. */
export function selectConnectedElements(selection: Selection): Selection {
  const result = new Selection();
  result.object = selection.object;
  if (selection.getVertices().size > 0) result.addVertices(growFull(selection.getVertices()));
  else if (selection.getEdges().size > 0) result.addEdges(growFull(selection.getEdges()));
  else result.addFaces(growFull(selection.getFaces()));
  return result;
}
