/*
 * Prepares a library for publishing by changing it in place, with each edit given the recorder.
 * Slow kinds are baked first, then unreachable objects and UI elements are removed, and finally
 * interactions are cleared of what has gone. The steps build on each other: pruning must see the
 * baked results, and the cleanup must see the pruned trees.
 */
import { RecursionType } from "../../core/model/objectNode";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { Recorder } from "../../core/undoRedo";
import type { Interaction } from "../../interactions/model/interaction";
import { waitForMeshes } from "../../objects/waitForMeshes";
import type { Plugin } from "../../scene/plugin/plugin";
import type { UserInterface } from "../../ui/model/userInterface";
import { isEmptyBufferObject } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";
import { pruneTrees } from "../treeNodes";
import { getIndispensableObjects } from "./indispensableObjects";

/** The kinds that are too slow to compute in a viewer. */
const BAKED_TYPES: readonly string[] = [
  sceneObjects.BEVEL,
  sceneObjects.SVG_OBJECT,
  sceneObjects.SIMPLIFY,
  sceneObjects.NURBS_OBJECT,
];

/** Reduces the scene to what a published project needs, and returns the nodes that remain, children first. */
export async function reduceForPublishing(
  library: SceneLibrary,
  undoredo: Recorder,
): Promise<(Plugin | UserInterface | Interaction)[]> {
  const slow = library
    .getAllRecursive()
    .filter((object) => BAKED_TYPES.includes(object.getType()) && object.isBakable());
  // Baking reads the meshes below the slow objects too, so their whole subtrees are awaited before
  // the objects themselves.
  await waitForMeshes(slow.flatMap((object) => object.getChildrenAndThisRecursive()));
  await Promise.all(slow.map((object) => object.waitTillReady(true)));
  for (const root of library.bake(slow, undoredo)) {
    // Only the descendants of a baked root are switched on. The root keeps its own visibility,
    // which the pruning below then looks at.
    for (const object of root.getChildrenRecursive()) object.setVisible(true);
  }
  removeUnreachableObjects(library, undoredo);
  removeUnreachableElements(library, undoredo);

  const { interactions, uiLibrary } = library;
  const { plugins, uis } = interactions.getAllInteractedObjects();
  // An interaction doesn't save an empty buffer object from removal, so references to objects
  // outside the library can be left and are dropped here.
  for (const object of plugins)
    if (!library.contains(object)) interactions.removePluginFromAll(object, undoredo);
  for (const element of uis)
    if (!uiLibrary.contains(element)) interactions.removeUIFromAll(element, undoredo);
  interactions.validateInteractions(undoredo, library);

  const order = RecursionType.POST_ORDER;
  return [
    ...library.getAllRecursive("", order),
    ...uiLibrary.getAllRecursive("", order),
    ...interactions.getAll(),
  ];
}

function removeUnreachableObjects(library: SceneLibrary, undoredo: Recorder): void {
  const { plugins, transformationStates } = library.interactions.getAllInteractedObjects();
  const interacted = new Set(plugins);
  // Targets of transformation states count as needed, but they aren't in the interacted set, so
  // they don't make their visible descendants reachable below a hidden ancestor.
  const needed = new Set([
    ...plugins,
    ...transformationStates.map((state) => state.getTarget()),
    ...getIndispensableObjects(library),
  ]);
  // A visible object below a hidden group stays only if some ancestor takes part in an
  // interaction, which might show the group. With no such ancestor it could never appear.
  const canShow = (object: Plugin) =>
    object.isVisible() &&
    (!object.findParent((ancestor) => !ancestor.isVisible()) ||
      !!object.findParent((ancestor) => interacted.has(ancestor)));
  const { dropped } = pruneTrees(
    library.objects,
    (object) => !isEmptyBufferObject(object) && (needed.has(object) || canShow(object)),
  );
  library.removeAll(dropped, undoredo);
}

function removeUnreachableElements({ interactions, uiLibrary }: SceneLibrary, undoredo: Recorder): void {
  const interacted = new Set(interactions.getAllInteractedObjects().uis);
  // An element at the top level without children is dropped even if an interaction refers to it.
  // Nested elements may be childless.
  const keep = (element: UserInterface) =>
    (element.isVisible() || interacted.has(element)) &&
    (element.parent !== null || element.children.length > 0);
  for (const element of pruneTrees(uiLibrary.uis, keep).dropped) uiLibrary.remove(element, undoredo);
}
