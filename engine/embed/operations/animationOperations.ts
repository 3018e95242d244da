/*
 * Lets API callers list, play, stop, pose and remove animations by name. Names need not be unique,
 * so each request is first resolved to all matching animations, and an unknown name throws before
 * anything is changed.
 */
import type { ApiContext } from "../apiContext";
import { findAnimations } from "../lookups";

interface AnimationRequest {
  readonly animationName: string;
}

/** A name stands for all animations that bear it. */
export const animationOperations = {
  // A name shared by several animations appears once for each of them.
  getAnimations: ({ app }: ApiContext) =>
    app.library.animations.getAll().map((animation) => animation.getName()),

  playAnimation({ app: { library } }: ApiContext, { animationName }: AnimationRequest): void {
    library.animations.playAnimations(findAnimations(library, animationName));
  },

  stopAnimation({ app: { library } }: ApiContext, { animationName }: AnimationRequest): void {
    library.animations.stopAnimations(findAnimations(library, animationName));
  },

  /** Poses the scene unless an animation is playing. */
  setAnimationPlayhead(
    { app: { library } }: ApiContext,
    { animationName, percentage }: AnimationRequest & { readonly percentage: number },
  ): void {
    if (percentage < 0 || percentage > 100) throw new Error("The percentage must be between 0 and 100.");
    for (const animation of findAnimations(library, animationName)) {
      // The percentage becomes a time within each animation's own length: 25 of a duration of 4
      // gives 1. It is set even while something plays; only the posing below is skipped.
      animation.editedTime = (animation.getDuration() * percentage) / 100;
      if (!library.animations.hasPlayingAnimation()) library.animations.applyAnimation(animation);
    }
  },

  removeAnimations(
    { app: { library } }: ApiContext,
    { animationNames }: { readonly animationNames: string | readonly string[] },
  ): void {
    // All names are resolved before the first removal, so one unknown name leaves every animation
    // in place.
    const animations = [animationNames].flat().flatMap((name) => findAnimations(library, name));
    // A name given twice yields the same animations twice; the set makes sure each is removed
    // once.
    for (const animation of new Set(animations)) library.animations.remove(animation, null);
  },
};
