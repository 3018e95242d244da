/*
 * Reads and changes the environment map, exposure, background and ground plane through the
 * library's renderer settings. The setters for rotation, exposure and background write into those
 * settings and then request a render, since the change shows only in a new frame.
 */
import { toRad } from "../../core/math/mathHelpers";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { ApiContext } from "../apiContext";
import { assignGiven } from "../json/values";

export interface BackgroundJson {
  readonly groundPlane: boolean;
  /** Whether the background is drawn. */
  readonly background: boolean;
  /** Hexadecimal. */
  readonly backgroundColor: string;
}

/**
 * `setExposure` writes through the object returned here, so it must be the settings' own and not a
 * copy.
 */
const getAdjustments = ({ app }: ApiContext) => app.library.rendererSettings.postprocessOptions.adjustments;

export const environmentOperations = {
  /** Takes the name of one of the platform's stock environments. */
  async setEnvironmentMap({ app }: ApiContext, request: { readonly environmentMap: string }): Promise<void> {
    await app.whileAlive(app.envLoader.loadEnvs());
    await app.whileAlive(app.envLoader.searchEnvs(request.environmentMap));
  },

  /** In degrees. */
  rotateEnvironmentMap({ app }: ApiContext, { rotation }: { readonly rotation: number }): void {
    // Callers give degrees but the settings hold radians: 180 is stored as about 3.1416.
    app.library.rendererSettings.background.hdrOptions.rotation = toRad(rotation);
    app.renderer.requestRender();
  },

  getExposure: (context: ApiContext): number => getAdjustments(context).exposure,

  setExposure(context: ApiContext, { exposure }: { readonly exposure: number }): void {
    getAdjustments(context).exposure = exposure;
    context.app.renderer.requestRender();
  },

  getBackgroundSettings({ app: { library } }: ApiContext): BackgroundJson {
    const { background } = library.rendererSettings;
    return {
      groundPlane: library.isGroundPlaneEnabled(),
      background: background.renderingEnabled,
      backgroundColor: background.getColorAsHexString(),
    };
  },

  setBackgroundSettings({ app: { library, renderer } }: ApiContext, settings: Partial<BackgroundJson>): void {
    const { background } = library.rendererSettings;
    // A missing field passes the present state back in, so the ground plane stays as it is.
    library.toggleGroundPlane(settings.groundPlane ?? library.isGroundPlaneEnabled());
    assignGiven(background, { renderingEnabled: settings.background });
    if (settings.backgroundColor) {
      background.type = BackgroundType.COLOR;
      // The pattern matches the empty spot before exactly six hex digits, so "ff8800" becomes
      // "#ff8800", while "#ff8800" and "red" stay unchanged.
      background.setColorFromString(settings.backgroundColor.replace(/^(?=[\da-f]{6}$)/i, "#"));
    }
    renderer.requestRender();
  },
};
