/*
 * Loads a project into the viewer behind a loading cover. `loadSceneWithModel` fetches the record,
 * sets up the cover, and starts at once or on play. `startLoading` then takes the lock and checks
 * whether the page may show the project, and `initModel` fills the library and adds configuration,
 * prompt and watermark. For a model that loads, the scene signal comes first, then the cover goes,
 * and then the ready message is sent.
 */
import { FilePurpose } from "../../api/enums";
import { type FetchedProject, fetchProject } from "../../api/requests/projectQueries";
import { createCloudUrl, Env } from "../../core/platform/cloud";
import { deployment } from "../../core/platform/deployment";
import { getUuidV4String } from "../../core/uuid";
import { QeltImportType } from "../../loading/load/importType";
import { createInteractionPromptElement } from "../../ui/overlay/interactionPromptOptions";
import { createLoadingScreenOptions } from "../../ui/overlay/loadingScreenOptions";
import type { App } from "../app";
import { isEmbeddingAllowed } from "./isEmbeddingAllowed";

/** Shows the project's loading cover, and loads the project at once or when the cover's play button is pressed. */
export async function loadSceneWithModel(app: App): Promise<void> {
  const project = await initProjectEnvironment(app);
  let loading: Promise<unknown> | undefined;
  const start = () => {
    // The start below and a press of play both come through here; `??=` makes them share one
    // loading, even after it has failed.
    loading ??= startLoading(app, project)
      .then(() => app.api.isReady())
      .catch((error) => {
        app.sigLoadFailed.emit(error); // the play button may be pressed long after `loadProject`
        throw error;
      });
    return loading;
  };
  let hasReturned = false;
  // Connected before the cover is set up, so that a press during the setup counts. Until this
  // function returns, it awaits the loading itself; later a rejection would have no one to handle
  // it, hence `runInBackground`.
  app.ui.getLoadingScreen().connectTo(() => (hasReturned ? app.runInBackground(start()) : start()), "play");
  await initLoadingScreen(app, project);
  if (!app.getWorkspace()) start();
  // Undefined while play has not been pressed: the function then returns with only the cover
  // shown.
  await loading;
  hasReturned = true;
}

/** Fetches the project as it was last published or, while it never was, as it is saved. */
async function initProjectEnvironment(app: App): Promise<FetchedProject> {
  const { published: projectId, ownerId, unsupported } = app.parameters;
  const sharedProject = app.library.projectInfo.isPublished();
  app.ui.setArUnsupported(unsupported);
  app.sharedProject = await app.whileAlive(
    fetchProject({ projectId, ownerId, sharedProject }, app.identityManager.cloud).catch((cause) => {
      // Any failure of the fetch is told in these words; the actual one is kept as `cause`.
      throw new Error("Project is not published.", { cause });
    }),
  );
  return app.sharedProject;
}

async function initLoadingScreen(
  { assetManager, ui, whileAlive }: App,
  { scene }: FetchedProject,
): Promise<void> {
  assetManager.loadImagesByPurpose(scene);
  const settings = scene.zintaraSettings?.customLoading as Parameters<typeof createLoadingScreenOptions>[0];
  const image = await assetManager.getFileByPurpose(FilePurpose.LOADING_CUSTOM);
  // Only an explicit `false` asks for a play button; with the setting absent, none is fetched.
  const playButton =
    settings?.autoplay === false ? await assetManager.getFileByPurpose(FilePurpose.PLAY_BUTTON_CUSTOM) : null;
  ui.initLoadingScreen(
    await whileAlive(createLoadingScreenOptions(settings, image, scene.thumbnails[0], playButton)),
  );
}

async function startLoading(app: App, project: FetchedProject): Promise<void> {
  if (app.isLoadingLocked) return console.warn("Attempting to load locked project.");
  // Set before the first await, so a second call in the meantime stops at the check above.
  app.setLoadingLock(true);
  await app.identityManager.initUser();
  // A workspace on the skip list loses the cover and loads nothing. A refused page emits its
  // reason without rejecting, so callers learn of it only by the signal.
  if (deployment.skipLoadWorkspaceIds.includes(app.getWorkspace()?.uuid ?? "")) app.ui.removeLoding();
  else if (isEmbeddingAllowed(app.parameters.settings.domains ?? [])) await initModel(app, project);
  else app.sigLoadFailed.emit("This page is not on a domain where the project may be embedded.");
  app.finishLoadingTime = new Date();
}

