import type { Vector2Like } from "../../core/math";
import { SelectionMask } from "../../scene/selection/selectionMask";
import type { App } from "../app";

const OBJECTS_ONLY = Object.assign(new SelectionMask(), {
  vertex: false,
  edge: false,
  face: false,
  subobject: false,
});

/** From CSS pixels below the canvas's top-left corner to device pixels above its bottom-left one. */
export function touchPointToCanvasPixel(canvas: HTMLCanvasElement, { x, y }: Vector2Like): Vector2Like {
  const { width, height } = canvas.getBoundingClientRect();
  return { x: (x * canvas.width) / width, y: ((height - 1 - y) * canvas.height) / height };
}

export function pointerEventToCanvasPixel(
  canvas: HTMLCanvasElement,
  { clientX, clientY }: MouseEvent,
): Vector2Like {
  const { left, top } = canvas.getBoundingClientRect();
  return touchPointToCanvasPixel(canvas, { x: clientX - left, y: clientY - top });
}

/**
 * Puts the gizmo handle or the innermost object at a canvas pixel into `highlightedSet`. A synchronous test stalls the
 * GPU; the other kind gives what lay at the position of the test before it.
 */
export function updateHighlightedSet(
  app: App,
  { x, y }: Vector2Like,
  synchronous: boolean,
  deepSelect = true,
): void {
  const { library, gizmoController } = app;
  const hit = app.selector.hit({
    x,
    y,
    synchronous,
    deepSelect,
    viewport: app.renderer.viewport,
    gizmo: gizmoController.isEnabled() ? gizmoController.gizmo : null,
    objects: new Set(library.objects),
    getObjectById: (id) => library.getById(id),
    selectableObjects: deepSelect ? undefined : new Set(library.getHighlightableObjects(null, true).keys()),
    mask: OBJECTS_ONLY,
    renderModeActive: true,
    ignoreLocks: true,
  });
  app.highlightedSet.copy(hit);
}
