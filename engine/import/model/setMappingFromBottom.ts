import type { TextureConfig } from "../../textures/settings/textureConfig";

/** FBX and MTL scale from the bottom of an image and move upwards, a slot's mapping from the top and downwards. */
export function setMappingFromBottom(
  { mapping }: TextureConfig,
  [scaleU = 1, scaleV = 1]: readonly number[] = [],
  [offsetU = 0, offsetV = 0]: readonly number[] = [],
): void {
  mapping.repeatXExp.cachedValue = scaleU;
  mapping.repeatYExp.cachedValue = scaleV;
  mapping.offsetXExp.cachedValue = offsetU;
  mapping.offsetYExp.cachedValue = 1 - scaleV - offsetV;
}
