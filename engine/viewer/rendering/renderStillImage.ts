/*
 * Renders a scene into a canvas and an encoded blob within one synchronous call. The size and
 * camera come from the request's options; the clip planes are adapted first, then the viewports
 * are built from that camera, and only then do the frames run. A thumbnail gets one final frame,
 * while a full image accumulates as many as the frame loop spends on refining a resting view.
 */
import { base64ToBinaryConvert } from "../../core/files/binary";
import type { RenderImageOptions } from "../../library/settings/renderImageOptions";
import type { SceneView } from "../../render/frame/renderInfo";
import { RenderViewport } from "../../render/frame/renderViewport";
import type { RendererBase } from "../../render/rendererBase";
import type { RenderMeshTask } from "../../render/scene/renderTasks";
import type { RenderedImage } from "../../render/thumbnails/imageRenderer";
import { Viewport } from "../../render/viewport";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { getClipPlanes, getZoomFraction } from "../controls/cameraConstants";
import { adaptNearPlane } from "../controls/nearPlane";
import { STATIC_FRAME_COUNT } from "./frameLoop";
import { updateConstantScreenSizeItems, updateRenderViewport } from "./viewSetup";

/**
 * Leaves out the viewport, which is made from the options instead.
 */
export interface StillImageRequest extends Omit<SceneView, "viewport"> {
  /** What the scene was made of. */
  readonly tasks: readonly RenderMeshTask[];
  readonly options: RenderImageOptions;
  readonly thumbnail: boolean;
  readonly showAspectRatioBars: boolean;
}

/** They fill the history of the temporal passes. */
const WARM_UP_FRAMES = 2;

/** Draws a processed scene off-screen, through a camera and at a size of its own. */
export function renderStillImage(renderer: RendererBase, request: StillImageRequest): RenderedImage {
  const { scene, tasks, settings, thumbnail, options } = request;
  const height = options.heightPixels;
  const width = Math.round(height * options.camera.settingsAspectRatio.cameraAspect);
  // The planes below are set on a clone, so the camera in the request keeps its own.
  const camera = options.camera.cloneWithParent();
  if (camera.getCameraType() === CameraType.PERSPECTIVE) {
    // As far away as on the screen, to tell distant surfaces apart and to cut off none.
    const { clipNear, clipFar } = camera.settingsCommon;
    const { near, far } = getClipPlanes(getZoomFraction(camera.getTargetDistance()));
    // Raises the planes but never lowers them: own planes of 1 and 1000 with 10 and 50,000 for the
    // distance become 10 and 50,000.
    camera.setClipPlanes(Math.max(clipNear, near), Math.max(clipFar, far));
  }
  // Applies to parallel cameras too, and comes after the planes above so that it has the last word
  // on the near one.
  adaptNearPlane(camera, tasks);
  const viewport = new Viewport({ x: width, y: height }, camera);
  const renderViewport = new RenderViewport();
  updateRenderViewport(renderViewport, viewport);
  renderViewport.showAspectRatioBars = request.showAspectRatioBars;
  updateConstantScreenSizeItems(scene, viewport);

  const frame = { scene, settings, thumbnail, viewport: renderViewport, staticScene: true, complete: true };
  const count = thumbnail ? 1 : STATIC_FRAME_COUNT;
  for (let i = 0; i < WARM_UP_FRAMES; i++) renderer.render(frame);
  // Warm-up frames stay out of the accumulation. Only the last frame goes to the readback, so a
  // full image takes 22 renders and a thumbnail 3.
  for (let i = 1; i <= count; i++)
    renderer.render({ ...frame, accumulate: !thumbnail, toReadback: i === count });

  const canvas = toCanvas(renderer.readImageData(thumbnail, { x: 0, y: 0, width, height }), width, height);
  return { canvas, blob: encode(canvas, `image/${options.imageFormat}`) };
}

/** The pixels come bottom row first. */
function toCanvas(pixels: Uint8Array, width: number, height: number): HTMLCanvasElement {
  const image = new ImageData(width, height);
  const stride = 4 * width;
  // `ImageData` starts with the top row, so the rows are copied in reverse: of three, row 0 lands
  // in row 2.
  for (let y = 0; y < height; y++)
    image.data.set(pixels.subarray(y * stride, (y + 1) * stride), (height - 1 - y) * stride);
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  canvas.getContext("2d", { willReadFrequently: true })?.putImageData(image, 0, 0);
  return canvas;
}

/** Through a data URL, the only way to encode at once. */
function encode(canvas: HTMLCanvasElement, type: string): Blob {
  return new Blob([base64ToBinaryConvert(canvas.toDataURL(type))], { type });
}
