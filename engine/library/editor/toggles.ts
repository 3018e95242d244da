/*
 * Holds switches for object state that can be undone. Both toggles record what each object had
 * before they change anything, so undoing a mixed choice makes it mixed again. One target value is
 * worked out for all objects, either from the argument or from their current state.
 */
import { type Recorder, runEdit } from "../../core/undoRedo";
import { MeshObject } from "../../scene/meshes/meshObject";
import { getNextViewType, type ViewType } from "../../scene/meshes/viewType";
import type { Plugin } from "../../scene/plugin/plugin";
import type { SceneLibrary } from "../sceneLibrary";
import type { Flag } from "../treeNodes";

export const TRANSFORMATION_HIDDEN: Flag<Plugin> = {
  get: (object) => object.isTransformationHidden(),
  set: (object, value) => object.setTransformationHidden(value),
};

/**
 * Without a value, a single unlocked object makes the toggle lock them all. For one locked and one
 * unlocked object the value is true; a second call then finds none unlocked and unlocks both.
 */
export function toggleLock(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  value = objects.some((object) => !object.isLocked()),
): void {
  const former = objects.map((object) => [object, object.isLocked()] as const);
  const lock = (getValue: (wasLocked: boolean) => boolean) => {
    for (const [object, wasLocked] of former) object.setLocked(getValue(wasLocked));
    // Set on undo as well, since both directions go through this function.
    library.highlightableObjectsNeedUpdate = true;
  };
  runEdit(
    undoredo,
    () => lock(() => value),
    () => lock((wasLocked) => wasLocked),
  );
}

/** Without a value, all meshes go to the type after that of the first. */
export function toggleViewType(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  value?: ViewType,
): void {
  const meshes = objects.filter((object) => object instanceof MeshObject);
  if (meshes.length === 0) return;
  // Worked out before the loop, because the first mesh changes type in it and would otherwise
  // shift the goal for the rest.
  const viewType = value ?? getNextViewType(meshes[0].getCurrentViewType(), library.isInEditMode());
  for (const mesh of meshes) {
    const former = mesh.getCurrentViewType();
    runEdit(
      undoredo,
      () => mesh.setViewType(viewType),
      () => mesh.setViewType(former),
    );
  }
}
