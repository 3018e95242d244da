import type { QeltTexture } from "../textures/qeltTexture";
import type { WrapMode } from "../textures/settings/textureConfig";
import type { MaterialPBR } from "./materialPbr";

/** Gives a new material the colours of a loaded image, and its opacity if it has an alpha channel. */
export function showImage(material: MaterialPBR, texture: QeltTexture, wrapping: WrapMode): void {
  const { colorConfig, emissionConfig, opacityConfig } = material;
  for (const slot of [colorConfig, emissionConfig, ...(texture.hasWhiteAlpha() ? [] : [opacityConfig])])
    Object.assign(slot, { texture, wrapping });
}
