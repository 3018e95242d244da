import { Signal } from "../../core/signal";
import { getMetConditionType } from "../../interactions/model/additionalData";
import type { InteractionCondition } from "../../interactions/model/interactionCondition";
import { InteractionSoundConditionType } from "../../interactions/model/interactionTypes";
import type { Sound } from "../../textures/sound";
import { KeyedLibrary } from "./keyedLibrary";

/** Of the sounds that are kept decoded, all together: some 25 MB. */
const READY_SECONDS = 60;

/** The sounds of a scene, and which of them play or are paused. */
export class SoundLibrary extends KeyedLibrary<Sound> {
  /** Emits while the sound is still in the library. */
  readonly sigSoundDisposed = new Signal<{ readonly id: string; readonly sound: Sound }>();
  /** Includes the sounds that have played to their end. */
  private readonly pPlayingSounds = new Set<Sound>();
  private readonly pPausedSounds = new Set<Sound>();
  /** How often each sound was told to stop or pause, which may happen while it is being decoded. */
  private readonly halts = new WeakMap<Sound, number>();

  add(sound: Sound | null | undefined): boolean {
    if (!sound || this.contains(sound)) return false;
    this.atomicAdd(sound);
    return true;
  }

  remove(sound: Sound): void {
    this.atomicRemove(sound);
  }

  atomicAdd(sound: Sound): void {
    this.entries.set(sound.databaseId, sound);
  }

  atomicRemove(sound: Sound): void {
    if (!this.contains(sound)) return;
    this.sigSoundDisposed.emit({ id: sound.databaseId, sound });
    this.entries.delete(sound.databaseId);
  }

  isSoundCached(id: string): boolean {
    return this.entries.has(id);
  }

  /** Decodes the short sounds, one after the other, so that they don't start late when they are first played. */
  async decodeShortSounds(): Promise<void> {
    let secondsLeft = READY_SECONDS;
    for (const sound of this.getAll())
      if (this.contains(sound)) secondsLeft -= await sound.decodeAhead(secondsLeft);
  }

  getPlayingSounds(): Sound[] {
    return [...this.pPlayingSounds];
  }

  getPausedSounds(): Sound[] {
    return [...this.pPausedSounds];
  }

  /** Resumes a paused sound; otherwise starts a new source, over any that plays. Volume and loop apply to that alone. */
  async playSound(sound: Sound, volume?: number, loop?: boolean): Promise<void> {
    if (!(this.pPausedSounds.has(sound) && sound.hasAudioSources())) {
      const isStored = () => this.getById(sound.databaseId) === sound;
      const [wasStored, halts] = [isStored(), this.halts.get(sound)];
      const isWanted = () => isStored() === wasStored && this.halts.get(sound) === halts;
      await sound.generateAudio(loop, volume, isWanted);
      if (!isWanted()) return;
    }
    sound.resume();
    this.pPlayingSounds.add(sound);
    this.pPausedSounds.delete(sound);
  }

  pausePlayingSound(sound: Sound): void {
    this.countHalt(sound);
    if (this.pPlayingSounds.has(sound)) this.addSoundToPaused(sound);
  }

  /** Pauses a sound whatever its state, as a stored configuration asks. */
  addSoundToPaused(sound: Sound): void {
    this.countHalt(sound);
    this.pPlayingSounds.delete(sound);
    sound.pause();
    this.pPausedSounds.add(sound);
  }

  stopPlayingSound(sound: Sound): void {
    this.countHalt(sound);
    if (this.pPlayingSounds.delete(sound) || this.pPausedSounds.delete(sound)) sound.stop();
  }

  stopSounds(sounds: readonly Sound[] = this.getAll()): void {
    for (const sound of sounds) this.stopPlayingSound(sound);
  }

  meetsSoundCondition({ object, type, additionalData }: InteractionCondition): boolean {
    const sound = object?.data as Sound | null | undefined;
    if (!sound) return false;
    const mustHold = !!getMetConditionType(additionalData);
    const isStarted = this.pPlayingSounds.has(sound);
    switch (type) {
      case InteractionSoundConditionType.SOUND_STOPPED:
        return mustHold === (!isStarted && !this.pPausedSounds.has(sound));
      case InteractionSoundConditionType.SOUND_PAUSED:
        return mustHold === this.pPausedSounds.has(sound);
      case InteractionSoundConditionType.SOUND_FINISHED:
        return mustHold === (isStarted && !sound.hasAudioSources());
      case InteractionSoundConditionType.SOUND_PLAYING:
        return mustHold === (isStarted && sound.hasAudioSources());
      default:
        return false;
    }
  }

  private countHalt(sound: Sound): void {
    this.halts.set(sound, (this.halts.get(sound) ?? 0) + 1);
  }

  /** Stops no sound. */
  override clear(): void {
    super.clear();
    this.pPlayingSounds.clear();
    this.pPausedSounds.clear();
  }
}
