import type { SceneLibrary } from "../sceneLibrary";
import { unbindContent } from "./trackerBinding";

const isClearable = (part: unknown): part is { clear(): void } =>
  typeof (part as { clear?: unknown } | null)?.clear === "function";

/**
 * Empties the scene. Fonts, the ground plane, the project information and all settings stay, but no reference to what
 * is gone.
 */
export function clearLibraryData(library: SceneLibrary): void {
  library.soundLibrary.stopSounds(); // once forgotten, nothing could stop them
  for (const tracker of library.trackers) unbindContent(library, tracker);

  for (const part of Object.values(library)) if (part !== library.fonts && isClearable(part)) part.clear();
  library.activeObject = null;
  library.setSsrSelection(null);
  library.zintaraSettings.arSettings.exportedSelectionId = null;
  library.duplicatedObject = null;
  library.duplicatedAnimationKeyframes = null;
  library.zintaraPendingTransformationsToLoad = [];
  library.updateObjectListsForRenderer();
  library.markSaveHealDirty();
}
