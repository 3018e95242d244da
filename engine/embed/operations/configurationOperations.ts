/*
 * Reads, stores and restores the scene's configuration for the embedding API. Reading and saving
 * start from the shareable configuration, which the library builds from the interaction placements
 * and the attached camera. Loading takes either a configuration or the id of a stored one, which
 * is fetched and passed through a check first. Loads share `latestStateLoad` on the context, so
 * the one asked for last wins.
 */
import { createProjectStateId, fetchProjectState } from "../../api/requests/projectStates";
import type { ProjectState, SceneConfiguration } from "../../library/configuration/stateRecords";
import type { ApiContext } from "../apiContext";
import { sceneConfiguration } from "../requests/configurationChecks";

function shareableProjectConfig({ app }: ApiContext): SceneConfiguration {
  const placements = app.customizersController.getFuiInteractionPlacmentMap();
  return app.library.getShareableProjectConfiguration(placements, app.orbitControls.getAttachedCamera());
}

/** The stored configuration of that id, or else the current one. */
async function getProjectState(
  context: ApiContext,
  request?: { readonly stateId?: string },
): Promise<SceneConfiguration> {
  // An empty id counts as none, so `loadProjectState` with an empty string applies the current
  // configuration again.
  if (!request?.stateId) return shareableProjectConfig(context);
  const { app } = context;
  const stored: unknown = await app.whileAlive(
    fetchProjectState(request.stateId, app.parameters.model, app.domain),
  );
  sceneConfiguration(stored, "the stored state"); // any visitor can store one
  return stored as SceneConfiguration;
}

export const configurationOperations = {
  shareableProjectConfig,
  getProjectState,

  getConfigurationOptions: ({ app }: ApiContext) => app.library.getConfigurationOptions(),
  getConfigurationState: ({ app }: ApiContext) => app.library.getCurrentConfigurationState(),

  setConfigurationState(
    { app: { library } }: ApiContext,
    { state }: { readonly state: readonly ProjectState[] },
  ) {
    return library.setCurrentConfigurationState(library.projectStatesToCurrStateProps(state));
  },

  /** Resolves with the id under which the platform has stored the current configuration. */
  saveProjectState(context: ApiContext): Promise<string> {
    return createProjectStateId(
      context.app.parameters.model,
      shareableProjectConfig(context),
      context.app.domain,
    );
  },

  /** A configuration that arrives after a later one was asked for isn't applied. */
  async loadProjectState(
    context: ApiContext,
    { stateIdOrState }: { readonly stateIdOrState: string | SceneConfiguration },
  ) {
    const { library, renderer } = context.app;
    // A new object equals only itself, which makes it a token for this call. If load A is followed
    // by load B, B replaces the token, and A, when its fetch ends, finds that it has been
    // overtaken.
    const load = {};
    context.latestStateLoad = load;
    const configuration =
      typeof stateIdOrState === "string"
        ? await getProjectState(context, { stateId: stateIdOrState })
        : stateIdOrState;
    // The overtaken call still resolves with its configuration, so a resolved promise doesn't
    // prove that the scene has changed.
    if (context.latestStateLoad !== load) return configuration;
    library.loadSceneConfiguration(configuration);
    library.loadPendingTransformations();
    renderer.requestRender();
    return configuration;
  },
};
