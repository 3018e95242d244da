import { getTRSDecomposition } from "../../core/math/mathHelpers";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { MaterialInterface } from "../../materials/materialInterface";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import type { Plugin } from "../../scene/plugin/plugin";
import { recordTransform, restoreTransform } from "../../scene/plugin/pluginTransform";
import { getClippingPlanes, isHotspot } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees, isInSubtree } from "../treeNodes";
import { dropReferences, moveReferences, replaceBone, replaceClippingTargets } from "./objectReferences";

/** Before `next` among the children of `parent`, or at the top level without one. The parent of `next` wins. */
export interface Place {
  readonly next: Plugin | null;
  readonly parent: Plugin | null;
}

export function getPlace(library: SceneLibrary, object: Plugin): Place {
  return { next: library.getNextObject(object), parent: object.parent };
}

/**
 * Records an object's place and role there, its name, visibility and transform, and returns a function that restores
 * them. Moving it back wouldn't: formulas and angles can't be computed again. `destination` is where it goes meanwhile.
 */
function rememberPlace(library: SceneLibrary, object: Plugin, destination?: Place): () => void {
  const place = getPlace(library, object);
  const name = object.getName();
  const isVisible = object.isVisible(); // a switcher shows what is moved into it
  const transform = recordTransform(object);
  const restoreRole = object.parent?.rememberRole(object);
  const restoreDestination = destination && getContainer(destination)?.rememberRole(object);
  return () => {
    if (library.contains(object)) atomicMove(library, object, place, false);
    else atomicAdd(library, object, true, place);
    object.setName(name);
    object.setVisible(isVisible);
    object.changeWithoutSkin(() => restoreTransform(object, transform));
    restoreDestination?.();
    restoreRole?.();
  };
}

const getContainer = ({ next, parent }: Place) => next?.parent ?? parent;

// The steps, which record nothing

export function atomicAdd(library: SceneLibrary, object: Plugin, keepName: boolean, place: Place): void {
  library.sigBeforeChildChange.emit();
  for (const member of flattenTrees([object])) addAssetsOf(library, member, null);
  if (!keepName) object.setName(library.getNextAvailableName(object.getName()));

  const container = getContainer(place);
  if (object.parent !== container) object.parent?.unsetChildren([object]);
  if (container) container.setChild(object, place.next);
  else library.insert(object, place.next);

  requestDecalSort(library, object);
  for (const tracker of library.trackers) tracker.bindLibraryObject(object, library.objects);
  library.updateObjectListsForRenderer();
  library.markSaveHealDirty();
}

/** The object keeps its children, so that it can be added again whole. */
export function atomicRemove(library: SceneLibrary, object: Plugin): void {
  library.sigBeforeChildChange.emit();
  if (library.tree.isRoot(object)) library.tree.removeRoot(object);
  else object.parent?.unsetChildren([object]);

  requestDecalSort(library, object);
  for (const tracker of library.trackers) tracker.unbindLibraryObject(object);
  library.updateObjectListsForRenderer();
  library.markSaveHealDirty();
}

export function atomicMove(
  library: SceneLibrary,
  object: Plugin,
  place: Place,
  keepWorldTransform: boolean,
): void {
  library.sigBeforeChildChange.emit();
  const parent = getContainer(place);
  for (const tracker of library.trackers) tracker.bindObjectMove(object, object.parent, parent);
  const world = object.getMatrix();
  const isReparented = parent !== object.parent;
  atomicRemove(library, object);
  if (keepWorldTransform && isReparented) {
    const { success, pos, rot, scale } = getTRSDecomposition(
      world.premultiply(object.getParentMatrix(parent).invert()),
    );
    // A skin is placed by its joints, which stay; a sheared matrix has no rotation and scale to take.
    object.changeWithoutSkin(() => {
      object.setPosition(pos);
      if (!success) return;
      object.setOrientation(rot);
      object.setScale(scale);
    });
  }
  atomicAdd(library, object, true, { next: place.next, parent });
}

/** Gives an object without a material a copy of the default one. It has no name until it is in the library. */
export function completeMaterial({ materials }: SceneLibrary, object: Plugin): void {
  if (!object.canHaveMaterial() || object.getActiveMaterial()) return;
  const material = materials.getDefaultMaterial().clone();
  material.setName("");
  object.setActiveMaterial(null, material);
}

/** The textures come along by themselves, but unrecorded. */
export function addMaterial(
  { materials, textures }: SceneLibrary,
  material: MaterialInterface | null,
  undoredo: Recorder,
): void {
  if (!material || materials.contains(material)) return;
  if (undoredo) for (const texture of material.getTextures()) textures.add(texture, undoredo);
  materials.add(material, undoredo);
}

