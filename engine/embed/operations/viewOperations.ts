import { Camera } from "../../scene/cameras/camera";
import { Selection } from "../../scene/selection/selection";
import type { ApiContext } from "../apiContext";
import { findObjects } from "../lookups";

export const viewOperations = {
  /** Frames the named objects, or the whole scene. */
  fitToView(
    { app }: ApiContext,
    request?: { readonly objectNameOrId?: string; readonly preventAnimation?: boolean },
  ): void {
    const { library, orbitControls } = app;
    const objects = request?.objectNameOrId ? findObjects(library, request.objectNameOrId) : library.getAll();
    const selection = new Selection();
    selection.addObjects(objects.filter((object) => object.isVisible() && !(object instanceof Camera)));
    orbitControls.fitToSelected(selection, {
      fitDistance: true,
      preventAnimation: request?.preventAnimation,
    });
  },
};
