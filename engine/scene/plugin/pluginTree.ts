/*
 * Links objects into a tree, walks and copies that tree, and finds the object that a pick should
 * select. A parent listens to two signals of each child and answers both with
 * `childChangedCallback`, through which changes reach it from below. Connecting and removing a
 * child must therefore mirror each other: list, parent and both signals. Copying clones the
 * children first and then takes over the object's own properties.
 */
import type { LibraryObject } from "../../core/model/libraryObject";
import { ObjectNode } from "../../core/model/objectNode";
import type { RenderSceneOptions } from "../sceneServices";
import { copyUnwrappedUVs } from "../uvProjection/uv0Packing";
import { copyProjection } from "../uvProjection/uv0Projection";
import type { Plugin } from "./plugin";
import { PluginChangeType } from "./pluginEnums";

/** Connects the child to its new parent; the caller has removed it from the former one. */
export function setChild(plugin: Plugin, child: Plugin, insertBefore: Plugin | null): void {
  // A child that is already here would be listed and connected twice.
  if (child.parent === plugin) return;
  const { children } = plugin;
  const place = insertBefore
    ? children.findIndex(({ databaseId }) => databaseId === insertBefore.databaseId)
    : -1;
  // Without `insertBefore`, or if it isn't among the children, the child goes to the end. In [a,
  // b], inserting before b gives place 1 and [a, child, b].
  children.splice(place < 0 ? children.length : place, 0, child);
  child.setParent(plugin);
  child.sigChildChange.connect(plugin.childChangedCallback, plugin);
  child.sigChange.connect(plugin.childChangedCallback, plugin);
  // Called by hand, since becoming a child is no change that the child itself emits.
  plugin.childChangedCallback({ self: child, type: null, data: undefined });
  plugin.emitChange(PluginChangeType.DEFAULT);
}

export function unsetChildren(plugin: Plugin, children: readonly Plugin[]): void {
  // The caller may pass the object's own list. Looping over it while `splice` shortens it would
  // skip every second child.
  for (const child of [...children]) {
    const place = plugin.children.indexOf(child);
    if (place >= 0) {
      plugin.children.splice(place, 1);
      child.setParent(null);
    }
    // Also done for an object that isn't in the list, whose parent is left as it is.
    child.sigChange.disconnect(plugin.childChangedCallback, plugin);
    child.sigChildChange.disconnect(plugin.childChangedCallback, plugin);
    plugin.childChangedCallback({ self: child, type: null, data: undefined });
  }
  plugin.emitChange(PluginChangeType.DEFAULT);
}

export function getChildrenRecursive(plugin: Plugin, out: Plugin[]): Plugin[] {
  for (const child of plugin.children) getChildrenAndThisRecursive(child, out);
  return out;
}

export function getChildrenAndThisRecursive(plugin: Plugin, out: Plugin[]): Plugin[] {
  // Added before its children, so parents precede their descendants in the result.
  out.push(plugin);
  return getChildrenRecursive(plugin, out);
}

/** Makes an object like another one; settings, states, comments and credits aren't copied. */
export function copyPlugin(plugin: Plugin, other: Plugin): void {
  for (const child of [...other.children]) plugin.setChild(child.clone());
  plugin.copyTransformationInternal(other);
  plugin.name = other.name;
  plugin.visible = other.visible;
  plugin.locked = other.locked;
  plugin.turnedOn = other.turnedOn;
  // The projection is copied, so that changing one object's doesn't affect the other; none stays
  // none.
  plugin.uv0Projection = other.uv0Projection && copyProjection(other.uv0Projection);
  copyUnwrappedUVs(plugin, other);
  plugin.onUpdateUVProjection();
  if (plugin.canHaveMaterial()) {
    // The materials themselves are passed on, not clones, so both objects use the same ones.
    for (const material of other.getMaterialList()) plugin.addMaterialToList(null, material, true);
    plugin.setActiveMaterial(null, other.getActiveMaterial());
  }
  plugin.emitChange(PluginChangeType.DEFAULT);
}

export function fillCopyMap(plugin: Plugin, copy: Plugin, originalToCopyMap: Map<Plugin, Plugin>): void {
  originalToCopyMap.set(plugin, copy);
  // Children are paired by position. With three here and two in the copy, the third gets no entry
  // in the map.
  const count = Math.min(plugin.children.length, copy.children.length);
  for (let i = 0; i < count; i++) plugin.children[i].fillCopyMap(copy.children[i], originalToCopyMap);
}

/**
 * The id that picking reports for a hit: the innermost object, or the nearest one that may be selected. `originalLO`
 * is whose geometry was hit, which operators draw for their children.
 */
export function getSelectID(
  plugin: Plugin,
  options: RenderSceneOptions | null,
  originalLO: LibraryObject,
): string {
  // Takes precedence over the selectable objects.
  if (options?.deepSelect) return originalLO.databaseId;
  const selectable = options?.selectableObjects;
  if (!selectable || selectable.has(plugin)) return plugin.databaseId;
  let object = originalLO;
  // Climbs from the hit object to the first that is selectable: a mesh in a selectable group gives
  // the group. If none is, the climb ends at the root, whose id is returned.
  while (!selectable.has(object) && object instanceof ObjectNode && object.parent !== null)
    object = object.parent;
  return object.databaseId;
}
