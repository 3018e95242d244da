/*
 * Connects the signals of the interaction runtime to the parts of the library that carry them out:
 * animation and sound players, state transitions, look-at, highlights, links and uploaded images.
 * Requests flow one way, except for the project link, which is written back into the request.
 * Targets that may be a single object or a selection are expanded into their objects first.
 * `connectInteractionRequests` adds its handlers on each call and returns nothing to disconnect
 * them with.
 */
import { STATE_MATERIAL_FIELDS } from "../core/model/stateFields";
import { getObjects } from "../interactions/objectLists";
import type { UploadResult } from "../interactions/runtime/requests";
import type { Sound } from "../textures/sound";
import type { SceneLibrary } from "./sceneLibrary";

/** The interaction runtime only emits requests; this hands them to the players. */
export function connectInteractionRequests(library: SceneLibrary): void {
  const { interactions, animations, soundLibrary, highlightController } = library;
  const { textureAnimator } = library.textures;

  interactions.sigAnimationActionRequest.connect(({ a: animation, action }) => {
    if (action === "PLAY") animations.playAnimationFromTime(animation, null, null, false);
    else if (action === "STOP") library.stopAndResetAnimationToBaseState(animation);
    else animations.pauseAnimations([animation]);
  });
  interactions.sigTextureAnimationActionRequest.connect(({ a: texture, action, repeat }) => {
    // The request says whether to repeat, while the last argument takes the opposite, hence the
    // negation.
    if (action === "PLAY") textureAnimator.playTextureAnimation(texture, undefined, !repeat);
    else if (action === "STOP") textureAnimator.stopTextureAnimations([texture]);
    else textureAnimator.pauseTextureAnimations([texture]);
  });
  interactions.sigSoundActionRequest.connect(({ s: sound, action, volume, repeat }) => {
    // Goes through `startSound` because playing returns a promise, and a rejection would otherwise
    // go unhandled here.
    if (action === "PLAY") startSound(library, sound, volume, repeat);
    else if (action === "STOP") soundLibrary.stopPlayingSound(sound);
    else soundLibrary.pausePlayingSound(sound);
  });
  interactions.sigTransformStateRequest.connect(
    ({ object, state, duration, interpolationType, triggerObject }) => {
      for (const member of getObjects(object)) {
        library.transformationStates.transform(member, state, duration, interpolationType, triggerObject);
      }
    },
  );
  interactions.sigLookAtRequest.connect((request) => {
    for (const member of getObjects(request.object)) library.lookAtController.transform(member, request);
  });
  interactions.sigHighlightRequest.connect(({ object, add, settings }) => {
    // A request without an object applies to all objects of the scene, nested ones included.
    for (const member of object ? getObjects(object) : library.getAllRecursive()) {
      if (add) highlightController.add(member, settings);
      else highlightController.remove(member);
    }
  });
  interactions.sigGetDirectProjectLink.connect((request) => {
    // The emitter reads the answer from its own request object, so the link has to be set before
    // this handler returns.
    request.link = library.getProjectDirectLink();
  });
  interactions.sigOpenLinkAppendParams.connect(({ searchParams }) => {
    // A record with a variant adds the variant and its active object; the others add the object
    // and its active material. A missing value becomes an empty parameter, so the key still
    // appears in the link.
    for (const record of library.getCurrentConfigurationState(true)) {
      if ("variant" in record) searchParams.append(record.variant, record.active_object ?? "");
      else searchParams.append(record.object, record.active_material ?? "");
    }
  });
  interactions.sigImgUploadActionRequest.connect((upload) => upload && showUploadedImage(library, upload));
}

/** Interactions may start a sound in every frame. */
const reportedSounds = new WeakSet<Sound>();

/** For callers that don't wait for the sound: one that can't be played is only logged, once. */
export function startSound(
  { soundLibrary }: SceneLibrary,
  sound: Sound,
  volume?: number,
  loop?: boolean,
): void {
  // The weak set remembers sounds by identity without keeping them in memory. A sound that fails
  // in each of 60 frames is logged once.
  soundLibrary.playSound(sound, volume, loop).catch((error) => {
    if (!reportedSounds.has(sound)) console.warn(`Could not play "${sound.getName()}"`, error);
    reportedSounds.add(sound);
  });
}

/** The slots that don't take the image go back to their base textures. */
function showUploadedImage(
  library: SceneLibrary,
  { m: material, t: image, color, opacity, emission }: UploadResult,
): void {
  // An image with white alpha that already goes into the colour slot is kept out of the opacity
  // slot. With `color` and `opacity` both true and `hasWhiteAlpha()` true, the second entry is
  // false and opacity returns to its base texture.
  const slots = [
    [STATE_MATERIAL_FIELDS.COLOR_TEXTURE_ID, color],
    [STATE_MATERIAL_FIELDS.OPACITY_TEXTURE_ID, opacity && !(color && image.hasWhiteAlpha())],
    [STATE_MATERIAL_FIELDS.EMISSION_TEXTURE_ID, emission],
  ] as const;
  // All three slots are written on each upload, so an earlier image can't linger in a slot that
  // this one doesn't take.
  for (const [field, takesImage] of slots) {
    const baseId = library.getBaseValue(material, field) as string | null;
    material.setStateField(field, takesImage ? image : library.textures.getById(baseId ?? ""));
  }
}
