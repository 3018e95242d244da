/*
 * Holds a scene's animations and plays them frame by frame. Starting an animation puts a playback
 * record in a map, and each frame step advances that record, copies its time to the animation's
 * `editedTime` and writes the channel values at that time into the objects. When a playback ends,
 * its `stopOnceFinished` decides whether the record is dropped or kept as a paused one, from which
 * play can resume. Interaction conditions read the same two maps, so whatever starts, stops or
 * pauses an animation has to keep them up to date.
 */
import { InterpolationType } from "../../core/math/interpolation";
import { isTransformationState } from "../../core/model/stateFields";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { Plugin } from "../../scene/plugin/plugin";
import type { State } from "../../scene/plugin/state";
import { getMetConditionType } from "../model/additionalData";
import type { InteractionCondition } from "../model/interactionCondition";
import { InteractionAnimationConditionType, isOneOf } from "../model/interactionTypes";
import { OrderedLibrary } from "../orderedLibrary";
import { Animation } from "./animation";
import type { KeyframeInput } from "./keyframe";
import { mergeKeyframeKeys } from "./keyframesMap";
import {
  type AnimationPlaybackType,
  advancePlayback,
  getPlaybackDirection,
  getStartTime,
  isAtFinish,
  type Playback,
} from "./playback";

const STATE_TRANSITION_SECONDS = 2;

/** The animations of a scene, and their player. Removing an animation from the list doesn't stop it. */
export class AnimationLibrary extends OrderedLibrary<Animation> {
  readonly sigAnimationAdded = new Signal<Animation>();
  readonly sigAnimationRemoved = new Signal<Animation>();
  /** Emitted when a play starts and after every frame that advanced one. */
  readonly sigAnimationsPlaying = new Signal();
  /** A playing animation was stopped or paused at the time `t`. */
  readonly sigAnimationEnd = new Signal<{ readonly a: Animation; readonly t: number }>();
  /** When set, only these objects receive animated values. */
  previewableData: { readonly plugins: ReadonlySet<Plugin> } | undefined;

  /**
   * The same signal objects under a second name. Field initializers run from top to bottom, so the
   * public signals must stay above these lines.
   */
  protected readonly sigAdded = this.sigAnimationAdded;
  protected readonly sigRemoved = this.sigAnimationRemoved;
  /**
   * Being a key here is what makes an animation count as playing. The frame step passes the record
   * itself to `advancePlayback` and then reads the new time and speed from it.
   */
  private readonly playing = new Map<Animation, Playback>();
  /**
   * Also receives playbacks that reached their end with `stopOnceFinished` false, which is how a
   * finished animation can be told from a stopped one.
   */
  private readonly paused = new Map<Animation, Playback>();

  // Contents

  /** With an object, only the animations that move it. */
  override getAll(plugin?: Plugin): Animation[] {
    return plugin ? this.entries.filter((animation) => animation.contains(plugin)) : super.getAll();
  }

  getAllAnimatedPlugins(): Plugin[] {
    // The set drops repeats: an object moved by two animations is listed once.
    return [...new Set(this.entries.flatMap((animation) => animation.getAllAnimatedPlugins()))];
  }

  removePluginFromAll(plugin: Plugin, undoredo: Recorder = null): void {
    for (const animation of this.getAll(plugin)) animation.removePluginFromAnimation(plugin, undoredo);
  }

  replacePluginFromAll(oldPlugin: Plugin, newPlugin: Plugin, undoredo: Recorder = null): void {
    for (const animation of this.getAll(oldPlugin)) {
      // One edit per animation. The undo is the same call with the two objects swapped.
      runEdit(
        undoredo,
        () => animation.changeKeyframesForPlugin(oldPlugin, newPlugin),
        () => animation.changeKeyframesForPlugin(newPlugin, oldPlugin),
      );
    }
  }

  override clear(): void {
    // Leaving the list doesn't end a playback, so both maps must be emptied here, or the frame
    // step would go on moving objects. No `sigAnimationEnd` is emitted for what was playing.
    this.playing.clear();
    this.paused.clear();
    this.clearPreviewableData();
    super.clear();
  }

