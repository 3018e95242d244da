/*
 * Turns the background options into a plain record that says what to draw behind the items. The
 * record is a union told apart by `type`, so code that checks `type` gets the fields of that kind
 * and no others. `createRenderBackground` resolves an image to a texture through the cache, and
 * combines HDR options with the rotation and projection of the current view.
 */
import type { OBJECT_FIT } from "../../core/enums";
import type { Color, Matrix3 } from "../../core/math";
import { BackgroundType, type BGOptions } from "../../materials/environment/bgOptions";
import { TextureType } from "../../textures/settings/textureChannels";
import { WrapMode } from "../../textures/settings/textureConfig";
import type { TextureMapSettings } from "../../textures/settings/textureMapSettings";
import type { TextureCache } from "../resources/textureCache";

export interface RenderBackgroundImage {
  readonly type: typeof BackgroundType.IMAGE;
  readonly texture: WebGLTexture;
  readonly aspectRatio: number;
  readonly transform: TextureMapSettings;
  readonly fit: OBJECT_FIT;
  /** Shows where the image leaves the view uncovered. */
  readonly color: Color;
}

export interface RenderBackgroundHDR {
  readonly type: typeof BackgroundType.HDR_ENVIRONMENT;
  readonly transform: Matrix3;
  readonly intensity: number;
  readonly blur: boolean;
  /** The lower half lies on the ground. */
  readonly projected: boolean;
  readonly groundSize: number;
}

export type RenderBackground =
  | { readonly type: typeof BackgroundType.NONE }
  | { readonly type: typeof BackgroundType.COLOR; readonly color: Color }
  | RenderBackgroundImage
  | RenderBackgroundHDR;

/**
 * Reads both view fields at once, so `RenderInfo`, which passes itself, has to set them before the
 * call.
 */
export function createRenderBackground(
  options: BGOptions,
  view: { readonly envRotationMatrix: Matrix3; readonly orthographic: boolean },
  textures: TextureCache,
): RenderBackground {
  const type = options.renderingEnabled ? options.type : BackgroundType.NONE;
  switch (type) {
    case BackgroundType.COLOR:
      return { type, color: options.backgroundColor };
    case BackgroundType.IMAGE: {
      const { image, filters, mapping, fit } = options.imageOptions;
      // Without an image the chain ends in a falsy value, so the filters are null, as they are for
      // default filters.
      const usedFilters = image?.canHaveFilters() && !filters.isDefault() ? filters : null;
      const { texture } = textures.getTexture(image, usedFilters, TextureType.Color, WrapMode.REPEAT);
      const size = image?.getOriginalSize();
      // A missing image or a zero side gives 1 instead of NaN or infinity; 1920 by 1080 gives
      // about 1.78.
      const aspectRatio = size?.width && size.height ? size.width / size.height : 1;
      return { type, texture, aspectRatio, transform: mapping, fit, color: options.backgroundColor };
    }
    case BackgroundType.HDR_ENVIRONMENT: {
      const { intensity, blurBackground: blur, groundSize } = options.hdrOptions;
      const projected = options.hdrOptions.projected && !view.orthographic;
      return { type, transform: view.envRotationMatrix, intensity, blur, projected, groundSize };
    }
    default:
      return { type: BackgroundType.NONE };
  }
}
