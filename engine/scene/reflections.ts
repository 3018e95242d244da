import type { LibraryObject } from "../core/model/libraryObject";
import type { ReflectionSelection } from "./sceneServices";

/** Whether an object shows screen-space reflections. */
export function hasReflections(object: LibraryObject, ssr: ReflectionSelection | null): boolean {
  return ssr === null || ssr.contains(object);
}

/** The selection for what is below an object: all of it shows reflections when the object does. */
export function getSelectionBelow(
  object: LibraryObject,
  ssr: ReflectionSelection | null,
): ReflectionSelection | null {
  return hasReflections(object, ssr) ? null : ssr;
}
