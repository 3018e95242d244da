import { type Recorder, runFollowUp } from "../../core/undoRedo";
import type { StoredItem } from "../../loading/storedItem";
import type { LibraryChangeListener } from "../../loading/tracking/libraryChangeListener";
import type { UserInterface } from "../../ui/model/userInterface";
import { ImageDataSettings } from "../../ui/model/widgets/imageData";
import { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import {
  ITEM_KIND_NAMES,
  ITEM_KINDS,
  type ItemKindRow,
  type ItemSignals,
  type TrackedKind,
} from "../itemKinds";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";

/** A tracker has a pair of functions for each of them, such as `bindAnimation` and `unbindAnimation`. */
const TRACKED_KINDS = ITEM_KIND_NAMES.filter(
  (kind): kind is TrackedKind => ITEM_KINDS[kind].getSignals !== null,
);

/**
 * Binds a tracker for the library's life: first to the objects, then to the items of each kind in the order of `ITEM_KINDS`. The
 * panels come before the UV data, and the ground plane and the renderer's settings before the events. The recorder takes
 * the steps with which removed items are released, also for trackers that come without one.
 */
export function connectChangesTracker(
  library: SceneLibrary,
  tracker: LibraryChangeListener,
  undoredo: Recorder,
): void {
  if (library.trackers.includes(tracker)) return;
  library.trackers.push(tracker);
  library.followUpRecorder = undoredo ?? library.followUpRecorder;
  for (const object of library.objects) tracker.bindLibraryObject(object, library.objects);
  for (const kind of TRACKED_KINDS) {
    if (kind === "GeometryUV1Data") followUserInterfaces(library, tracker);
    if (kind === "QeltEvent") bindGroundAndSettings(library, tracker);
    followItems(library, kind, tracker);
  }
  library.soundLibrary.sigSoundDisposed.connect(({ id, sound }) => {
    library.forgetPersistedNodeIds([id]);
    runFollowUp(library.followUpRecorder, (recorder) =>
      library.interactions.removeSoundFromAll(sound, recorder),
    );
    library.markSaveHealDirty();
  });
}

function bindGroundAndSettings(
  { groundPlane, objects, rendererSettings }: SceneLibrary,
  tracker: LibraryChangeListener,
): void {
  tracker.bindLibraryObject(groundPlane, objects);
  for (const material of groundPlane.getMaterialList()) tracker.bindMaterial(material);
  tracker.bindRendererSettings(rendererSettings);
}

/** Unbinds a tracker from the scene's content; it stays connected for what is added later. */
export function unbindContent(library: SceneLibrary, tracker: LibraryChangeListener): void {
  for (const object of library.getAll()) tracker.unbindLibraryObject(object);
  for (const element of library.uiLibrary.getAll()) tracker.unbindUserInterface(element);
  for (const kind of TRACKED_KINDS) {
    for (const item of ITEM_KINDS[kind].getCollection(library).getAll())
      tracker[`unbind${kind}`](item as never);
  }
}

export function bindAllUIsToTracker({ trackers, uiLibrary }: SceneLibrary): void {
  for (const tracker of trackers) {
    for (const element of uiLibrary.getAllRecursive()) tracker.bindUserInterface(element, uiLibrary.uis);
  }
}

function followItems(library: SceneLibrary, kind: TrackedKind, tracker: LibraryChangeListener): void {
  const { getCollection, release }: ItemKindRow = ITEM_KINDS[kind];
  const [added, removed]: ItemSignals<StoredItem> = ITEM_KINDS[kind].getSignals(library);
  for (const item of getCollection(library).getAll()) tracker[`bind${kind}`](item as never);
  added.connect((item) => {
    tracker[`bind${kind}`](item as never);
    library.markSaveHealDirty();
  });
  removed.connect((item) => {
    tracker[`unbind${kind}`](item as never);
    library.forgetPersistedNodeIds([item.databaseId]);
    runFollowUp(library.followUpRecorder, (recorder) => release(library, item, recorder));
    library.markSaveHealDirty();
  });
}

function followUserInterfaces(library: SceneLibrary, tracker: LibraryChangeListener): void {
  const { uiLibrary, interactions } = library;
  for (const element of uiLibrary.getAllRecursive()) tracker.bindUserInterface(element, uiLibrary.uis);
  uiLibrary.sigUIAdded.connect((element) => {
    tracker.bindUserInterface(element, uiLibrary.uis);
    library.markSaveHealDirty();
    addTexturesOf(library, element);
  });
  uiLibrary.sigUIRemoved.connect(({ ui, removeUIFromAll }) => {
    const elements = flattenTrees([ui]);
    tracker.unbindUserInterface(ui);
    library.forgetPersistedNodeIds(elements.map(({ databaseId }) => databaseId));
    library.markSaveHealDirty();
    if (!removeUIFromAll) return;
    runFollowUp(library.followUpRecorder, (recorder) => {
      for (const element of elements) interactions.removeUIFromAll(element, recorder);
    });
  });
  uiLibrary.sigUIReplaced.connect(({ oldUi, newUi }) => {
    tracker.unbindUserInterface(oldUi);
    tracker.bindUserInterface(newUi, uiLibrary.uis);
    runFollowUp(library.followUpRecorder, (recorder) => {
      interactions.replaceUIForAll(oldUi, newUi, recorder);
      // The new panel may hold a widget with the id of one that has left with the old panel.
      for (const element of flattenTrees(oldUi.children))
        if (!uiLibrary.contains(element))
          interactions.replaceUIForAll(element, uiLibrary.getById(element.databaseId), recorder);
    });
    library.markSaveHealDirty();
  });
}

function addTexturesOf({ textures, uiLibrary }: SceneLibrary, element: UserInterface): void {
  const { settings } = element;
  if (settings instanceof ImageDataSettings) {
    // An image of an older layout arrives late, possibly after its project was closed.
    settings.sigLegacyTextureLoaded.connect(
      (texture) => uiLibrary.contains(element) && textures.add(texture),
    );
    textures.add(settings.texture);
  } else if (settings instanceof SwitcherSettings) {
    for (const config of settings.__preloadedPreviewConfigs__ ?? []) textures.add(config?.texture);
  }
}
