import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import type { App } from "../app";

/** Keeps the configurator panels in step with the canvas and the scene. */
export function bindCustomizers(app: App): void {
  const { customizersController: customizers, renderer, connections, defaultChangesTracker: changes } = app;
  connections.connect(renderer.sigResize, () => customizers.onCanvasResize());
  connections.connect(renderer.sigPreRender, () => customizers.onPreRender());
  connections.connect(changes.sigUserInterfaceChange, (change) => customizers.onUserInterfaceChange(change));
  connections.connect(changes.sigLibraryObjectChange, (change) => {
    if (change.type === "MATERIAL" || change.type === "VISIBILITY") customizers.onLibraryObjectChange(change);
  });

  app.onEachScene((scene) => {
    scene.connect(changes.sigLibraryObjectChange, (change) => {
      const { type, self: switcher } = change;
      // The variants that a project is loaded with leave its own view alone.
      if (type !== "OBJECT_SWITCHER" || !(switcher instanceof ObjectSwitcher) || app.isImporting) return;
      app.orbitControls.setAttachedCamera(switcher.getCameraForActiveChild());
      customizers.onLibraryObjectChange(change);
    });
  });
}
