import type { Animation } from "../interactions/animation/animation";
import type { SceneLibrary } from "../library/sceneLibrary";
import type { Plugin } from "../scene/plugin/plugin";

// Requests name objects by database id or by name. An id wins.

export function findObject(library: SceneLibrary, nameOrId: string): Plugin | null {
  return library.getById(nameOrId) ?? library.getByName(nameOrId);
}

export function requireObject(library: SceneLibrary, nameOrId: string): Plugin {
  const object = findObject(library, nameOrId);
  if (!object) throw new Error(`Object ${nameOrId} not found.`);
  return object;
}

/** All objects of each name, in tree order. Throws for a name that none has. */
export function findObjects(library: SceneLibrary, namesOrIds: string | readonly string[]): Plugin[] {
  return [namesOrIds].flat().flatMap((nameOrId) => {
    const objects =
      library.getById(nameOrId) ??
      library.getAllRecursive().filter((object) => object.getName() === nameOrId);
    if (Array.isArray(objects) && objects.length === 0) throw new Error(`Object ${nameOrId} not found.`);
    return objects;
  });
}

export function findAnimations(library: SceneLibrary, name: string): Animation[] {
  const animations = library.animations.getAll().filter((animation) => animation.getName() === name);
  if (animations.length === 0) throw new Error(`No animations with name ${name} was found.`);
  return animations;
}
