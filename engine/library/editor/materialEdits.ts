/*
 * Assigns, replaces and clones materials, and keeps the library, the interactions and the second
 * UV sets in step with the objects. Assignment and replacement take whole subtrees and skip
 * members that cannot have a material. A second UV set belongs to a material and an object
 * together, so a new material needs its own entry made from the old one. Changes to these entries
 * are recorded as pairs of steps that undo each other.
 */
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ListAction } from "../../scene/plugin/pluginMaterials";
import { GeometryUV1Data } from "../collections/geometryUV1Data";
import { addMaterial } from "../edits/treeEdits";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";

export interface MaterialAssignment {
  readonly material: MaterialInterface;
  readonly listAction?: ListAction;
  readonly insertBefore?: MaterialInterface | null;
}

const getMaterialHolders = (roots: readonly Plugin[]) =>
  flattenTrees(roots).filter((object) => object.canHaveMaterial());

/** Returns a clone that is in the library and has the second UV sets of the subtree, but is assigned to no object. */
export function duplicateMaterial(
  library: SceneLibrary,
  object: Plugin,
  undoredo: Recorder,
  material: MaterialInterface,
): MaterialInterface {
  const { uv1Library } = library;
  const clone = material.clone();
  const holders = new Set(getMaterialHolders([object]));
  // Without such an object in the subtree the clone is returned without being added, and the loop
  // below copies nothing.
  if (holders.size > 0) addMaterial(library, clone, undoredo);
  for (const data of uv1Library.getAllUV1Data(material)) {
    // The material can have UV sets for objects outside the subtree; those stay with the original
    // alone.
    if (!holders.has(data.originalPlugin)) continue;
    const copy = new GeometryUV1Data(clone, data.originalPlugin, "", data.getUVs());
    // Taken before the edit, while the data is still in its place, because the undo has to put it
    // back there.
    const restore = uv1Library.rememberPlace(data);
    // The copy takes the place of the data in the object.
    runEdit(
      undoredo,
      () => uv1Library.add(copy),
      () => {
        // The copy has to leave first, as it holds the place that the data returns to.
        uv1Library.remove(copy);
        restore();
      },
    );
  }
  return clone;
}

export function setActiveMaterial(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  { material, listAction, insertBefore }: MaterialAssignment,
): void {
  library.materialSweeper.batch(() => {
    for (const object of getMaterialHolders(objects)) {
      // Inside the loop, so that a selection without any suitable object adds nothing to the
      // library.
      addMaterial(library, material, undoredo);
      object.setActiveMaterial(undoredo, material, listAction, insertBefore);
    }
  });
}

export function replaceMaterial(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  newMaterial: MaterialInterface,
  oldMaterial: MaterialInterface,
): void {
  library.materialSweeper.batch(() => {
    for (const object of getMaterialHolders(objects))
      replaceMaterialOn(library, object, undoredo, newMaterial, oldMaterial);
  });
}

/** Replaces a material on one object, and in the interactions and second UV sets that concern it. */
export function replaceMaterialOn(
  library: SceneLibrary,
  object: Plugin,
  undoredo: Recorder,
  newMaterial: MaterialInterface,
  oldMaterial: MaterialInterface,
): void {
  const { materials, interactions, uv1Library } = library;
  // The library gets the material before the object refers to it.
  addMaterial(library, newMaterial, undoredo);
  // Whichever of the two is out of use may be swept before an undo or redo needs it.
  if (materials.contains(oldMaterial))
    runEdit(
      undoredo,
      () => materials.add(newMaterial),
      () => materials.add(oldMaterial),
    );
  object.replaceMaterialInList(undoredo, newMaterial, oldMaterial);
  // The interactions and UV sets are only carried over between two PBR materials. For other pairs
  // the swap in the object's list is all that happens.
  if (!(newMaterial instanceof MaterialPBR && oldMaterial instanceof MaterialPBR)) return;
  interactions.replaceMaterialForAll(oldMaterial, newMaterial, object, materials, undoredo);
  for (const data of uv1Library.getAllUV1Data(oldMaterial)) {
    // Other objects may still use the old material, so their UV sets must stay.
    if (data.originalPlugin !== object) continue;
    const copy = new GeometryUV1Data(newMaterial, object, "", data.getUVs());
    // Has to come before the edit, which removes the data and with it the place to remember.
    const restore = uv1Library.rememberPlace(data);
    runEdit(
      undoredo,
      () => {
        uv1Library.remove(data);
        uv1Library.add(copy);
      },
      () => {
        uv1Library.remove(copy);
        restore();
      },
    );
  }
}
