import { Signal } from "../../core/signal";
import { getMetConditionType } from "../../interactions/model/additionalData";
import type { InteractionCondition } from "../../interactions/model/interactionCondition";
import { InteractionSoundConditionType } from "../../interactions/model/interactionTypes";
import type { Sound } from "../../textures/sound";
import { KeyedLibrary } from "./keyedLibrary";

/** Of the sounds that are kept decoded, all together: some 25 MB. */
const READY_SECONDS = 60;

/** Of playbacks that are heard. More at once are noise, and so many as start in every frame hang the page. */
const MAX_HEARD = 64;
/** Of sounds that play, are paused or are held back by the browser. Each has an output, which takes 10 ms to open. */
const MAX_STARTED = 256;
/** Of ended sounds that keep their output, to start at once the next time. Browsers run some 50 outputs together. */
const MAX_ENDED = 16;

/** The sounds of a scene, and which of them play or are paused. */
export class SoundLibrary extends KeyedLibrary<Sound> {
  /** Emits while the sound is still in the library. */
  readonly sigSoundDisposed = new Signal<{ readonly id: string; readonly sound: Sound }>();
  /** Includes the sounds that have played to their end. */
  private readonly pPlayingSounds = new Set<Sound>();
  private readonly pPausedSounds = new Set<Sound>();
  /** How often each sound was told to stop or pause, which may happen while it is being decoded. */
  private readonly halts = new WeakMap<Sound, number>();
  private starting = 0;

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
    this.closeEndedOutputs();
    const isPaused = this.pPausedSounds.has(sound) && sound.hasAudioSources();
    if (!isPaused && !sound.isHeldBack(loop, volume)) {
      this.checkLimits();
      const isStored = () => this.getById(sound.databaseId) === sound;
      const [wasStored, halts] = [isStored(), this.halts.get(sound)];
      const isWanted = () => isStored() === wasStored && this.halts.get(sound) === halts;
      this.starting++;
      await sound.generateAudio(loop, volume, isWanted).finally(() => this.starting--);
      if (!isWanted()) return;
    }
    sound.resume();
    this.pPlayingSounds.delete(sound); // the latest sound comes last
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

  private closeEndedOutputs(): void {
    const ended = this.getPlayingSounds().filter((sound) => !sound.hasAudioSources());
    for (const sound of ended.slice(0, -MAX_ENDED)) sound.stop();
  }

  private checkLimits(): void {
    const started = [...this.pPlayingSounds, ...this.pPausedSounds].filter((sound) =>
      sound.hasAudioSources(),
    );
    const heard = started.reduce((sum, sound) => sum + sound.countHeard(), this.starting);
    if (heard >= MAX_HEARD || started.length >= MAX_STARTED) throw new Error("Too many sounds play already");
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
