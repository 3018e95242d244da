import { growFull } from "../../geometry/tools/growFull";
import { Selection } from "../selection/selection";

/** Selects the connected pieces of a mesh that the selected vertices or else edges or else faces are in. */
export function selectConnectedElements(selection: Selection): Selection {
  const result = new Selection();
  result.object = selection.object;
  if (selection.getVertices().size > 0) result.addVertices(growFull(selection.getVertices()));
  else if (selection.getEdges().size > 0) result.addEdges(growFull(selection.getEdges()));
  else result.addFaces(growFull(selection.getFaces()));
  return result;
}
