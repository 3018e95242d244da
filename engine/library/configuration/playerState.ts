/*
 * Saves and restores what is going on in a scene beside its configurator choices: animations,
 * animated textures, highlights, disabled interactions, sounds and variables. Saving turns each of
 * these into plain records and drops empty lists. Restoring runs the lists through one shared
 * helper that looks up each record's item, applies the record, or collects it for a single warning
 * at the end. The camera comes after that, and variables come last, in two phases, because their
 * formulas can read one another.
 */
import { Vector3 } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { toLiteral } from "../../expressions/expressionText";
import { TriggerFuncExpressionNode } from "../../expressions/language/entityFunctions";
import { RandFuncExpressionNode } from "../../expressions/language/functionNodes";
import type { Variable } from "../../expressions/variable";
import type { Animation } from "../../interactions/animation/animation";
import type { Playback } from "../../interactions/animation/playback";
import { Camera } from "../../scene/cameras/camera";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import type { TextureAnimator } from "../../textures/animated/textureAnimator";
import { startSound } from "../interactionRequests";
import type { SceneLibrary } from "../sceneLibrary";
import { createFinder, findItem, isReferenced } from "./itemFinder";
import { type AnimationRecord, type NamedRecord, type PlayerState, warnOfUnloaded } from "./stateRecords";

function toAnimationRecords(playbacks: ReadonlyMap<Animation, Readonly<Playback>>): AnimationRecord[] {
  return [...playbacks].map(([animation, { time, playbackType }]) => ({
    name: animation.getName(),
    time,
    playback_type: playbackType,
    instanceId: animation.instanceId,
  }));
}

/**
 * A formula that reads the previous value, as a counter does, or the trigger can't be replayed, and a random number would
 * be another one: the result is stored.
 */
export function getRestorableInput(variable: Variable): string {
  // With height at 40, "height + 1" reads itself and is stored as its result "41", since
  // evaluating it again would count on to 42. "20 * 3" gives the same value each time and is
  // stored as the formula.
  const { expression, input, value } = variable;
  let isUnique = variable.readsItself();
  // The whole tree is walked, so RAND() is also found inside a larger formula such as "10 +
  // RAND()". Without a tree, only readsItself decides.
  expression.getExpressionTree()?.forEachSubitemAndThis((node) => {
    isUnique ||= node instanceof TriggerFuncExpressionNode || node instanceof RandFuncExpressionNode;
  });
  // Where toLiteral yields null for the value, the formula is stored after all.
  return (isUnique ? toLiteral(value) : null) ?? input;
}

/**
 * Interactions are listed whether disabled or not, so that loading can also enable one again.
 * Sounds are stored as bare instance ids, which is why they can't be found by name later.
 */
export function getPlayerState(library: SceneLibrary): PlayerState {
  const { animations, interactions, soundLibrary, highlightController, variableLibrary } = library;
  const { textureAnimator } = library.textures;
  // Required makes the compiler demand a list for each field of the state, even though empty ones
  // are removed below.
  const state: Required<PlayerState> = {
    playingAnimations: toAnimationRecords(animations.getPlaingAnimations()),
    pausedAnimations: toAnimationRecords(animations.getPausedAnimations()),
    playingTextures: [...textureAnimator.getPlayingTextures().keys()].map(({ name, instanceId }) => ({
      name,
      instanceId,
    })),
    pausedTextures: [...textureAnimator.getPausedTextures()].map(([{ name, instanceId }, { time }]) => ({
      name,
      time,
      instanceId,
    })),
    highlightedObjects: [...highlightController.getHighlitedObjects()].flatMap(([object, highlights]) =>
      [...highlights.values()].map(({ type, color: { x, y, z }, opacity, weight }) => ({
        name: object.getName(),
        highlightSettings: { type, color: { x, y, z }, opacity, weight },
        object_instanceId: object.instanceId,
      })),
    ),
    disabledInteractions: interactions.getAll().map((interaction) => ({
      name: interaction.getName(),
      disabled: interaction.isDisabled(),
      instanceId: interaction.instanceId,
    })),
    playingSounds: soundLibrary.getPlayingSounds().map(({ instanceId }) => instanceId),
    pausedSounds: soundLibrary.getPausedSounds().map(({ instanceId }) => instanceId),
    variables: variableLibrary
      .getAll()
      .map((variable) => ({ name: variable.getName(), currentValue: getRestorableInput(variable) })),
  };
  // A missing list means that there was nothing to record. Restoring treats it as empty.
  return Object.fromEntries(Object.entries(state).filter(([, records]) => records.length > 0));
}

