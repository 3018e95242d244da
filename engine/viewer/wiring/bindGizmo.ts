import { constants } from "../../core/constants";
import { Vector4 } from "../../core/math";
import type { App } from "../app";

const { QELT_PURPLE: PURPLE, DEFAULT_SELECTION_TRANSPARENCY: OPACITY } = constants.COLOR;
const SELECTION_COLOR = new Vector4(PURPLE.r, PURPLE.g, PURPLE.b, OPACITY);

/** Before each view: outlines the selected objects, and moves the handles to where those are now. */
export function bindGizmo(app: App): void {
  const { gizmoController, selection, library, renderer, connections } = app;
  connections.connect(renderer.sigPreRender, ({ renderScene }) => {
    // Not on REMOVE, which an object that only moves within the tree reports too.
    for (const object of selection.getObjects())
      if (!library.contains(object)) selection.removeObject(object);
    if (gizmoController.isEnabled() && selection.getObjects().size > 0)
      renderScene.addSelectionTask({ selection, color: SELECTION_COLOR });
  });
  gizmoController.setPointControlDependencies(app.defaultChangesTracker, renderer.sigPreRender);
}
