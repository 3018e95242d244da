import { type Matrix4, PerspectiveCamera, Vector3, Vector4 } from "../../../core/math";
import type { Viewport } from "../../../render/viewport";
import type { Plugin } from "../../../scene/plugin/plugin";
import { readWorldMatrix } from "../../../scene/plugin/pluginMatrices";

/** The view of an XR frame. */
export interface XRView {
  readonly viewMatrix: Matrix4;
  readonly projectionMatrix: Matrix4;
  readonly sceneTransformMatrix: Matrix4;
  /** x, y, width and height in device pixels. */
  readonly viewport: Vector4;
}

/** In CSS pixels from the top left corner of the canvas, as it was laid out before the page scaled it. */
export interface CanvasPoint {
  readonly x: number;
  readonly y: number;
  /** The coordinates of such a point are mirrored. */
  readonly isBehindCamera: boolean;
}

const origin = new Vector3();
const clip = new Vector4();

/** Where an object's origin shows on a canvas that was laid out with this width. */
export function projectToCanvas(
  object: Plugin,
  viewport: Viewport,
  canvasWidth: number,
  xrView: XRView | null,
): CanvasPoint {
  origin.setFromMatrixPosition(readWorldMatrix(object));
  if (xrView) return projectInXR(origin, xrView);
  const [point] = viewport.camera.projectTo2D(viewport, [origin]);
  const pixelRatio = viewport.canvasSize.x / canvasWidth;
  const { x, y } = viewport.getCanvasCSSCoordinatesFromViewportCoordinates(point, pixelRatio);
  return {
    x,
    y,
    isBehindCamera: point.z <= 0 && viewport.camera.getThreeCamera() instanceof PerspectiveCamera,
  };
}

function projectInXR(point: Vector3, view: XRView): CanvasPoint {
  clip.set(point.x, point.y, point.z, 1).applyMatrix4(view.sceneTransformMatrix);
  const { x, y, w } = clip.applyMatrix4(view.viewMatrix).applyMatrix4(view.projectionMatrix);
  const { z: width, w: height } = view.viewport;
  return {
    x: Math.floor((((x / w) * 0.5 + 0.5) * width) / devicePixelRatio),
    y: Math.floor((height - ((y / w) * 0.5 + 0.5) * height) / devicePixelRatio),
    isBehindCamera: w <= 0,
  };
}
