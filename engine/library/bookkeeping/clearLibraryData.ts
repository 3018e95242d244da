import type { SceneLibrary } from "../sceneLibrary";
import { unbindContent } from "./trackerBinding";

/** Empties the scene. Fonts, the ground plane, the project information and all settings stay. */
export function clearLibraryData(library: SceneLibrary): void {
  library.soundLibrary.stopSounds(); // once forgotten, nothing could stop them
  for (const tracker of library.trackers) unbindContent(library, tracker);

  library.tree.clear();
  library.activeObject = null;
  library.setSsrSelection(null);
  library.pBaseStateMap.clear();
  const collections = [
    library.materials,
    library.textures,
    library.animations,
    library.uiLibrary,
    library.interactions,
    library.pluginSelections,
    library.transformationStates,
    library.lookAtController,
    library.uv1Library,
    library.soundLibrary,
    library.qeltEventLibrary,
    library.variableLibrary,
    library.dataSetLibrary,
  ];
  for (const collection of collections) collection.clear();

  library.duplicatedObject = null;
  library.duplicatedAnimationKeyframes = null;
  library.updateObjectListsForRenderer();
  library.objectsToRender.clear();
  library.highlightableObjects.clear();
  library.zintaraPendingTransformationsToLoad = [];
  library.highlightController.clear();
  library.clearPersistedNodeIds();
  library.markSaveHealDirty();
}
