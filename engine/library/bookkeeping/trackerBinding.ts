import type { Signal } from "../../core/signal";
import type { Recorder } from "../../core/undoRedo";
import type { LibraryChangeListener } from "../../loading/tracking/libraryChangeListener";
import type { UserInterface } from "../../ui/model/userInterface";
import { ImageDataSettings } from "../../ui/model/widgets/imageData";
import { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";

interface Entry {
  getDatabaseId(): string;
}

/** How a tracker follows the entries of one sub-library. */
interface Binding<E extends Entry> {
  readonly source: { getAll(): E[] };
  readonly added: Signal<E>;
  readonly removed: Signal<E>;
  bind(entry: E): void;
  unbind(entry: E): void;
  /** Drops the references to a removed entry. */
  release?(entry: E): void;
}

const binding = <E extends Entry>(row: Binding<E>) => row as Binding<Entry>;

/** The sub-libraries in the order in which they are bound. The user interface and the ground plane go between them. */
function getBindings(library: SceneLibrary, tracker: LibraryChangeListener, undoredo: Recorder) {
  const { animations, interactions, pluginSelections, transformationStates, materials, textures } = library;
  const { uv1Library, qeltEventLibrary, variableLibrary, dataSetLibrary } = library;
  return {
    animations: binding({
      source: animations,
      added: animations.sigAnimationAdded,
      removed: animations.sigAnimationRemoved,
      bind: tracker.bindAnimation,
      unbind: tracker.unbindAnimation,
      release: (animation) => interactions.removeAnimationFromAll(animation, undoredo),
    }),
    interactions: binding({
      source: interactions,
      added: interactions.sigInteractionAdded,
      removed: interactions.sigInteractionRemoved,
      bind: tracker.bindInteraction,
      unbind: tracker.unbindInteraction,
    }),
    selections: binding({
      source: pluginSelections,
      added: pluginSelections.sigSelectionAdded,
      removed: pluginSelections.sigSelectionRemoved,
      bind: tracker.bindPluginSelection,
      unbind: tracker.unbindPluginSelection,
      release: (selection) => {
        library.removePluginOrPluginSelectionFromSSR(selection, undoredo);
        interactions.removePluginSelectionFromAll(selection, undoredo);
      },
    }),
    states: binding({
      source: transformationStates,
      added: transformationStates.sigTransformationStateAdded,
      removed: transformationStates.sigTransformationStateRemoved,
      bind: tracker.bindTransformationState,
      unbind: tracker.unbindTransformationState,
      release: (state) => interactions.removeTransformationFromAll(state, undoredo),
    }),
    materials: binding({
      source: materials,
      added: materials.sigMaterialAdded,
      removed: materials.sigMaterialRemoved,
      bind: tracker.bindMaterial,
      unbind: tracker.unbindMaterial,
    }),
    textures: binding({
      source: textures,
      added: textures.sigTextureAdded,
      removed: textures.sigTextureRemoved,
      bind: (texture) => tracker.bindTexture(texture, ""),
      unbind: tracker.unbindTexture,
    }),
    uv1Data: binding({
      source: uv1Library,
      added: uv1Library.sigGeometryUV1DataAdded,
      removed: uv1Library.sigGeometryUV1DataRemoved,
      bind: tracker.bindGeometryUV1Data,
      unbind: tracker.unbindGeometryUV1Data,
    }),
    events: binding({
      source: qeltEventLibrary,
      added: qeltEventLibrary.sigEventAdded,
      removed: qeltEventLibrary.sigEventRemoved,
      bind: tracker.bindQeltEvent,
      unbind: tracker.unbindQeltEvent,
      release: (event) => interactions.removeEventFromAll(event, undoredo),
    }),
    variables: binding({
      source: variableLibrary,
      added: variableLibrary.sigAdd,
      removed: variableLibrary.sigRemove,
      bind: tracker.bindVariable,
      unbind: tracker.unbindVariable,
      release: (variable) => {
        if (!variableLibrary.isMoving) interactions.removeVariableFromAll(variable, undoredo);
      },
    }),
    dataSets: binding({
      source: dataSetLibrary,
      added: dataSetLibrary.sigAdd,
      removed: dataSetLibrary.sigRemove,
      bind: tracker.bindDataSet,
      unbind: tracker.unbindDataSet,
    }),
  };
}

/** Binds a tracker for the library's life. The recorder takes the steps with which removed entries are released. */
export function connectChangesTracker(
  library: SceneLibrary,
  tracker: LibraryChangeListener,
  undoredo: Recorder,
): void {
  if (library.trackers.includes(tracker)) return;
  library.trackers.push(tracker);
  const { uv1Data, events, variables, dataSets, ...first } = getBindings(library, tracker, undoredo);

  for (const object of library.objects) tracker.bindLibraryObject(object, library.objects);
  for (const row of Object.values(first)) follow(library, row);
  followUserInterfaces(library, tracker, undoredo);
  follow(library, uv1Data);
  library.soundLibrary.sigSoundDisposed.connect(({ id, sound }) => {
    library.forgetPersistedNodeIds([id]);
    library.interactions.removeSoundFromAll(sound, undoredo);
    library.markSaveHealDirty();
  });
  tracker.bindLibraryObject(library.groundPlane, library.objects);
  for (const material of library.groundPlane.getMaterialList()) tracker.bindMaterial(material);
  tracker.bindRendererSettings(library.rendererSettings);
  for (const row of [events, variables, dataSets]) follow(library, row);
}

/** Unbinds a tracker from the scene's content; it stays connected for what is added later. */
export function unbindContent(library: SceneLibrary, tracker: LibraryChangeListener): void {
  for (const object of library.getAll()) tracker.unbindLibraryObject(object);
  for (const element of library.uiLibrary.getAll()) tracker.unbindUserInterface(element);
  for (const { source, unbind } of Object.values(getBindings(library, tracker, null))) {
    for (const entry of source.getAll()) unbind(entry);
  }
}

export function bindAllUIsToTracker({ trackers, uiLibrary }: SceneLibrary): void {
  for (const tracker of trackers) {
    for (const element of uiLibrary.getAllRecursive()) tracker.bindUserInterface(element, uiLibrary.uis);
  }
}

function follow(
  library: SceneLibrary,
  { source, added, removed, bind, unbind, release }: Binding<Entry>,
): void {
  for (const entry of source.getAll()) bind(entry);
  added.connect((entry) => {
    bind(entry);
    library.markSaveHealDirty();
  });
  removed.connect((entry) => {
    unbind(entry);
    library.forgetPersistedNodeIds([entry.getDatabaseId()]);
    release?.(entry);
    library.markSaveHealDirty();
  });
}

function followUserInterfaces(
  library: SceneLibrary,
  tracker: LibraryChangeListener,
  undoredo: Recorder,
): void {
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
    if (removeUIFromAll) for (const element of elements) interactions.removeUIFromAll(element, undoredo);
  });
  uiLibrary.sigUIReplaced.connect(({ oldUi, newUi }) => {
    tracker.unbindUserInterface(oldUi);
    tracker.bindUserInterface(newUi, uiLibrary.uis);
    interactions.replaceUIForAll(oldUi, newUi, undoredo);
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