/** Applies each record to the item that it names, and notes the records that name none. */
type Restore = <R, T>(
  records: readonly R[] | undefined,
  find: (record: R) => T | null | undefined,
  apply: (item: T, record: R) => void,
) => void;

/**
 * Only for textures does the code here stop what the state doesn't list. For the rest it adds to
 * what is already there, so the result depends on the state that the scene is in beforehand.
 */
export function applyPlayerState(
  library: SceneLibrary,
  state: PlayerState & { readonly activeCamera?: string },
): void {
  const notFound: unknown[] = [];
  const restore: Restore = (records, find, apply) => {
    for (const record of records ?? []) {
      const item = find(record);
      if (item) apply(item, record);
      else notFound.push(record);
    }
  };
  const findObject = createFinder(library.getAllRecursive());
  // The check of id keeps a null from matching a sound that has no instance id either.
  const findSound = (id: string | null) =>
    library.soundLibrary.getAll().find(({ instanceId }) => id && instanceId === id);

  restoreAnimations(library, state, restore);
  restoreTextures(library, state, restore);
  restore(
    state.highlightedObjects,
    ({ name, object_instanceId: instanceId }) => findObject({ name, instanceId }),
    (object, { highlightSettings: settings }) =>
      library.highlightController.add(object, { ...settings, color: new Vector3().copy(settings.color) }),
  );
  restore(
    state.disabledInteractions,
    createFinder(library.interactions.getAll()),
    (interaction, { disabled }) => interaction.setDisable(disabled),
  );
  restore(state.playingSounds, findSound, (sound) => startSound(library, sound));
  restore(state.pausedSounds, findSound, (sound) => library.soundLibrary.addSoundToPaused(sound));
  if (state.activeCamera) restoreCamera(library, state.activeCamera);
  restoreVariables(library, state, restore);
  warnOfUnloaded(notFound);
}

/**
 * An animation has to match in playback type as well as by reference, which is why no index by key
 * is used. A record with another type counts as not found.
 */
function restoreAnimations({ animations }: SceneLibrary, state: PlayerState, restore: Restore): void {
  const find = (record: AnimationRecord) =>
    animations
      .getAll()
      .find(
        (animation) => isReferenced(animation, record) && animation.playbackType === record.playback_type,
      );
  restore(state.pausedAnimations, find, (animation, { time, playback_type: playbackType }) => {
    // applyAnimation receives no time, so the time has to be on the animation before the call. An
    // animation that moves from 0 to 8 between times 0 and 2 and was paused at 1 thus leaves its
    // object at 4.
    animation.editedTime = time;
    animations.applyAnimation(animation);
    animations.addPausedAnimation(animation, {
      time,
      speed: animation.speed,
      playbackType,
      stopOnceFinished: true,
    });
  });
  restore(state.playingAnimations, find, (animation, { time, playback_type }) =>
    animations.playAnimationFromTime(animation, time, playback_type),
  );
}

