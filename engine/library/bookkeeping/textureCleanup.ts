/*
 * Clears the references to a texture that leaves the library, and picks out textures that nothing
 * refers to. `releaseTexture` gathers the materials, widget and hotspot configs and the background
 * image, remembers which of them hold the texture, and clears them in one undoable step.
 * Interactions and running texture animations are dealt with after that. `getUnreferencedTextures`
 * only selects; removing is up to the caller.
 */
import { runEdit } from "../../core/undoRedo";
import { type DisposedTexture, isDisposed, type MaterialInterface } from "../../materials/materialInterface";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import type { UserInterface } from "../../ui/model/userInterface";
import { ImageDataSettings } from "../../ui/model/widgets/imageData";
import { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import type { TextureDisposal } from "../collections/textureLibrary";
import { isHotspot } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";

/** The references to textures outside of materials. */
export interface TextureSources {
  readonly textureConfigs?: readonly TextureConfig[];
  readonly backgroundImage?: { get(): QeltTexture | null; set(image: QeltTexture | null): void };
}

/** Returns the ids of the materials that held the texture. */
export function clearDisposedTextureFromMaterials(
  materials: readonly MaterialInterface[],
  disposed: DisposedTexture,
): string[] {
  // The call in the filter does the clearing, and its result tells whether anything changed. A
  // material without the method counts as unchanged.
  const changed = materials.filter((material) => material.clearDisposedTextures?.(disposed));
  return changed.map(({ databaseId }) => databaseId).filter(Boolean);
}

/** Returns the number of cleared references. */
export function clearDisposedTextureReferences(
  { textureConfigs = [], backgroundImage }: TextureSources,
  disposed: DisposedTexture,
): number {
  const stale = textureConfigs.filter(({ texture }) => isDisposed(texture, disposed));
  for (const config of stale) config.texture = null;
  // With two stale configs the result is 2 here, and 3 below when the background held the texture
  // as well.
  if (!backgroundImage || !isDisposed(backgroundImage.get(), disposed)) return stale.length;
  backgroundImage.set(null);
  return stale.length + 1;
}

export function getUnreferencedTextures(
  textures: Iterable<QeltTexture>,
  referenced: Iterable<QeltTexture>,
): QeltTexture[] {
  const kept = new Set(referenced);
  // Textures marked `noCleanup` stay out of the result even when nothing refers to them. From a,
  // b, b and c, with a referenced and c marked, only b is returned, once.
  return [...new Set(textures)].filter((texture) => !texture.noCleanup && !kept.has(texture));
}

/**
 * Returns the configs rather than their textures, because the release has to write to them. Other
 * widgets contribute none.
 */
function getTextureConfigs({ settings }: UserInterface): TextureConfig[] {
  if (settings instanceof ImageDataSettings) return [settings.textureConfig];
  return settings instanceof SwitcherSettings ? [...settings.getPreviewConfigMap().values()] : [];
}

/** Takes a texture that is leaving the library out of everything that refers to it. */
export function releaseTexture(library: SceneLibrary, disposal: TextureDisposal): void {
  const { texture, undoredo } = disposal;
  const materials = [...library.materials.getAll(), ...library.groundPlane.getMaterialList()].filter(
    (material) => material.shows(disposal),
  );
  const { imageOptions } = library.rendererSettings.background;
  const hotspots = library.getAllRecursive().filter(isHotspot);
  const sources: Required<TextureSources> = {
    textureConfigs: [
      ...library.uiLibrary.getAllRecursive().flatMap(getTextureConfigs),
      ...hotspots.map(({ settings }) => settings.textureConfig),
    ],
    backgroundImage: {
      // Reads the image at the time of the call, so a repeated release sees the current one.
      get: () => imageOptions.image,
      set: (image) => {
        imageOptions.image = image;
      },
    },
  };
  // Has to come before the release, since afterwards the slots no longer show what they held. Null
  // means that there is nothing to clear, so no edit is recorded.
  const restore = rememberReferences(materials, sources, disposal);
  if (restore) {
    const release = () => {
      clearDisposedTextureFromMaterials(materials, disposal);
      clearDisposedTextureReferences(sources, disposal);
    };
    runEdit(undoredo, release, restore);
    library.markSaveHealDirty();
  }
  // Runs even when nothing was cleared above, as an interaction can refer to a texture that isn't
  // shown anywhere.
  library.interactions.removeTextureFromAll(texture, library.textures, undoredo);
  if (texture instanceof AnimatedTexture) library.textures.textureAnimator.stopTextureAnimations([texture]);
}

/** Returns a step that brings the references to a texture back, or null when there are none. */
function rememberReferences(
  materials: readonly MaterialInterface[],
  { textureConfigs, backgroundImage }: Required<TextureSources>,
  { texture, id }: TextureDisposal,
): (() => void) | null {
  // A slot is anything with a writable `texture`: a config, or a matcap material itself.
  const slots: { texture: QeltTexture | null }[] = [...textureConfigs];
  for (const material of materials) {
    if (material instanceof MaterialMatcap) slots.push(material);
    else material.forEachConfig((config) => slots.push(config));
  }
  const holders = slots.filter((slot) => isDisposed(slot.texture, { texture, id }));
  const isBackground = isDisposed(backgroundImage.get(), { texture, id });
  if (holders.length === 0 && !isBackground) return null;
  return () => {
    // Only the slots that held the texture get it back; the others are never written to.
    for (const slot of holders) slot.texture = texture;
    if (isBackground) backgroundImage.set(texture);
  };
}
