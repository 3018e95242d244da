/*
 * Keeps the inputs of the last index query and tells whether new ones call for another drawing.
 * `set` replaces the stored inputs even when it reports no change, so the scene is collected from
 * the latest query either way.
 */
import type { LibraryObject } from "../../core/model/libraryObject";
import { equalSetsUnordered } from "../../core/values/sets";
import type { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import type { ObjectKeys, PickableGizmo } from "./hitQuery";

export interface SelectorInputs {
  readonly objects: ObjectKeys;
  readonly gizmo: PickableGizmo | null;
  readonly selection: Selection;
  readonly activeObject: Plugin | null;
  readonly activeCamera: Camera | null;
  readonly deepSelect: boolean;
  readonly selectableObjects: ReadonlySet<LibraryObject>;
  readonly renderModeActive: boolean;
}

/**
 * Booleans and single references, for which `!==` is enough. The selection and the sets may be
 * created anew for a query, so `set` compares their contents.
 */
const COMPARED_BY_IDENTITY = ["activeObject", "activeCamera", "deepSelect", "renderModeActive"] as const;

/** What the picking scene is collected from: the inputs of the last query. */
export class SelectorRenderData {
  inputs: SelectorInputs = {
    objects: new Set(),
    gizmo: null,
    selection: new Selection(),
    activeObject: null,
    activeCamera: null,
    deepSelect: false,
    selectableObjects: new Set(),
    renderModeActive: false,
  };

  /** Returns whether the index textures have to be drawn again. The gizmo requests its own renders. */
  set(inputs: SelectorInputs): boolean {
    const former = this.inputs;
    this.inputs = inputs;
    // Objects compare by their keys: a new collection with the same keys is no change, and the
    // same instance skips the comparison.
    return (
      COMPARED_BY_IDENTITY.some((name) => inputs[name] !== former[name]) ||
      !inputs.selection.equals(former.selection) ||
      !equalSetsUnordered(inputs.selectableObjects, former.selectableObjects) ||
      (inputs.objects !== former.objects &&
        !equalSetsUnordered(new Set(inputs.objects.keys()), new Set(former.objects.keys())))
    );
  }
}
