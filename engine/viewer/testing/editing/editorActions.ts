/*
 * Turns assignments, setter calls and a paste into edits that can be undone. The three small
 * functions read the former value and give runEdit one step that applies the new value and one
 * that restores the former. Parameter names matter here: takesRecorder finds these functions by
 * undoredo, and PICKS chooses their arguments by name.
 */
import { runEdit, type UndoRedo } from "../../../core/undoRedo";
import { pasteKeyframes } from "../../../interactions/animation/keyframesMap";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import type { Plugin } from "../../../scene/plugin/plugin";
import { Selection } from "../../../scene/selection/selection";
import type { PlainProperty } from "./plainProperties";

// What an editor makes of operations that record nothing by themselves

export function changeProperty(property: PlainProperty, newValue: unknown, undoredo: UndoRedo): void {
  const { owner, key } = property;
  // Read before the edit, as the undo step would otherwise find the new value.
  const former = Reflect.get(owner, key);
  runEdit(
    undoredo,
    () => Reflect.set(owner, key, newValue),
    () => Reflect.set(owner, key, former),
  );
}

interface SettingsHolder<Settings> {
  getSettings(): Settings;
  setSettings(settings: Settings): void;
}

/** For panels that change a copy of the settings. */
export function changeSettings<Settings>(
  holder: SettingsHolder<Settings>,
  settings: Settings,
  undoredo: UndoRedo,
): void {
  const former = holder.getSettings();
  runEdit(
    undoredo,
    () => holder.setSettings(settings),
    () => holder.setSettings(former),
  );
}

interface Named {
  getName(): string;
  setName(name: string): void;
}

export function rename(named: Named, name: string, undoredo: UndoRedo): void {
  const former = named.getName();
  runEdit(
    undoredo,
    () => named.setName(name),
    () => named.setName(former),
  );
}

/** With the baked UVs and the keys of the copied objects. */
export function paste(
  scene: SceneLibrary,
  objects: readonly Plugin[],
  parent: Plugin | null,
  undoredo: UndoRedo,
): void {
  const selection = new Selection();
  selection.addObjects(objects);
  scene.copyObjectSelection(selection);
  const copies = scene.getPasteObjectData();
  // Without paste data nothing is recorded.
  if (!copies) return;
  // The copies join the scene before their keys are pasted.
  for (const object of copies.objects) scene.add(object, undoredo, false, null, parent);
  for (const data of copies.uv1Data)
    runEdit(
      undoredo,
      () => scene.uv1Library.add(data),
      () => scene.uv1Library.remove(data),
    );
  for (const animation of scene.animations.getAll()) {
    // Each animation gets back only the keys copied from itself; a missing list counts as empty.
    const copied = scene.duplicatedAnimationKeyframes?.filter((copy) => copy.animation === animation) ?? [];
    for (const { animationKeyframes } of scene.getPasteAnimationData(copied, copies.sourceToNewObjects) ?? [])
      if (animationKeyframes) pasteKeyframes(undoredo, animation, animationKeyframes);
  }
}
