/*
 * Connects the copy buffers of the library with the duplicator. The copy functions fill
 * `duplicatedObject` and `duplicatedAnimationKeyframes`, and the paste functions clone what these
 * hold. Adding the clones to the scene or to an animation is left to the caller.
 */
import type { Animation } from "../../interactions/animation/animation";
import { AnimationSelection } from "../../interactions/animation/animationSelection";
import { collectKeyframeIds, type KeyframesMap } from "../../interactions/animation/keyframesMap";
import type { Selection } from "../../scene/selection/selection";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";
import type { DuplicatedKeyframes } from "./copyBuffers";
import type { CopyMap, PasteObjectData } from "./duplicator";

// A copy returns its timestamp, which identifies the buffer's content, or "" when there was nothing to copy.
// A paste leaves the buffers as they are.

export interface PasteKeyframesData {
  /**
   * Null when the buffer held no keyframes.
   */
  readonly animationKeyframes: KeyframesMap | null;
}

export interface PasteAnimationData extends PasteKeyframesData {
  /** A clone without keyframes. */
  readonly animation: Animation | null;
}

export function copyObjectSelection(library: SceneLibrary, selection: Selection): string {
  const copy = library.duplicator.getDuplicateObject(selection);
  if (copy.isEmpty()) return "";
  // Reached only with something to store, so an empty selection keeps the previous buffers.
  library.duplicatedObject = copy;
  // Runs after `getDuplicateObject`, which may have added bones to the selection; their keyframes
  // are then copied too.
  library.duplicatedAnimationKeyframes = copyAnimationsByObjects(library, selection);
  library.sigObjectCopied.emit(copy.getState());
  return String(copy.timestamp);
}

export function copyAnimationSelection(library: SceneLibrary, selection: AnimationSelection): string {
  const copy = library.duplicator.getDuplicateKeyframes(selection);
  if (copy.isEmpty()) return "";
  // Drops objects of an earlier copy, so that both buffers stem from the same copy.
  library.duplicatedObject = null;
  library.duplicatedAnimationKeyframes = [copy];
  return String(copy.timestamp);
}

/** The keyframes of the selected subtrees, in each animation that has any. */
export function copyAnimationsByObjects(
  { animations, duplicator }: SceneLibrary,
  selection: Selection,
): DuplicatedKeyframes[] {
  // Includes descendants, so selecting a group also copies the keyframes of what it contains.
  const objects = new Set(flattenTrees(selection.getObjects()));
  const copies = animations.getAll().map((animation) => {
    const animated = animation.getAllAnimatedPlugins().filter((object) => objects.has(object));
    const keys = new AnimationSelection();
    keys.animation = animation;
    keys.keyframes = collectKeyframeIds(animation.getKeyframes(), animated);
    return duplicator.getDuplicateKeyframes(keys);
  });
  return copies.filter((copy) => !copy.isEmpty());
}

/** Copied mesh elements go into the mesh that is being edited. */
export function getPasteObjectData(library: SceneLibrary): PasteObjectData | null {
  const { duplicator, duplicatedObject: copy, uv1Library } = library;
  // The active mesh matters only for copied elements. Copied objects are pasted as objects even
  // while a mesh is active.
  const target = copy?.geometry ? library.getActiveLineObject() : null;
  return duplicator.cloneFromDuplicateObject(copy, target, uv1Library, library.throwSentryErrorCb);
}

export function getPasteKeyframesData({
  duplicator,
  duplicatedAnimationKeyframes: copies,
}: SceneLibrary): PasteKeyframesData | null {
  // Uses the first buffer only: copying keyframes by themselves stores exactly one, whereas
  // copying objects can store one per animation.
  return copies?.length ? { animationKeyframes: duplicator.cloneFromDuplicateKeyframes(copies[0]) } : null;
}

export function getPasteAnimationData(
  { duplicator }: SceneLibrary,
  copies: readonly DuplicatedKeyframes[] | null,
  sourceToNewObjects?: CopyMap | null,
): PasteAnimationData[] | null {
  if (!copies?.length) return null;
  // The animation is cloned and then emptied, because its keyframes are returned beside it,
  // already moved to the new objects if a map is given.
  return copies.map((copy) => ({
    animationKeyframes: duplicator.cloneFromDuplicateKeyframes(copy, sourceToNewObjects),
    animation: copy.animation?.clone().clearKeyframes() ?? null,
  }));
}
