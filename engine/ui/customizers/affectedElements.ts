// Which elements of the user interface a change of the scene can affect.
import type { SceneLibrary } from "../../library/sceneLibrary";
import { isInSubtree } from "../../library/treeNodes";
import type { Plugin } from "../../scene/plugin/plugin";
import type { UserInterface } from "../model/userInterface";
import { Customizer } from "../model/widgets/customizer";
import { getReferencedObjects } from "./widgets/switcherChoices";

/** The outermost customizer at or above an element. */
export function getCustomizerRoot(element: UserInterface | null): Customizer | null {
  if (element === null) return null;
  return getCustomizerRoot(element.parent) ?? (element instanceof Customizer ? element : null);
}

/** The elements that offer the object's materials or variants, and those listed at or below one of its ancestors. */
export function getAffectedByChoice(library: SceneLibrary, object: Plugin): UserInterface[] {
  const { uiLibrary, pluginSelections } = library;
  const objects = [object];
  object.forEachParent((parent) => objects.push(parent));
  return [
    ...uiLibrary.getByReferenceObjects([...objects, ...pluginSelections.getByPluginRecursive(object)]),
    ...uiLibrary.getByObjectListParentAndItsParents(objects),
  ];
}

/** The elements that refer to, or are listed under, the object or anything above or below it. */
export function getAffectedByVisibility({ uiLibrary }: SceneLibrary, object: Plugin): UserInterface[] {
  const isRelated = (other: Plugin | null) =>
    other !== null && (isInSubtree(other, object) || isInSubtree(object, other));
  return uiLibrary
    .getAllRecursive()
    .filter(
      (element) =>
        isRelated(element.getObjectListParent()) ||
        getReferencedObjects(element.getReferenceObject()).some(isRelated),
    );
}
