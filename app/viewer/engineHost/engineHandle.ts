import type { App } from "../../../engine/viewer/index";
import { exportForAR } from "./exportForAr";
import { isSceneConfiguration, sanitizeSceneConfiguration } from "./sceneConfiguration";

/** What the screen may read of whichever engine is current. */
export function createEngineQueries(getEngine: () => App | null) {
  return {
    exportForAR: (options: { readonly sceneScale?: number }) => exportForAR(getEngine(), options),

    /** The live settings, in which later changes show. */
    getARSettings: () => getEngine()?.library.zintaraSettings.arSettings,

    getXRSettings() {
      const settings = getEngine()?.library.zintaraSettings.webxrSettings;
      return settings && { enabled: settings.enabled === true, buttonSettings: settings.buttonSettings };
    },

    async getSceneConfiguration() {
      try {
        const state: unknown = await getEngine()?.api?.getProjectState({});
        return isSceneConfiguration(state) ? sanitizeSceneConfiguration(state) : undefined;
      } catch (error) {
        console.warn("[AR] could not read the current scene configuration", error);
        return undefined;
      }
    },
  };
}

export interface ZintaraViewerHandle extends ReturnType<typeof createEngineQueries> {
  /** Stops drawing, sound and motion. While the project loads, it takes effect at the end. */
  halt(): void;
}
