/*
 * Tells whether expressions class an object as a 3D object, and if so narrows it to Plugin.
 */
import type { LibraryObject } from "../../core/libraryObject";
import { EXPRESSION_ENTITY_TYPE, getEntityType } from "../../expressions/expressionEntity";
import type { Plugin } from "../../scene/plugin";

export function isSceneObject(object: LibraryObject | null): object is Plugin {
  return getEntityType(object) === EXPRESSION_ENTITY_TYPE.OBJECT_3D;
}