async function initModel(app: App, project: FetchedProject): Promise<void> {
  const { library, parameters, ui, whileAlive, lifetime: signal } = app;
  const [rootId] = project.rootNodes;
  // The record of a published copy doesn't list the project's copies.
  library.projectInfo.initialize({ ...project.scene, published: library.projectInfo.getPublished() });
  app.interactionsController.setProjectId(parameters.model);
  app.runInBackground(app.loadARandXRImages());
  // This path ends without importing the model, and emits its own signal in place of
  // `sigSceneLoaded`.
  if (parameters.ar_only) {
    app.renderer.canvas.classList.add("transparent");
    app.sigAROnlyLoaded.emit();
    ui.removeLoding();
    return;
  }

  await whileAlive(app.assetManager.initializeAssets());
  await app.runImport(() =>
    app.loader.progressiveLoad(QeltImportType.WITH_ADDING_TO_LIBRARY, rootId, project, { signal }),
  );
  // Needs the imported objects, so it follows the import. A failure in it is logged, and the
  // loading goes on.
  if (parameters.config) await whileAlive(loadConfiguration(app));
  await app.sceneManager.initializeScene();
  await initInteractionPrompt(app, project);
  library.projectInfo.setModelUuidToSave(rootId ?? getUuidV4String());
  initWatermark(app, project);
  app.sigSceneLoaded.emit();
  ui.removeLoding();
}

/** The project is shown without a configuration that can't be loaded. */
async function loadConfiguration({ library, api, parameters, lifetime }: App): Promise<void> {
  try {
    const configuration = await api.getProjectState({ stateId: parameters.config });
    for (const object of library.getAll()) object.clearTemporaryMaterials();
    // A texture that comes into view starts over, which would undo the configuration's pauses.
    const { textureAnimator } = library.textures;
    textureAnimator.canPlay();
    textureAnimator.updateUsedTextures(
      library.getAllUsedTextures(true),
      library.interactions.getAnimatedTexturesInUse(),
    );
    library.loadSceneConfiguration(configuration);
  } catch (error) {
    // Once the viewer is destroyed, a failure here is expected and isn't logged.
    if (!lifetime.aborted) console.error(error);
  }
}

async function initInteractionPrompt(
  { library, assetManager, ui, whileAlive }: App,
  { scene }: FetchedProject,
): Promise<void> {
  const settings = library.zintaraSettings.interactionPromptSettings;
  // Without such a file, the image in the settings stays as it is.
  if (scene.files?.some(({ purpose }) => purpose === FilePurpose.INTERACTION_PROMPT)) {
    settings.image = await assetManager.getFileByPurpose(FilePurpose.INTERACTION_PROMPT);
  }
  const prompt = await whileAlive(createInteractionPromptElement(settings));
  if (prompt) ui.initInteractionPrompt(prompt);
  else ui.removeInteractionPrompt();
}

/** A project that others may copy shows whose it is, and leads to the editor. */
function initWatermark(app: App, { scene }: FetchedProject): void {
  const access = app.getLink()?.access;
  if (access !== "cloneable" && access !== "template") return;
  const workspace = app.getWorkspace();
  // Encoded as a whole, so that its own `?` and `=` stay inside `next`: model `abc` gives
  // `%2Fkavrel%2F%3Fmodel%3Dabc`.
  const next = encodeURIComponent(`/kavrel/?model=${app.parameters.model}`);
  // A relative picture path is resolved against the cloud's address, or the page's if there is
  // none; an absolute one keeps its host.
  app.ui.updateWatermark({
    previewImage: workspace?.picture
      ? new URL(workspace.picture, app.identityManager.cloud || location.href).href
      : `${app.conf.assetsPath}/images/svg/defaultUiImage.svg`,
    title: scene.name,
    subtitle: workspace?.name,
    url: `${createCloudUrl(Env.Prod)}/project/?next=${next}`,
  });
}
