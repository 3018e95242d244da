import { Box3, type Matrix4 } from "../../core/math";
import type { Plugin } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";

/** The box around what a selection holds, in view space. Locked objects don't count. */
export function getSelectionBounds(selection: Selection, viewMatrix: Matrix4): Box3 {
  const box = new Box3();
  const toView = (object: Plugin) => object.getMatrix().premultiply(viewMatrix);
  const addObject = (object: Plugin) => box.union(object.getBBox(new Box3(), toView(object)));
  const addTree = (object: Plugin) => {
    if (object.isLocked()) return;
    addObject(object);
    if (object.canHaveChildren()) object.children.forEach(addTree);
  };

  const owner = selection.object;
  if (owner && selection.getVertices().size > 0) {
    const matrix = toView(owner);
    for (const position of selection.getVerticesPositions())
      box.expandByPoint(position.clone().applyMatrix4(matrix));
  } else if (owner && selection.getSubObjects().size > 0) {
    addObject(owner);
  } else {
    for (const object of selection.getObjects()) addTree(object);
  }
  return box;
}
