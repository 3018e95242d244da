import { blobsEqual } from "../../core/files/binary";
import type { TextureLibrary } from "../../library/collections/textureLibrary";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { TextureConfig } from "../../textures/settings/textureConfig";

/**
 * Points a loaded material's slots at textures with the same bytes that the scene had before the load, so that an image
 * that two projects carry is kept once. The textures of one project stay apart: they may differ in their settings.
 */
export async function foldTextures(
  material: MaterialInterface,
  formerTextures: readonly QeltTexture[],
  library: TextureLibrary,
): Promise<void> {
  if (formerTextures.length === 0) return;
  const slots: [TextureConfig, QeltTexture][] = [];
  material.forEachConfig((config) => {
    if (config.texture && !formerTextures.includes(config.texture)) slots.push([config, config.texture]);
  });
  for (const [config, own] of slots) {
    for (const other of formerTextures) {
      if (!(await blobsEqual(own.getBlob(), other.getBlob())) || !library.contains(other)) continue;
      if (config.texture === own) config.texture = other;
      break;
    }
  }
}
