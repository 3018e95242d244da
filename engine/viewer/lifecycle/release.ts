import { releaseMeshTask } from "../../scene/meshTask";
import type { App } from "../app";

/** Runs every step, whatever becomes of the others. */
function runSteps(steps: Readonly<Record<string, () => unknown>>): void {
  for (const [name, step] of Object.entries(steps)) {
    try {
      step();
    } catch (error) {
      console.warn(`[App.destroy] ${name} failed`, error);
    }
  }
}

export function halt({ renderer, library, mouseController }: App): void {
  runSteps({
    // First, since the end of a drag queues actions.
    "mouseController.interruptInteraction": () => mouseController.interruptInteraction(),
    hibernation: () => Object.assign(renderer, { hybernating: true }),
    stopSounds: () => library.soundLibrary.stopSounds(),
    stopAnimations: () => library.animations.stopAnimations(),
    stopTextureAnimations: () => library.textures.textureAnimator.stopTextureAnimations(),
    interruptInteractions: () => library.interactions.interruptInteractions(),
    stopTransformations: () => library.transformationStates.stopAllTransformations(),
    stopLookAts: () => library.lookAtController.stopAllTransformations(),
  });
}

export function release(app: App): void {
  halt(app);
  app.connections.removeAll((error) => console.warn("[App.destroy] releasing a service failed", error));
}

/** Empties the library, and takes it out of all that the viewers of a page share. */
export function releaseScene({ library, selection, highlightedSet }: App): void {
  library.interactions.additionalPopupHandler = library.interactions.imageUploadHandler = undefined;
  library.clearLibraryData();
  library.debouncedDecalsSort.cancel();
  releaseMeshTask();
  selection.clear();
  highlightedSet.clear();
}