  setPreviewableData(plugins: Iterable<Plugin>): void {
    // The objects are copied into a set, so later changes to the argument have no effect. An empty
    // iterable blocks every object, whereas `undefined` lets all of them through.
    this.previewableData = { plugins: new Set(plugins) };
  }

  clearPreviewableData(): void {
    this.previewableData = undefined;
  }

  // Play state

  /** Without an animation, whether any is playing. */
  hasPlayingAnimation(animation?: Animation): boolean {
    return animation ? this.playing.has(animation) : this.playing.size > 0;
  }

  getPlaingAnimations(): ReadonlyMap<Animation, Readonly<Playback>> {
    return this.playing;
  }

  getPausedAnimations(): ReadonlyMap<Animation, Readonly<Playback>> {
    return this.paused;
  }

  addPausedAnimation(animation: Animation, playback: Playback): void {
    // Keeps the given record and emits nothing. The next `playAnimationFromTime` takes its time,
    // speed and type from it unless arguments override them.
    this.paused.set(animation, playback);
  }

  /** Starts an animation, or resumes a paused one, which keeps its direction and its `stopOnceFinished`. */
  playAnimationFromTime(
    animation: Animation,
    time?: number | null,
    playbackType?: AnimationPlaybackType | null,
    stopOnceFinished = true,
  ): void {
    // A running animation ignores the new time and type. To make it jump, pause it first, as
    // `pauseAndPlayAnimation` does.
    if (this.playing.has(animation)) return;
    const paused = this.paused.get(animation);
    const type = playbackType ?? paused?.playbackType ?? animation.playbackType;
    // An argument wins over the paused record, and that wins over the animation's own start.
    // Because `??` skips only null and undefined, a `time` of 0 really starts at 0, even if the
    // animation was paused at 1.5. Speed has no argument, so a paused one is kept even when a type
    // is passed.
    this.playing.set(animation, {
      time: time ?? paused?.time ?? getStartTime(animation, type),
      playbackType: type,
      speed: paused?.speed ?? getPlaybackDirection(animation.speed, type),
      stopOnceFinished: paused?.stopOnceFinished ?? stopOnceFinished,
    });
    this.paused.delete(animation);
    this.sigAnimationsPlaying.emit();
  }

  /** Starts each animation that isn't playing from its beginning, paused ones included. */
  playAnimations(animations: readonly Animation[] = this.entries): void {
    // An empty list emits nothing, but a list whose animations are all playing already still
    // emits.
    if (animations.length === 0) return;
    for (const animation of animations) {
      if (this.playing.has(animation)) continue;
      const { playbackType, speed } = animation;
      this.playing.set(animation, {
        time: getStartTime(animation, playbackType),
        playbackType,
        speed,
        stopOnceFinished: true,
      });
    }
    this.sigAnimationsPlaying.emit();
  }

  stopPlayingAnimation(animation: Animation): void {
    this.paused.delete(animation);
    // Only a playing animation reports an end; a paused one is dropped silently. The time is the
    // playhead, which the last frame step has set.
    if (this.playing.delete(animation)) this.sigAnimationEnd.emit({ a: animation, t: animation.editedTime });
  }

  /** Returns the properties that the animations drive, for the caller to reset. */
  stopAnimations(
    animations: readonly Animation[] = [...this.playing.keys(), ...this.paused.keys()],
  ): Map<Plugin, Set<string>> {
    // Animations that were neither playing nor paused add their properties too. The default list
    // is an array made before the loop, so stopping can empty the maps without disturbing it.
    const paths = new Map<Plugin, Set<string>>();
    for (const animation of animations) {
      this.stopPlayingAnimation(animation);
      mergeKeyframeKeys(paths, animation.channels);
    }
    return paths;
  }

  pausePlayingAnimation(animation: Animation): void {
    const playback = this.playing.get(animation);
    if (playback === undefined) return;
    // Stored before the signal, so that listeners already find the animation paused. The copy
    // separates the paused state from the record that `getPlaingAnimations` may have handed out.
    this.paused.set(animation, { ...playback });
    this.playing.delete(animation);
    this.sigAnimationEnd.emit({ a: animation, t: animation.editedTime });
  }

