/*
 * Brings imported objects and animations into a library, after pointing their texture slots at
 * equal textures that are already there. The slow work, which is hashing files and completing
 * materials, comes first and may yield to the page. The adding itself follows without a pause, so
 * that other code can't run in the middle of it.
 */
import { yieldWhenBusy } from "../core/async/yieldToPage";
import { computeHash } from "../core/files/hash";
import type { Recorder } from "../core/undoRedo";
import type { Animation } from "../interactions/animation/animation";
import { completeMaterial } from "../library/edits/treeEdits";
import type { SceneLibrary } from "../library/sceneLibrary";
import type { Plugin } from "../scene/plugin/plugin";
import type { QeltTexture } from "../textures/qeltTexture";
import type { TextureConfig } from "../textures/settings/textureConfig";

export interface ImportedContent {
  readonly rootLos: readonly Plugin[];
  readonly animations: readonly Animation[];
}

/** Adds everything in one synchronous step, which is one block of the undo history. */
export async function addLibraryObjects(
  { rootLos, animations }: ImportedContent,
  library: SceneLibrary,
  { undoRedo = null, signal }: { undoRedo?: Recorder; signal?: AbortSignal } = {},
): Promise<void> {
  await replaceExistingTextures(rootLos, library.getTextures().getAll());
  // Ahead of that step, because it takes long for thousands of objects.
  for (const object of rootLos.flatMap((root) => root.getChildrenAndThisRecursive())) {
    completeMaterial(library, object);
    await yieldWhenBusy();
  }
  // The last point at which an abort takes effect: no await follows, so either all roots and
  // animations are added or, after an abort, none.
  signal?.throwIfAborted();
  for (const root of rootLos) library.add(root, undoRedo);
  for (const animation of animations) library.animations.add(animation, undoRedo);
  undoRedo?.endBlock();
}

/** Textures with equal files become one: a candidate if there is such, else the first by name. */
export async function replaceExistingTextures(
  rootObjects: readonly Plugin[],
  candidateTextures: readonly QeltTexture[],
): Promise<void> {
  const objects = rootObjects.flatMap((root) => root.getChildrenAndThisRecursive());
  const slots: [TextureConfig, QeltTexture][] = [];
  // The set visits a material shared by several objects once.
  for (const material of new Set(objects.flatMap((object) => object.getMaterialList()))) {
    material.forEachConfig((slot) => {
      if (slot.texture) slots.push([slot, slot.texture]);
    });
  }
  if (slots.length === 0) return;
  const imported = [...new Set(slots.map(([, texture]) => texture))];
  imported.sort((a, b) => a.getName().localeCompare(b.getName()));

  // Order decides which texture survives, so candidates go ahead of the sorted imports. The set
  // keeps a texture that is in both lists from counting as its own duplicate.
  const firstOf = await findFirstEqualTextures([...new Set([...candidateTextures, ...imported])]);
  // Runs after all hashing, so a file that fails to read leaves every slot as it was. Textures
  // without an earlier equal are not in the map and stay.
  for (const [slot, texture] of slots) slot.texture = firstOf.get(texture) ?? texture;
}

/** Only files that share their size with another are read. */
async function findFirstEqualTextures(
  textures: readonly QeltTexture[],
): Promise<Map<QeltTexture, QeltTexture>> {
  const blobs = textures.map((texture) => texture.getBlob());
  const counts = new Map<number, number>();
  for (const blob of blobs) if (blob) counts.set(blob.size, (counts.get(blob.size) ?? 0) + 1);

  const byHash = new Map<string, QeltTexture>();
  const firstOf = new Map<QeltTexture, QeltTexture>();
  for (const [i, blob] of blobs.entries()) {
    // With sizes 10, 10 and 20, the third file can't equal another and is not hashed. A texture
    // without a blob is never replaced.
    if (!blob || counts.get(blob.size) === 1) continue;
    const hash = await computeHash(blob);
    const first = byHash.get(hash);
    if (first) firstOf.set(textures[i], first);
    else byHash.set(hash, textures[i]);
  }
  return firstOf;
}