/** Textures that go on playing don't start over. */
function restoreTextures(
  { textures, interactions }: SceneLibrary,
  state: PlayerState,
  restore: Restore,
): void {
  const animator = textures.textureAnimator;
  const find = ({ name = "", instanceId }: NamedRecord) =>
    instanceId ? textures.getByInstanceId(instanceId) : textures.getAllByName(name).at(-1);
  // The lookup runs before anything is stopped, so that listed textures are spared. Records that
  // find nothing put undefined into the set, which matches no texture.
  const listed = new Set([...(state.playingTextures ?? []), ...(state.pausedTextures ?? [])].map(find));
  animator.stopTextureAnimations(
    interactions.getAnimatedTexturesInUse().filter((texture) => !listed.has(texture)),
  );
  // A texture that is found but isn't animated is passed over silently: it was found, so it isn't
  // reported either.
  restore(state.playingTextures, find, (texture) => {
    if (texture instanceof AnimatedTexture) animator.playTextureAnimation(texture);
  });
  restore(state.pausedTextures, find, (texture, { time }) => {
    if (texture instanceof AnimatedTexture) pauseTextureAt(animator, texture, time);
  });
}

/**
 * The first pause makes the texture accept a time, the play call sets it, and the second pause
 * holds it there. The frame itself can be shown only once the texture has loaded.
 */
function pauseTextureAt(animator: TextureAnimator, texture: AnimatedTexture, time: number): void {
  animator.pauseTextureAnimations([texture]); // a texture that plays takes no new time
  animator.playTextureAnimation(texture, time, true);
  animator.pauseTextureAnimations([texture]);
  texture.load().then(
    () => {
      // Loading takes a while, and the texture may have been resumed or paused elsewhere in the
      // meantime. The frame is set only if it is still paused at this very time.
      if (animator.getPausedTextures().get(texture)?.time !== time) return;
      // At its duration an animation starts over; one that has finished stays at its last frame.
      texture.changeFrame(time === texture.getDuration() ? time - 1 : time);
      texture.pause();
      animator.sigAnimateFired.emit();
    },
    () => {}, // a texture that can't be decoded shows nothing
  );
}

function restoreCamera(library: SceneLibrary, key: string): void {
  const cameras = library.getAllRecursive().filter((object) => object instanceof Camera);
  // The key may be an instance id or a name. Two lookups are needed because a single reference
  // isn't retried by name when its id fails.
  const plugin = findItem(cameras, { instanceId: key }) ?? findItem(cameras, { name: key });
  if (plugin)
    library.interactions.sigCameraRequest.emit({
      plugin,
      duration: 1,
      interpolationType: InterpolationType.LINEAR,
    });
  else console.warn(`Camera state could not be loaded: could not find camera with instanceId ${key}`);
}

/**
 * Listeners are called only when all variables have their new inputs. Where the project has a formula that reads the
 * previous value, it goes on from the stored one.
 */
function restoreVariables(
  { variableLibrary }: SceneLibrary,
  { variables }: PlayerState,
  restore: Restore,
): void {
  // Without stored variables nothing is interpreted again, so the present values stay.
  if (!variables) return;
  const resumed = new Map<Variable, string>();
  restore(
    variables,
    ({ name }) => variableLibrary.getByName(name),
    (variable, { currentValue }) => {
      // The formula has to be read before the stored input replaces it below.
      const formula = variable.readsItself() ? variable.input : null;
      // Listeners of this variable must not run while others still hold old inputs. The finally
      // block lifts the freeze even if the assignment throws.
      variable.sigChange.freeze();
      try {
        variable.expression.invalidate();
        variable.input = currentValue;
      } finally {
        variable.sigChange.unfreeze();
      }
      // If the project's formula is "height + 1" and "41" is stored, the value 41 written as a
      // literal equals the stored text, so the formula is resumed later. A stored "20 * 3" has the
      // literal "60", which differs, so that formula stays as the input.
      if (formula !== null && toLiteral(variable.value) === currentValue) resumed.set(variable, formula);
    },
  );
  // All variables are interpreted, not just the restored ones, since others may read them.
  // Formulas resume only after this, when the stored values are in place.
  for (const variable of variableLibrary.getAll()) variable.interpret();
  for (const [variable, formula] of resumed) variable.resume(formula);
}
