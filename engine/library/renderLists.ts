/*
 * Works out which scene objects are listed for drawing, highlighting and snapping. Both cached
 * maps come from `listAround`, which starts with the roots and opens the ancestors of the focus:
 * the selection or, if that is empty, the active object. Flags on the library decide whether a map
 * is rebuilt, so a changed selection shows up only after a flag is raised. The snapping list is
 * cut down from a copy of the highlightable one.
 */
import { Camera } from "../scene/cameras/camera";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import { Light } from "../scene/lights/light";
import type { Plugin } from "../scene/plugin/plugin";
import type { Selection } from "../scene/selection/selection";
import type { SceneLibrary } from "./sceneLibrary";

/** True marks the objects that stand in for an ancestor of the selected or active objects. */
export type ObjectList = Map<Plugin, boolean>;

function getFocus({ activeObject }: SceneLibrary, selected: readonly Plugin[]): readonly Plugin[] {
  return selected.length > 0 || !activeObject ? selected : [activeObject];
}

/** Lists the roots, with each ancestor of a focus object replaced by its children. */
function listAround(
  roots: readonly Plugin[],
  focus: readonly Plugin[],
  getChildren: (parent: Plugin) => readonly Plugin[],
): ObjectList {
  const list: ObjectList = new Map(roots.map((root) => [root, false]));
  const expanded = new Set<Plugin>();
  for (const object of focus) {
    // Stopping at an expanded parent is enough, as its own ancestors were expanded in the same
    // climb.
    for (let parent = object.parent; parent && !expanded.has(parent); parent = parent.parent) {
      expanded.add(parent);
      for (const child of getChildren(parent)) list.set(child, true);
    }
  }
  // Comes last, because expanding a grandparent lists the parent again. With roots A(B(C, D), E)
  // and F and focus C, the climb adds C, D, B and E; without A and B, F, C, D and E remain.
  for (const parent of expanded) list.delete(parent);
  return list;
}

/** The outermost object that draws this one. */
function getDrawingAncestor(object: Plugin): Plugin {
  return object.parent?.isRenderInsteadOfChildren() ? getDrawingAncestor(object.parent) : object;
}

/** Returns the cached map, whatever the arguments, until something raises its flag. */
export function getObjectsToRender(
  library: SceneLibrary,
  selection: Selection | null,
  includeGroundPlane: boolean,
): ObjectList {
  if (!library.objectsToRenderNeedUpdate) return library.objectsToRender;
  const ground = library.groundPlaneEnabled && includeGroundPlane ? [library.groundPlane] : [];
  // A selected child of a group that draws as a whole is traded for that group, which so stays
  // closed. The active object isn't traded, and opens it.
  const selected = [...(selection?.getObjects() ?? [])].map(getDrawingAncestor);
  library.objectsToRenderNeedUpdate = false;
  library.objectsToRender = listAround(
    [...ground, ...library.objects],
    getFocus(library, selected),
    (parent) => (parent instanceof ObjectSwitcher ? parent.getPassThroughChildren() : parent.children),
  );
  return library.objectsToRender;
}

export function updateHighlightableObjects(library: SceneLibrary, selection: Selection | null): void {
  if (!library.highlightableObjectsNeedUpdate) return;
  const focus = getFocus(library, [...(selection?.getObjects() ?? [])]);
  library.highlightableObjectsNeedUpdate = false;
  library.highlightableObjects = listAround(library.getVisibleObjects(), focus, ({ children }) =>
    children.filter((child) => child.isEffectivelyVisible()),
  );
}

export function getHighlightableObjects(
  library: SceneLibrary,
  selection: Selection | null,
  includeLocked: boolean,
): ObjectList {
  updateHighlightableObjects(library, selection);
  const list = library.highlightableObjects;
  // A new map in both cases, so that `getSnappableObjects` can delete from it without touching the
  // cache.
  return new Map(includeLocked ? list : [...list].filter(([object]) => !object.isLocked()));
}

export function getSnappableObjects(
  library: SceneLibrary,
  selection: Selection | null,
  includeLocked: boolean,
): ObjectList {
  const list = getHighlightableObjects(library, selection, includeLocked);
  for (const object of list.keys())
    if (object instanceof Light || object instanceof Camera) list.delete(object);
  return list;
}
