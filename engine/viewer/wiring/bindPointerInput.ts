import type { App } from "../app";
import { PointerInput } from "../input/pointerInput";

/** Lets the mouse and fingers move the camera and trigger interactions. */
export function bindPointerInput(app: App): void {
  const { orbitControls, renderer, connections } = app;
  connections.connect(orbitControls.sigRenderRequest, () => renderer.requestRender());
  connections.connect(renderer.sigPreRender, ({ deltaTime }) => {
    if (orbitControls.update(deltaTime)) renderer.requestRender();
  });

  // Frames may be slower than clicks, and each click must meet what the one before it has done.
  const applyEarlierClicks = () => app.library.interactions.applyPendingActions(0);
  connections.on(app.documentRoot, ["pointerdown", "keydown"], applyEarlierClicks, { capture: true }); // the widgets stop it

  const input = new PointerInput(app);
  connections.connect(orbitControls.sigZoomWheelEnabled, (isEnabled) => {
    input.wheelZoomEnabled = isEnabled;
  });
  app.onEachScene((scene) => input.install(scene));
}
