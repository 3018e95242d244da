import type { Vector3 } from "../core/math";
import type { SceneLibrary } from "../library/sceneLibrary";
import type { Selector } from "../render/picking/selector";
import { Snapper, type SnapResult } from "../render/picking/snapper";
import type { Plugin } from "../scene/plugin/plugin";
import type { Selection } from "../scene/selection/selection";
import { type GizmoPointerEvent, getPointerRay } from "./gizmoPointerEvent";
import type { SnapProvider } from "./snapProvider";

/** Finds the vertex, edge, face or grid point that a dragged selection lands on. */
export class GeometrySnapping {
  readonly snapper = new Snapper();
  /** Kept between moves, since listing them walks the whole scene. */
  private candidates: Set<Plugin> | null = null;

  constructor(
    private readonly selector: Pick<Selector, "hit">,
    private readonly library: Pick<SceneLibrary, "getAllRecursive" | "getById">,
    private readonly selection: Selection,
  ) {}

  /** For when a drag has ended, or the selection or the scene tree has changed. */
  forgetCandidates(): void {
    this.candidates = null;
  }

  /** Draws the picking image and waits for it. */
  getSnappedPosition(
    event: GizmoPointerEvent,
    referencePoint: Vector3,
    settings: SnapProvider,
  ): SnapResult | null {
    if (!settings.enabled) return null;
    const { snapper, library } = this;
    const { viewport } = event;
    snapper.gridResolution = settings.gridResolution;
    snapper.snapToGrid = settings.gridSnapEnabled && settings.gridResolution !== 0;
    this.candidates ??= this.listCandidates();
    const hit = this.selector.hit({
      x: event.canvasX,
      y: event.canvasY,
      viewport,
      synchronous: true,
      objects: this.candidates,
      getObjectById: (id) => library.getById(id),
      excluded: this.selection,
      mask: snapper.getSelectionMask(),
    });
    const planeNormal = viewport.camera.getTargetViewData().lookAtVector;
    return snapper.getSnappedPosition({
      hit,
      ray: getPointerRay(event),
      referencePoint,
      planeNormal,
      noFallback: true,
    });
  }

  /** Ancestors are left out too: they would draw the dragged objects. */
  private listCandidates(): Set<Plugin> {
    const objects = new Set(this.library.getAllRecursive());
    const exclude = (object: Plugin) => void objects.delete(object);
    for (const selected of this.selection.getObjects()) {
      selected.forEachChildAndThis(exclude);
      selected.forEachParent(exclude);
    }
    return objects;
  }
}
