import { sceneObjects } from "../core/sceneObjects";
import type { ObjectOrSelection } from "../interactions/objectLists";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import type { Plugin } from "../scene/plugin/plugin";
import type { TextureConfig } from "../textures/textureConfig";
import { flattenTrees } from "./treeNodes";

export function isVisibleInSwitcher(object: Plugin): boolean {
  const { parent } = object;
  if (!object.isVisible() || (parent && !parent.isEffectivelyVisible())) return false;
  return !(parent instanceof ObjectSwitcher) || parent.getActiveChildId() === object.databaseId;
}

// Hotspots and clipping planes are recognised by their type, so that the library doesn't depend on their classes.

type Hotspot = Plugin & { readonly settings: { readonly textureConfig: TextureConfig } };
export type ClippingPlane = Plugin & { readonly settings: { targetSelection: ObjectOrSelection | null } };

export function isHotspot(object: Plugin): object is Hotspot {
  return object.getType() === sceneObjects.HOTSPOT;
}

function isClippingPlane(object: Plugin): object is ClippingPlane {
  return object.getType() === sceneObjects.CLIPPING_PLANE;
}

export function getClippingPlanes(roots: readonly Plugin[]): ClippingPlane[] {
  return flattenTrees(roots).filter(isClippingPlane);
}
