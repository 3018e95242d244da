/*
 * Turns a mouse event into a gizmo event that carries its canvas pixel and viewport, from which a
 * ray into the scene can be made on demand.
 */
import { Ray } from "../core/math";
import type { Viewport } from "../render/viewport";
import { getCameraDirection, getCameraDirectionStart } from "../scene/cameras/cameraProjection";

export type PointerInputEvent = Pick<
  MouseEvent,
  "clientX" | "clientY" | "button" | "shiftKey" | "ctrlKey" | "altKey"
>;

export interface GizmoPointerEvent extends PointerInputEvent {
  // In device pixels from the canvas's bottom-left corner
  readonly canvasX: number;
  readonly canvasY: number;
  readonly viewport: Viewport;
}

export function createGizmoPointerEvent(
  { clientX, clientY, button, shiftKey, ctrlKey, altKey }: PointerInputEvent,
  viewport: Viewport,
  canvas: Pick<Element, "getBoundingClientRect">,
  pixelRatio: number,
): GizmoPointerEvent {
  const { left, top, height } = canvas.getBoundingClientRect();
  const canvasX = Math.floor((clientX - left) * pixelRatio);
  // Client coordinates grow downwards and these grow upwards: with a height of 300, a top of 10
  // and a pixel ratio of 2, a clientY of 110 gives (300 - 100) * 2 = 400.
  const canvasY = Math.floor((height - (clientY - top)) * pixelRatio);
  return { canvasX, canvasY, clientX, clientY, button, shiftKey, ctrlKey, altKey, viewport };
}

export function getPointerRay({ canvasX, canvasY, viewport }: GizmoPointerEvent): Ray {
  const { x, y } = viewport.getNormalizedCoordinates(canvasX, canvasY);
  return new Ray(getCameraDirectionStart(viewport.camera, x, y), getCameraDirection(viewport.camera, x, y));
}
