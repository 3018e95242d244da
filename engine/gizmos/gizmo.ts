/*
 * Holds the sets of handles on show and numbers their handles, so that drawing and picking can
 * name one by a single integer. collectRenderTasks hands a handle its number, and
 * getSelectableByIndex turns a picked number back into the handle. The number rests on the set's
 * place in the list, so removing a set renumbers those behind it.
 */
import type { PickableGizmo } from "../render/picking/hitQuery";
import type { Camera } from "../scene/cameras/camera";
import type { RenderCollector } from "../scene/sceneServices";
import type { Selection } from "../scene/selection/selection";
import { GizmoSet } from "./gizmoSet";
import type { GizmoHandle } from "./handles/gizmoHandle";

/** A handle's pick index is its set's index times this, plus its own index in the set. */
const MAX_HANDLES_PER_SET = 100;

/** All handles that are shown: what the renderer draws over the scene, and what picking finds. */
export class Gizmo implements PickableGizmo {
  readonly gizmoSets: GizmoSet[] = [];
  visible = true;

  constructor(private readonly renderer: { requestRender(count: number): void }) {}

  setVisibility(visible: boolean): void {
    this.visible = visible;
  }

  /** The set isn't added. */
  createGizmoSet(handles?: readonly GizmoHandle[]): GizmoSet {
    return new GizmoSet(handles);
  }

  addSet(set: GizmoSet): void {
    if (this.gizmoSets.includes(set)) return;
    this.gizmoSets.push(set);
    this.renderer.requestRender(0);
  }

  removeSet(set: GizmoSet): void {
    const index = this.gizmoSets.indexOf(set);
    if (index < 0) return;
    set.removeLabels();
    this.gizmoSets.splice(index, 1);
    this.renderer.requestRender(0);
  }

  removeLabels(): void {
    for (const set of this.gizmoSets) set.removeLabels();
  }

  getActiveHandle(): GizmoHandle | undefined {
    return this.gizmoSets.map((set) => set.getActiveHandle()).find(Boolean);
  }

  isTransforming(): boolean {
    return this.getActiveHandle() !== undefined;
  }

  /**
   * Index 203 gives set 2 and handle 3, and an index past the end gives undefined. In a set of
   * more than 100 handles, the surplus would share numbers with the next set.
   */
  getSelectableByIndex(index: number): GizmoHandle | undefined {
    return this.gizmoSets[Math.floor(index / MAX_HANDLES_PER_SET)]?.handles[index % MAX_HANDLES_PER_SET];
  }

  collectRenderTasks(scene: RenderCollector, camera: Camera, skipped: Selection | null = null): void {
    if (!this.visible) return;
    for (const [setIndex, set] of this.gizmoSets.entries()) {
      const matrix = set.getMatrix();
      for (const [index, handle] of set.handles.entries()) {
        // A skipped handle still uses up its index, so the others keep theirs.
        if (!skipped?.isInSelection(handle))
          handle.collectRenderTasks(scene, camera, setIndex * MAX_HANDLES_PER_SET + index, matrix);
      }
    }
  }

  dispose(): void {
    // Loops over a copy, because removeSet splices the list and the loop would step over sets.
    for (const set of [...this.gizmoSets]) {
      this.removeSet(set);
      set.dispose();
    }
  }
}
