/*
 * Keeps references between the parts of a library consistent when objects or selections are
 * removed or replaced. Removal first collects what is referred to, so that sub-libraries without a
 * reference to an object aren't searched for it. Replacement goes to each holder directly. The
 * edits take a recorder, and the setters defined here store the former value beforehand, so undo
 * puts back exactly what was there.
 */
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { Interaction } from "../../interactions/model/interaction";
import type { ObjectOrSelection } from "../../interactions/objectLists";
import type { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { SkinJoint } from "../../scene/meshes/skinJoint";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { getClippingPlanes } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";

function getMentionedItems(interaction: Interaction): unknown[] {
  const parts = [...interaction.getActions(), ...interaction.getAllConditions()];
  const settings = parts.flatMap(({ additionalData }) => Object.values(additionalData));
  // A setting may wrap its object in a data field or be the object itself, so both forms are
  // unpacked. Plain values such as numbers get into the list too, which is harmless because
  // callers only ask whether an object is in it.
  return [...interaction.getAllInteractedObjects(), ...settings.map((value) => value?.data ?? value)];
}

/**
 * For each sub-library, a superset of the objects that it refers to. Taking an object out of a library looks at all of
 * its entries, so edits of many objects ask this first.
 */
export function getReferencedObjects(
  library: SceneLibrary,
): Record<Referrer | "pluginSelections", ReadonlySet<unknown>> {
  return {
    uiLibrary: library.uiLibrary.getReferencedPlugins(),
    animations: new Set(library.animations.getAllAnimatedPlugins()),
    interactions: new Set(library.interactions.getAll().flatMap(getMentionedItems)),
    pluginSelections: new Set(library.pluginSelections.getAllSelectedPlugins()),
    transformationStates: new Set(library.transformationStates.getAll().map((state) => state.getTarget())),
  };
}

/**
 * Each name is both a key of the lookup above and a property of the library with a
 * removePluginFromAll method. The loop in dropReferences depends on that.
 */
const REFERRERS = ["uiLibrary", "animations", "interactions", "transformationStates"] as const;
type Referrer = (typeof REFERRERS)[number];

/** Drops all references to objects that are about to be removed. */
export function dropReferences(
  library: SceneLibrary,
  objects: ReadonlySet<Plugin>,
  undoredo: Recorder,
): void {
  // Taken once, before any change. The sets may go stale during the loop, but as entries only
  // disappear there, they still cover every reference that is left.
  const referenced = getReferencedObjects(library);
  const highlighted = library.highlightController.getHighlitedObjects();
  for (const object of objects) {
    for (const name of REFERRERS)
      if (referenced[name].has(object)) library[name].removePluginFromAll(object, undoredo);
    removeFromSsr(library, object, undoredo);
    replaceInAR(library, object, "", undoredo);
    // No recorder is passed here, unlike in the calls around it.
    if (highlighted.has(object)) library.highlightController.remove(object);
  }
  // Selections take the whole set in one call instead of one call for each object.
  library.pluginSelections.removePluginsFromAll(objects, undoredo);
  removeSkinsWithBones(library, objects, undoredo);
  dropClippingTargets(library, objects, undoredo);
}

/** Drops the references to a named selection that leaves the scene. */
export function dropSelection(library: SceneLibrary, selection: PluginSelection, undoredo: Recorder): void {
  removeFromSsr(library, selection, undoredo);
  replaceInAR(library, selection, "", undoredo);
  library.interactions.removePluginSelectionFromAll(selection, undoredo);
  library.uiLibrary.removeReference(selection, undoredo);
  dropClippingTargets(library, new Set([selection]), undoredo);
}

/** A plane without a target cuts everything, so one that loses its target gets an empty selection instead. */
function dropClippingTargets(library: SceneLibrary, objects: ReadonlySet<unknown>, undoredo: Recorder): void {
  for (const plane of getClippingPlanes(library.objects)) {
    const target = plane.getTargetSelection();
    // A plane that is itself being removed needs no substitute target.
    if (!target || !objects.has(target) || objects.has(plane)) continue;
    // The substitute takes over the target's name and is added to the library through the
    // recorder, before the plane is pointed at it. Each affected plane gets a selection of its
    // own.
    const nothing = new PluginSelection(target.getName());
    library.pluginSelections.add(nothing, undoredo);
    replaceClippingTargets([plane], target, nothing, undoredo);
  }
}

/** Moves the references to an object, except those of animations, skins and clipping planes. */
export function moveReferences(
  library: SceneLibrary,
  oldObject: Plugin,
  newObject: Plugin,
  undoredo: Recorder,
): void {
  library.uiLibrary.replacePluginFromAll(oldObject, newObject, undoredo);
  library.interactions.replacePluginForAll(oldObject, newObject, undoredo);
  library.pluginSelections.replacePluginFromAll(oldObject, newObject, undoredo);
  library.transformationStates.replacePluginForAll(oldObject, newObject, undoredo);
  // The SSR choice and the AR export hold one item each, so they change only if that item is the
  // old object.
  if (library.ssrSelection === oldObject) setSsrSelection(library, newObject, undoredo);
  replaceInAR(library, oldObject, newObject.databaseId, undoredo);
}

/**
 * Choosing the current item again returns early, so no empty step is recorded.
 */
export function setSsrSelection(
  library: SceneLibrary,
  selection: ObjectOrSelection | null,
  undoredo: Recorder,
): void {
  const former = library.ssrSelection;
  if (selection === former) return;
  const set = (value: ObjectOrSelection | null) => {
    library.ssrSelection = value;
  };
  runEdit(
    undoredo,
    () => set(selection),
    () => set(former),
  );
}

export function removeFromSsr(library: SceneLibrary, item: ObjectOrSelection, undoredo: Recorder): void {
  if (library.ssrSelection === item) setSsrSelection(library, null, undoredo);
}

/**
 * Objects take precedence: a selection is looked up only if no object has the id.
 */
export function findObjectOrSelection(library: SceneLibrary, id: string | null): ObjectOrSelection | null {
  return id ? (library.getById(id) ?? library.pluginSelections.getById(id)) : null;
}

export function replaceInAR(
  { zintaraSettings }: SceneLibrary,
  { databaseId }: ObjectOrSelection,
  newId: string,
  undoredo: Recorder,
): void {
  const { arSettings } = zintaraSettings;
  // Compares ids rather than objects, since the settings store just the id. If another item is
  // exported, nothing is recorded.
  if (arSettings.exportedSelectionId !== databaseId) return;
  // Not through the library's setter, which would refuse the id while an undo hasn't brought the object back yet.
  const store = (id: string) => {
    arSettings.exportedSelectionId = id;
  };
  runEdit(
    undoredo,
    () => store(newId),
    () => store(databaseId),
  );
}

/** A mesh that loses one bone loses its whole skin. */
export function removeSkinsWithBones(
  library: SceneLibrary,
  bones: ReadonlySet<Plugin | null>,
  undoredo: Recorder,
): void {
  for (const mesh of library.getAllRecursive()) {
    // A joint may have no bone, which is why the set's type admits null.
    if (!(mesh instanceof BufferObject) || !mesh.skinJoints.some(({ joint }) => bones.has(joint))) continue;
    const former = mesh.skinJoints;
    const set = (joints: readonly SkinJoint[]) => {
      // The array is replaced, not emptied, so undo can assign the former one with its joints
      // untouched.
      mesh.skinJoints = joints;
    };
    runEdit(
      undoredo,
      () => set([]),
      () => set(former),
    );
  }
}

export function replaceBone(
  library: SceneLibrary,
  oldBone: Plugin,
  newBone: Plugin,
  undoredo: Recorder,
): void {
  for (const mesh of library.getAllRecursive()) {
    // The affected joints are picked before the edit and kept for undo. Filtering again by the new
    // bone would also catch joints that were bound to it from the start.
    const joints =
      mesh instanceof BufferObject ? mesh.skinJoints.filter(({ joint }) => joint === oldBone) : [];
    if (joints.length === 0) continue;
    const bind = (bone: Plugin) => {
      for (const skinJoint of joints) skinJoint.joint = bone;
      // Only the joints change here, while the mesh keeps the same array, so the change is
      // announced explicitly.
      mesh.emitChange(PluginChangeType.DEFAULT);
    };
    runEdit(
      undoredo,
      () => bind(newBone),
      () => bind(oldBone),
    );
  }
}

export function replaceClippingTargets(
  planes: readonly ClippingPlane[],
  oldTarget: ObjectOrSelection,
  newTarget: ObjectOrSelection | null,
  undoredo: Recorder,
): void {
  for (const { settings } of planes) {
    // Reads the stored target from the settings. Planes with a different target are skipped, so
    // callers can pass all planes.
    if (settings.targetSelection !== oldTarget) continue;
    const set = (target: ObjectOrSelection | null) => {
      settings.targetSelection = target;
    };
    runEdit(
      undoredo,
      () => set(newTarget),
      () => set(oldTarget),
    );
  }
}
