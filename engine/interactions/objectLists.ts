import type { Vector3 } from "../core/math";
import { Plugin } from "../scene/plugin/plugin";
import { PluginSelection } from "../scene/selection/pluginSelection";

/** What most actions and conditions apply to. */
export type ObjectOrSelection = Plugin | PluginSelection;

export function isObjectOrSelection(data: unknown): data is ObjectOrSelection {
  return data instanceof Plugin || data instanceof PluginSelection;
}

/** The members of a selection, or the one object. */
export function getObjects(target: ObjectOrSelection): Plugin[] {
  return target instanceof PluginSelection ? target.getObjects() : [target];
}

/** The node and its ancestors, nearest first. */
export function getAncestry<Node extends { readonly parent: Node | null }>(node: Node | null): Node[] {
  const chain: Node[] = [];
  for (let current = node; current !== null; current = current.parent) chain.push(current);
  return chain;
}

/** Whether the object, a member of the selection, or anything below them can carry a material. */
export function hasMaterialOwner(data: unknown): boolean {
  return (
    isObjectOrSelection(data) &&
    getObjects(data).some((object) => object.findChildAndThis((child) => child.canHaveMaterial()) !== null)
  );
}

/** The object's origin in world coordinates. */
export function getWorldPosition(object: Plugin): Vector3 {
  return object.getPosition().applyMatrix4(object.getParentMatrix());
}