function addAssetsOf(library: SceneLibrary, object: Plugin, undoredo: Recorder): void {
  const { fonts, textures } = library;
  if (object.canHaveMaterial()) {
    completeMaterial(library, object);
    for (const material of [object.getActiveMaterial(false), ...object.getMaterialList()])
      addMaterial(library, material, undoredo);
  }
  const font = object.getFont();
  if (font) fonts.addFont(font);
  if (isHotspot(object)) textures.add(object.settings.textureConfig.texture, undoredo);
}

/** Looks at the whole subtree: a loaded or pasted group brings its decals along. */
function requestDecalSort(library: SceneLibrary, root: Plugin): void {
  const decal = root.findChildAndThis((object) => object instanceof PrimitiveSquarePlane && !!object.decal);
  if (decal) library.debouncedDecalsSort();
}

/** An object brings its materials along, which an undo has to take out again. */
function recordAssets(library: SceneLibrary, object: Plugin, undoredo: Recorder): void {
  if (undoredo) for (const member of flattenTrees([object])) addAssetsOf(library, member, undoredo);
}

// The edits

export function add(
  library: SceneLibrary,
  object: Plugin,
  undoredo: Recorder,
  keepName: boolean,
  place: Place,
): boolean {
  if (library.contains(object)) return false;
  recordAssets(library, object, undoredo);
  const restoreDestination = getContainer(place)?.rememberRole(object);
  runEdit(
    undoredo,
    () => atomicAdd(library, object, keepName, place),
    () => {
      atomicRemove(library, object);
      restoreDestination?.();
    },
  );
  return true;
}

/** Removes subtrees and all references to them, with one clean-up for all. Returns whether any was in the tree. */
export function removeAll(library: SceneLibrary, objects: readonly Plugin[], undoredo: Recorder): boolean {
  const present = objects.filter((object) => library.contains(object));
  if (present.length === 0) return false;
  const removed = new Set(flattenTrees(present));
  dropReferences(library, removed, undoredo);
  library.forgetPersistedNodeIds([...removed].map(({ databaseId }) => databaseId));

  for (const object of present) {
    if (!library.contains(object)) continue; // it went with an ancestor
    runEdit(undoredo, () => atomicRemove(library, object), rememberPlace(library, object));
  }
  library.deleteUnusedMaterials(undoredo);
  if (library.activeObject && removed.has(library.activeObject)) library.sigActiveLoDeleted.emit();
  library.markSaveHealDirty();
  return true;
}

/** Moves objects to one place, in their order. Returns whether any moved; none can move into itself. */
export function moveObjects(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  place: Place,
  keepWorldTransform = true,
): boolean {
  const movable = objects.filter(
    (object) => library.contains(object) && !isInSubtree(getContainer(place), object),
  );
  if (movable.length === 0) return false;
  for (const object of movable) {
    runEdit(
      undoredo,
      () => atomicMove(library, object, place, keepWorldTransform),
      rememberPlace(library, object, place),
    );
  }
  library.interactions.validateInteractions(undoredo, library);
  return true;
}

/** The new object goes to the given place, not to that of the old one, and takes over the references to it. */
export function replace(
  library: SceneLibrary,
  oldObject: Plugin,
  newObject: Plugin,
  place: Place,
  undoredo: Recorder,
): boolean {
  if (!library.contains(oldObject) || library.contains(newObject)) return false;
  const restore = rememberPlace(library, oldObject, place);
  recordAssets(library, newObject, undoredo);
  runEdit(
    undoredo,
    () => {
      atomicRemove(library, oldObject);
      atomicAdd(library, newObject, false, place);
    },
    () => {
      atomicRemove(library, newObject);
      restore();
    },
  );
  library.animations.replacePluginFromAll(oldObject, newObject, undoredo);
  moveReferences(library, oldObject, newObject, undoredo);
  replaceBone(library, oldObject, newObject, undoredo);
  replaceClippingTargets(getClippingPlanes(library.objects), oldObject, newObject, undoredo);
  // What is below the old object is lost, unless the new one brings objects of the same ids.
  const lost = flattenTrees(oldObject.children).filter(({ databaseId }) => !library.getById(databaseId));
  if (lost.length > 0) dropReferences(library, new Set(lost), undoredo);
  library.markSaveHealDirty();
  return true;
}

export function setActive(library: SceneLibrary, object: Plugin | null): void {
  const previous = library.activeObject;
  library.activeObject = object;
  library.updateObjectListsForRenderer();
  library.sigActiveLoChange.emit({ previous, new: object });
}

/** Puts the decals on each object into layers. */
export function sortDecals({ objects }: SceneLibrary): void {
  const nextLayers = new Map<Plugin, number>();
  for (const object of objects) object.sortDecals(nextLayers);
}
