import type { App } from "../app";
import { PointerInput } from "../input/pointerInput";

/** Lets the mouse and fingers move the camera and trigger interactions. */
export function bindPointerInput(app: App): void {
  const { orbitControls, renderer, connections } = app;
  connections.connect(orbitControls.sigRenderRequest, () => renderer.requestRender());
  connections.connect(renderer.sigPreRender, ({ deltaTime }) => {
    if (orbitControls.update(deltaTime)) renderer.requestRender();
  });

  const input = new PointerInput(app);
  connections.connect(orbitControls.sigZoomWheelEnabled, (isEnabled) => {
    input.wheelZoomEnabled = isEnabled;
  });
  app.onEachScene((scene) => input.install(scene));
}
