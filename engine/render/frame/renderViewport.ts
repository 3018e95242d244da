import { type Matrix3, Matrix4, Vector2 } from "../../core/math";
import type { ExternalView } from "../gl/framebuffers";

/** The view that a render call draws. Sizes are in device pixels. */
export class RenderViewport {
  canvasSize = new Vector2(1, 1);
  /** Of the view's area on the canvas. */
  resolution = new Vector2(1, 1);
  /** Of the renderer's targets: the resolution times the viewer's scale. */
  internalResolution = new Vector2(1, 1);
  clipNear = 0;
  clipFar = 0;
  viewMatrix = new Matrix4();
  projMatrix = new Matrix4();
  dofEnabled = false;
  /** The distance that is in focus. */
  dofOffset = 0;
  dofSize = 0;
  customAspectRatioEnabled = false;
  customAspectRatio = 1;
  showAspectRatioBars = true;
}

/** One eye of an XR session, which takes the place of the viewport's camera and of the canvas. */
export interface XRRenderView extends ExternalView {
  readonly viewMatrix: Matrix4;
  readonly projectionMatrix: Matrix4;
  /** Reflections of the real surroundings. */
  readonly cubemap: WebGLTexture | null;
  /** From scene space to the space of that cube map. */
  readonly cubemapRotation: Matrix3;
}
