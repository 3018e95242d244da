/*
 * Keeps selections in the entries of its base class, tells listeners when one comes or goes, and
 * keeps their members in step with the scene. Adding and removing go through the undoable wrappers
 * of the base class, with callbacks that lead back to `atomicAdd`; the atomic methods change the
 * entries first and emit afterwards. When a scene object is replaced or removed, each selection
 * that holds it is edited in a step of its own, whose undo sets the member list read before the
 * edit.
 */
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { Plugin } from "../../scene/plugin/plugin";
import type { PluginSelection } from "../../scene/selection/pluginSelection";
import { KeyedLibrary } from "./keyedLibrary";

/** The named selections of a scene. */
export class SelectionLibrary extends KeyedLibrary<PluginSelection> {
  readonly sigSelectionAdded = new Signal<PluginSelection>();
  readonly sigSelectionRemoved = new Signal<PluginSelection>();

  add(selection: PluginSelection, undoredo?: Recorder, keepName = false): boolean {
    return this.addUndoably(selection, undoredo, () => this.atomicAdd(selection, keepName));
  }

  remove(selection: PluginSelection, undoredo?: Recorder): boolean {
    // A selection that comes back is inserted before `next` and keeps its name, where a plain
    // `add` may rename it.
    return this.removeUndoably(selection, undoredo, (next) => this.atomicAdd(selection, true, next));
  }

  atomicAdd(selection: PluginSelection, keepName = false, before: PluginSelection | null = null): void {
    // The name is settled before the signal, so listeners see the final one.
    if (!keepName) selection.setName(this.getNextAvailableName(selection.getName()));
    this.insert(selection, before);
    this.sigSelectionAdded.emit(selection);
  }

  atomicRemove(selection: PluginSelection): void {
    // An id that isn't listed emits nothing.
    if (this.entries.delete(selection.databaseId)) this.sigSelectionRemoved.emit(selection);
  }

  /** With an object, only the selections that hold it directly. */
  override getAll(object?: Plugin | null): PluginSelection[] {
    // `getByPlugin` calls this again without an object, which ends the recursion.
    return object ? this.getByPlugin(object) : super.getAll();
  }

  getByPlugin(object: Plugin): PluginSelection[] {
    return this.getAll().filter((selection) => selection.contains(object));
  }

  /** The selections that hold the object or one of its ancestors. */
  getByPluginRecursive(object: Plugin): PluginSelection[] {
    return this.getAll().filter((selection) => selection.containsRecursively(object));
  }

  /** The first selection of exactly these objects, in any order. */
  getByPluginContent(objects: readonly Plugin[]): PluginSelection | null {
    return this.getAll().find((selection) => selection.equalsInPluginContent(objects)) ?? null;
  }

  getAllSelectedPlugins(): Plugin[] {
    // Selections of [a, b] and [b, c] give [a, b, c]: the set drops repeats and keeps the order of
    // first appearance.
    return [...new Set(this.getAll().flatMap((selection) => selection.getObjects()))];
  }

  replacePluginFromAll(oldObject: Plugin, newObject: Plugin, undoredo?: Recorder): void {
    for (const selection of this.getByPlugin(oldObject)) {
      // Swapping the objects back could not undo the case where `newObject` was a member already;
      // the full list can.
      const members = selection.getObjects();
      runEdit(
        undoredo,
        () => selection.replaceObject(oldObject, newObject),
        () => selection.setObjects(members),
      );
    }
  }

  removePluginFromAll(object: Plugin, undoredo?: Recorder): void {
    this.removePluginsFromAll(new Set([object]), undoredo);
  }

  /** In one step for each selection, since its undo restores all members. */
  removePluginsFromAll(objects: ReadonlySet<Plugin>, undoredo?: Recorder): void {
    for (const selection of this.getAll()) {
      const members = selection.getObjects();
      const removed = members.filter((member) => objects.has(member));
      // Selections that lose nothing record no step. With members [a, b, c] and objects {b, d},
      // `removed` is [b].
      if (removed.length === 0) continue;
      runEdit(
        undoredo,
        () => selection.removeObjects(removed),
        () => selection.setObjects(members),
      );
    }
  }
}
