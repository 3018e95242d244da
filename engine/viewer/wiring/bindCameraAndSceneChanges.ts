import type { Listeners } from "../../core/listeners";
import { QeltTime } from "../../core/qeltTime";
import type { App } from "../app";

/** Connects the scene's runtime to the viewer. A change that passes none of these signals must request its own render. */
export function bindCameraAndSceneChanges(app: App): void {
  const { library, renderer, orbitControls, ui, connections, defaultChangesTracker: changes } = app;
  const { interactions } = library;
  const requestRender = () => renderer.requestRender(); // without the signal's payload, which would be the count

  connections.connect(interactions.sigCameraRequest, ({ plugin, duration, interpolationType }) =>
    orbitControls.setAttachedCamera(plugin, duration, interpolationType),
  );
  connections.connect(changes.sigLibraryObjectChange, (change) => {
    requestRender();
    // The follow-up would sweep away materials whose users haven't been loaded yet.
    if (!app.isImporting) library.onLibraryObjectChange(change, app.undoredo);
  });
  // Such an object is simply not drawn, or keeps its last shape.
  connections.connect(changes.sigLibraryObjectError, ({ self, text, error }) =>
    console.warn(`${self.getName()}: ${text}`, error ?? ""),
  );
  connections.connect(changes.sigMaterialObjectChange, requestRender);
  connections.connect(library.rendererSettings.sigChange, requestRender);
  // A texture that arrives after the scene is shown emits nothing. Its failure is logged by those who wait for it.
  connections.connect(library.textures.sigTextureAdded, (texture) =>
    texture.load().then(requestRender, () => {}),
  );
  connections.connect(library.animations.sigAnimationsPlaying, requestRender);
  connections.connect(library.transformationStates.sigTransformationPlaying, requestRender);
  connections.connect(library.lookAtController.sigLookAtPlaying, requestRender);
  connections.connect(library.textures.textureAnimator.sigAnimateFired, requestRender);
  connections.connect(
    interactions.sigPendingActions,
    () => interactions.hasPendingActions() && requestRender(),
  );

  connections.connect(interactions.sigNeededAdditionalPopUp, (request) =>
    ui.fallbackModalUI.showPopup(request),
  );
  connections.connect(interactions.sigDebug, (message) => ui.debuggPopup.showPopup(message));
  app.onEachScene((scene) => startScene(app, scene));
}

function startScene(app: App, connections: Listeners): void {
  const { library, renderer, interactionsController, sceneManager, defaultChangesTracker: changes } = app;
  const isConfigured = Boolean(app.parameters.config);
  sceneManager.prepareConfigurator({ keepTemporaryMaterials: isConfigured });
  if (isConfigured) library.loadPendingTransformations();
  else interactionsController.applyInteractionsOnLoad();

  connections.connect(renderer.sigFrame, (elapsed) => {
    QeltTime.advanceFrame(elapsed);
    if (!app.isImporting) interactionsController.applyInteractionsOnUpdate();
  });
  // Only on-update interactions need display frames while nothing is drawn.
  renderer.loop.needsFrames = () => library.interactions.hasUpdateInteractions();
  connections.connect(changes.sigInteractionChange, () => renderer.loop.wake());

  const disconnect = connections.connect(renderer.sigPreRender, () => {
    disconnect();
    app.runInBackground(sceneManager.startCustomizers());
    app.runInBackground(library.soundLibrary.decodeShortSounds());
  });
  renderer.precompileShadersRequired = true;
  renderer.requestRender();
}
