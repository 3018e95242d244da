import { downloadBlob } from "../../core/files/download";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { ScreenshotRequest } from "./requests";
import type { ViewerServices } from "./viewerServices";

/** In pixels. The size comes from the project, and a larger image could lose the WebGL context. */
const MAX_SIDE = 16_384;

/** Renders a PNG off-screen and hands it to the user. Its width follows from its height and the camera's aspect. */
export function takeScreenshot(
  scene: SceneLibrary,
  viewer: ViewerServices,
  { camera: named, resolution, transparent }: ScreenshotRequest,
): void {
  const camera = named ?? viewer.getCurrentCamera().cloneWithParent();
  const canvas = viewer.renderer.getCanvas();
  camera.setAspect(camera.getAspectRatioSettings().getActiveCustomAspect() ?? canvas.width / canvas.height);
  const aspect = camera.getAspectRatioSettings().cameraAspect;
  const { w, h } = resolution ?? { w: canvas.width, h: canvas.height };
  const height = h === -1 ? Math.round((w === -1 ? canvas.width : w) / aspect) : h;
  const heightPixels = Math.floor(
    Math.min(height >= 1 ? height : canvas.height, MAX_SIDE, MAX_SIDE / aspect),
  );
  if (heightPixels === 0) return; // the canvas is hidden

  const settings = scene.rendererSettings.clone();
  if (transparent) settings.background.type = BackgroundType.NONE;
  const options = { camera, heightPixels, imageFormat: "png" };
  viewer.renderer.renderToImage({ options, settings }, (blob) => downloadBlob(blob));
}
