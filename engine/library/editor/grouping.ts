import { sceneObjects } from "../../core/model/sceneObjects";
import type { Recorder } from "../../core/undoRedo";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { EmptyObjectType } from "../../scene/groups/emptyObjectSettings";
import type { Plugin } from "../../scene/plugin/plugin";
import { moveObjects } from "../edits/treeEdits";
import type { SceneLibrary } from "../sceneLibrary";
import { isInSubtree } from "../treeNodes";

export interface TreePosition {
  readonly next: Plugin | null;
  readonly above: Plugin | null;
}

/** The deepest object that is above all the given ones, and so never one of them. */
export function findCommonParent(objects: readonly Plugin[]): Plugin | null {
  return (
    objects[0]?.findParent((ancestor) => objects.every(({ parent }) => isInSubtree(parent, ancestor))) ?? null
  );
}

/** Where a new object goes that stands for the given ones; the top of the scene when there are none. */
export function getPositionFromObjectsInTree(
  library: SceneLibrary,
  objects: readonly Plugin[],
  asFirstChild: boolean,
): TreePosition {
  if (objects.length === 0) return { next: library.objects[0] ?? null, above: null };
  if (asFirstChild) return { next: objects[0].children[0] ?? null, above: objects[0] };
  const above = findCommonParent(objects);
  return { next: objects.find(({ parent }) => parent === above) ?? null, above };
}

/** The nearest group at or above an object, under which panels can be listed. */
export function findPanelHolder(object: Plugin | null): Plugin | null {
  return object?.findParentAndThis((ancestor) => ancestor instanceof EmptyObject) ?? null;
}

/** Axes and boxes only mark a place. */
function isMarker(object: Plugin): boolean {
  return (
    object instanceof EmptyObject &&
    object.getType() === sceneObjects.EMPTY_OBJECT &&
    object.settings.visualType !== EmptyObjectType.GROUP
  );
}

/** Adds an object at the place of others, and moves them into it if it takes children. */
export function addPlugin(
  library: SceneLibrary,
  object: Plugin,
  undoredo: Recorder,
  objects: readonly Plugin[],
): void {
  library.sigBeforeChildChange.emit();
  const { next, above } = getPositionFromObjectsInTree(library, objects, false);
  if (object.canHaveChildren() && objects.length === 1 && !object.isGenerative()) {
    object.setOrientation(objects[0].getQuaternion(), objects[0].getEuler());
  }
  library.add(object, undoredo, false, next, above);
  if (object.canHaveChildren() && !isMarker(object))
    moveObjects(library, objects, undoredo, { next: null, parent: object });
  object.init(undoredo);
}

/** Replaces groups by their children, and returns those. */
export function ungroupObjects(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
): Plugin[] {
  const { uiLibrary } = library;
  const groups = objects.filter((object) => object.canHaveChildren() && library.contains(object));
  const moved = groups.flatMap((group) => {
    const holder = findPanelHolder(group.parent);
    for (const panel of uiLibrary.getByObjectListParent(group))
      uiLibrary.moveCustomizer(panel, undoredo, holder);
    const children = [...group.children];
    moveObjects(library, children, undoredo, { next: group, parent: group.parent });
    return children;
  });
  library.removeAll(groups, undoredo);
  return moved;
}
