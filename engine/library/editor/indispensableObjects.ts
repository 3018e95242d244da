import { getAncestry } from "../../interactions/objectLists";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import type { SceneLibrary } from "../sceneLibrary";

/** The cameras and the bones of skins, with their ancestors. They are needed even when hidden. */
export function getIndispensableObjects(library: SceneLibrary): Set<Plugin> {
  const cameras = library.getAllRecursive().filter((object) => object instanceof Camera);
  return new Set(
    [...cameras, ...library.getAllReferencedBones()].flatMap((object) => getAncestry<Plugin>(object)),
  );
}
