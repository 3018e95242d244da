/*
 * Answers small questions about what kind of object something is and whether it shows.
 */
import { ClippingPlane } from "../objects/clipping/clippingPlane";
import { Hotspot } from "../objects/hotspot/hotspot";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import { BufferObject } from "../scene/meshes/bufferObject";
import type { Plugin } from "../scene/plugin/plugin";
import { flattenTrees } from "./treeNodes";

/**
 * A hidden ancestor hides the object as well. Under a switcher the object must also be the active
 * child: of two visible children, only the one whose id the switcher reports passes.
 */
export function isVisibleInSwitcher(object: Plugin): boolean {
  const { parent } = object;
  if (!object.isVisible() || (parent && !parent.isEffectivelyVisible())) return false;
  return !(parent instanceof ObjectSwitcher) || parent.getActiveChildId() === object.databaseId;
}

export function isHotspot(object: Plugin): object is Hotspot {
  return object instanceof Hotspot;
}

export function getClippingPlanes(roots: readonly Plugin[]): ClippingPlane[] {
  return flattenTrees(roots).filter((object) => object instanceof ClippingPlane);
}

export function isEmptyBufferObject(object: Plugin): boolean {
  return object instanceof BufferObject && object.isEmpty();
}