  pauseAnimations(animations: readonly Animation[] = [...this.playing.keys()]): void {
    for (const animation of animations) this.pausePlayingAnimation(animation);
  }

  /** By default toggles between paused and playing from the playhead. */
  pauseAndPlayAnimation(animation: Animation, play = !this.playing.has(animation)): void {
    // The default of `play` is computed before this line, so it sees the state from before the
    // pause. Pausing first also matters when `play` is passed as true for a running animation:
    // otherwise the call below would return early.
    this.pausePlayingAnimation(animation);
    if (play) this.playAnimationFromTime(animation, animation.editedTime, animation.playbackType);
  }

  /** Moves an object to the transform of a state, with an animation that doesn't join the library. */
  createAndPlayAnimationFromState(plugin: Plugin, state: State): void {
    const animation = new Animation(`state anim - ${state.getName()}`);
    for (const [path, value] of state.getAll()) {
      if (!isTransformationState(path)) continue;
      const key = { plugin, path, interpolationType: InterpolationType.LINEAR };
      // Each transform field gets two linear keys: its present value at 0 and the state's value at
      // 2 seconds, so halfway, at 1 second, it is midway between them.
      animation.setKeyframe(null, { ...key, time: 0, value: plugin.getStateField(path) as KeyframeInput });
      animation.setKeyframe(null, { ...key, time: STATE_TRANSITION_SECONDS, value: value as KeyframeInput });
    }
    // `stopOnceFinished` keeps its default of true, so the temporary animation leaves the maps
    // when it reaches its end.
    this.playAnimationFromTime(animation);
  }

  meetsAnimationCondition({ type, object, additionalData }: InteractionCondition): boolean {
    const animation = object.data;
    if (!(animation instanceof Animation) || !isOneOf(InteractionAnimationConditionType, type)) return false;
    const isPlaying = this.playing.has(animation);
    const paused = this.paused.get(animation);
    // Only a kept playback can count as finished. An animation that ended with `stopOnceFinished`
    // true is in neither map and counts as stopped.
    const isFinished = paused !== undefined && isAtFinish(paused, animation);
    const states = {
      ANIMATION_PLAYING: isPlaying,
      ANIMATION_STOPPED: !isPlaying && paused === undefined,
      ANIMATION_FINISHED: isFinished,
      ANIMATION_PAUSED: paused !== undefined && !isFinished,
    };
    // The flag from the additional data chooses between a state and its opposite. For an animation
    // paused before its end, `ANIMATION_PAUSED` is met when the flag is truthy, and
    // `ANIMATION_PLAYING` when it is falsy.
    return states[type] === Boolean(getMetConditionType(additionalData));
  }

  // The frame step

  /** Advances every playing animation by a frame of `deltaTime` milliseconds. */
  applyAnimations(deltaTime: number): void {
    if (this.playing.size === 0) return;
    // The loop walks the live map. Deleting the current entry is fine, and an animation that a
    // listener starts meanwhile is still visited in this frame.
    for (const [animation, playback] of this.playing) {
      // Playback counts in seconds, so a frame of 20 ms advances it by 0.02.
      const isRunning = advancePlayback(playback, animation, deltaTime / 1000);
      // Must precede `applyAnimation`, which reads the playhead. Both come before the stop or
      // pause below, so the final values are written and `sigAnimationEnd` reports the final time.
      animation.editedTime = playback.time;
      this.applyAnimation(animation);
      if (isRunning) animation.speed = playback.speed;
      else if (playback.stopOnceFinished) this.stopPlayingAnimation(animation);
      else this.pausePlayingAnimation(animation);
    }
    this.sigAnimationsPlaying.emit();
  }

  /** Writes the values at the animation's playhead into its objects. */
  applyAnimation(animation: Animation | null | undefined, transformsOnly = false): void {
    if (!animation) return;
    for (const [plugin, channels] of animation.channels) {
      if (this.previewableData && !this.previewableData.plugins.has(plugin)) continue;
      for (const [path, channel] of channels) {
        if (transformsOnly && !isTransformationState(path)) continue;
        const value = channel.getValue(animation.editedTime);
        // Null comes from a channel without keys; the object then keeps the value it has.
        if (value !== null) plugin.setStateField(path, value);
      }
    }
  }
}
