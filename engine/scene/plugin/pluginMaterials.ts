import type { Recorder } from "../../core/undoRedo";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "./plugin";

/**
 * What happens to the object's list when a material that isn't in it becomes the active one: "apply" takes only listed
 * materials, and "temporal" shows the material without listing it.
 */
export type ListAction = "apply" | "insert" | "replace" | "temporal";

type Material = MaterialInterface | null;

export function setActiveMaterial(
  plugin: Plugin,
  undoredo: Recorder,
  material: Material,
  listAction: ListAction,
  insertBefore: Material,
): void {
  const active = plugin.getActiveMaterial();
  if (listAction === "apply" || plugin.hasMaterial(material)) {
    plugin.material.setActiveMaterial(undoredo, material);
  } else if (listAction === "insert" || active === null) {
    plugin.addMaterialToList(undoredo, material, false, true, insertBefore);
  } else if (listAction === "temporal") {
    plugin.addTemporaryMaterialsToList([material]);
    plugin.material.setActiveMaterial(undoredo, material);
  } else if (listAction === "replace") {
    plugin.replaceMaterialInList(undoredo, material, active);
  }
}

export function replaceMaterialInList(
  plugin: Plugin,
  undoredo: Recorder,
  newMaterial: Material,
  oldMaterial: Material,
): void {
  if (newMaterial === oldMaterial) return;
  // Without an index, a listed material keeps its own.
  if (plugin.hasMaterial(oldMaterial)) {
    if (plugin.hasMaterial(newMaterial)) plugin.removeMaterialFromList(undoredo, newMaterial);
    plugin.material.replaceMaterialInList(undoredo, newMaterial, oldMaterial);
  }
  if (plugin.getActiveMaterial() === oldMaterial) plugin.material.setActiveMaterial(undoredo, newMaterial);
}

/** A new material goes to the front, and a copied one to the end, when no index is given. */
export function addMaterialToList(
  plugin: Plugin,
  undoredo: Recorder,
  material: Material,
  isCopy: boolean,
  active: boolean,
  insertBefore: Material,
): void {
  const place = isCopy ? null : (insertBefore ?? plugin.getMaterialList()[0]);
  plugin.material.addMaterialToList(undoredo, material, place);
  if (active) plugin.material.setActiveMaterial(undoredo, material);
}

/** Activates the next material before it removes the active one, so that undo activates that again. */
export function removeMaterialFromList(plugin: Plugin, undoredo: Recorder, material: Material): void {
  const list = plugin.material;
  if (plugin.getActiveMaterial() === material) {
    list.setActiveMaterial(undoredo, list.getNextMaterialInList(material));
  }
  list.removeMaterialFromList(undoredo, material);
}

/** The materials that show on the object: those of its children, each once, when it is a container. */
export function getAllMaterialsRecursive(
  plugin: Plugin,
  onlyEffectivelyVisible: boolean,
): MaterialInterface[] {
  if (onlyEffectivelyVisible && !plugin.isEffectivelyVisible()) return [];
  if (!plugin.canHaveChildren()) return plugin.getMaterialList();
  return [
    ...new Set(plugin.children.flatMap((child) => child.getAllMaterialsRecursive(onlyEffectivelyVisible))),
  ];
}
