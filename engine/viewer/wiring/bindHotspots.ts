/*
 * Creates the hotspot controller from the viewer's canvas, signals and services, disposes of it
 * with the connections, and passes it the canvas position after each resize.
 */
import { Vector2 } from "../../core/math";
import { HotspotController } from "../../ui/customizers/hotspots/hotspotController";
import type { App } from "../app";

/** Gives every hotspot a marker that follows it on the screen. */
export function bindHotspots(app: App): void {
  const { renderer, connections } = app;
  const hotspots = new HotspotController({
    canvas: renderer.canvas,
    wrapper: app.ui.getHotspotsWrapper(),
    viewport: renderer.viewport,
    interactionDispatcher: app.interactionsController,
    sigPreRender: renderer.sigPreRender,
    sigLibraryObjectChange: app.defaultChangesTracker.sigLibraryObjectChange,
    getLogger: app.getLogger,
    fontPrefix: app.fontPrefix,
  });
  // Kept on the app because the XR view is handed to it before rendering.
  app.hotspotBindings = hotspots;
  connections.add(() => hotspots.dispose());
  connections.connect(renderer.sigResize, () => {
    // These are relative to the browser's visible area, not to the page.
    const { left, top } = renderer.canvas.getBoundingClientRect();
    hotspots.setCanvasOffset(new Vector2(left, top));
  });
}
