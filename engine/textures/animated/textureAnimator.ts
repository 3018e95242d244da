import { Signal } from "../../core/signal";
import type { QeltTexture } from "../qeltTexture";
import { AnimatedTexture } from "./animatedTexture";
import { MP4Texture } from "./mp4Texture";

/** Some 70 at once, small ones too, block the page. */
const MAX_PLAYING_VIDEOS = { visible: 40, hidden: 16 };

/** Where a texture is in its animation. */
export interface TexturePlayRecord {
  /** In milliseconds since the start. */
  time: number;
  /** Whether the texture pauses at its end. */
  readonly stopOnceFinished: boolean;
}

/** Plays the animated textures of a scene, frame by frame. It is idle until playback is allowed. */
export class TextureAnimator {
  /** Something has changed that has to be drawn. */
  readonly sigAnimateFired = new Signal();
  private readonly playing = new Map<AnimatedTexture, TexturePlayRecord>();
  private readonly paused = new Map<AnimatedTexture, TexturePlayRecord>();
  private readonly visible = new Set<AnimatedTexture>();
  private stopped = true;

  constructor(private readonly ignoreVisibility = false) {}

  getPlayingTextures(): ReadonlyMap<AnimatedTexture, TexturePlayRecord> {
    return this.playing;
  }

  getPausedTextures(): ReadonlyMap<AnimatedTexture, TexturePlayRecord> {
    return this.paused;
  }

  hasPlayingAnimation(): boolean {
    return this.playing.size > 0;
  }

  isTexturePlaying(texture: AnimatedTexture): boolean {
    return this.playing.has(texture);
  }

  isTexturePaused(texture: AnimatedTexture): boolean {
    return this.paused.has(texture);
  }

  getTexturePlayingData(texture: AnimatedTexture): TexturePlayRecord | undefined {
    return this.playing.get(texture) ?? this.paused.get(texture);
  }

  /** Resumes a paused texture with its original options, at the given time if there is one. */
  playTextureAnimation(texture: AnimatedTexture, time?: number, stopOnceFinished = false): void {
    if (this.playing.has(texture)) return;
    const record = this.paused.get(texture);
    if (record !== undefined) {
      this.paused.delete(texture);
      this.playing.set(texture, { ...record, time: time ?? record.time });
    } else {
      this.playing.set(texture, { time: time ?? 0, stopOnceFinished });
      if (this.ignoreVisibility) this.visible.add(texture);
    }
    this.sigAnimateFired.emit();
  }

  pauseTextureAnimations(textures: Iterable<AnimatedTexture>): void {
    for (const texture of textures) {
      const record = this.playing.get(texture);
      if (record === undefined) continue;
      this.playing.delete(texture);
      // A loop counts from the start of its lap: past the duration, a paused texture is a finished one.
      const lap = record.stopOnceFinished ? 0 : texture.getDuration();
      this.paused.set(texture, { ...record, time: lap > 0 ? record.time % lap : record.time });
      texture.pause();
      this.sigAnimateFired.emit();
    }
  }

  /** Rewinds textures, by default all that play or are paused. */
  stopTextureAnimations(
    textures: Iterable<AnimatedTexture> = [...this.playing.keys(), ...this.paused.keys()],
  ): void {
    for (const texture of textures) {
      const wasPlaying = this.playing.delete(texture);
      const wasPaused = this.paused.delete(texture);
      if (wasPlaying || wasPaused) this.rewind(texture);
    }
  }

  /**
   * Shows the next frame of every visible texture that plays. Videos that have gone out of view play on. Of both, those
   * that are too many stand still until others leave.
   */
  applyAnimations(deltaTime: number): void {
    if (this.stopped) return;
    const videos = { visible: 0, hidden: 0 };
    for (const [texture, record] of this.playing) {
      const place = this.visible.has(texture) ? "visible" : "hidden";
      const isTooMuch = texture instanceof MP4Texture && ++videos[place] > MAX_PLAYING_VIDEOS[place];
      if (isTooMuch) texture.pause();
      if (isTooMuch || place === "hidden") continue;
      const duration = texture.getDuration();
      if (record.stopOnceFinished && record.time >= duration) record.time = 0; // played again after its end
      texture.changeFrame(record.time);
      record.time += deltaTime;
      if (record.stopOnceFinished && record.time >= duration) this.pauseTextureAnimations([texture]);
    }
    if (this.ignoreVisibility || this.isAnyVisible()) this.sigAnimateFired.emit();
  }

  canPlay(allowed = true): void {
    this.stopped = !allowed;
    if (this.stopped) this.stopTextureAnimations();
    this.sigAnimateFired.emit();
  }

  /**
   * Sets the textures that the scene shows. Textures that come into view start over and play, but those that
   * interactions control only do when an interaction wants it.
   */
  updateUsedTextures(
    usedTextures: Iterable<QeltTexture>,
    interactionTextures: readonly QeltTexture[] = [],
  ): void {
    if (this.stopped) return;
    const used: AnimatedTexture[] = [];
    for (const texture of usedTextures) if (texture instanceof AnimatedTexture) used.push(texture);
    const usedIds = new Set(used.map((texture) => texture.getDatabaseId()));
    const comesIntoView = (texture: AnimatedTexture) =>
      !this.visible.has(texture) && usedIds.has(texture.getDatabaseId());

    for (const [texture, record] of this.playing) if (comesIntoView(texture)) record.time = 0;
    this.stopTextureAnimations([...this.paused.keys()].filter(comesIntoView));
    this.visible.clear();
    for (const texture of used) {
      if (this.ignoreVisibility || !interactionTextures.includes(texture)) this.playTextureAnimation(texture);
      this.visible.add(texture);
    }
  }

  changePlayingTextureVolume(texture: QeltTexture | null | undefined, volume: number): void {
    if (!texture) return;
    for (const playing of this.playing.keys()) {
      if (playing instanceof MP4Texture && playing.getDatabaseId() === texture.getDatabaseId()) {
        playing.setVolume(volume);
        return;
      }
    }
  }

  /** Forgets all textures. Those of the next scene may play if these could. */
  clearAll(): void {
    this.stopTextureAnimations();
    this.visible.clear();
  }

  private isAnyVisible(): boolean {
    for (const texture of this.playing.keys()) if (this.visible.has(texture)) return true;
    return false;
  }

  private async rewind(texture: AnimatedTexture): Promise<void> {
    try {
      await texture.load();
    } catch {
      return; // it shows nothing
    }
    texture.changeFrame(0);
    this.sigAnimateFired.emit();
  }
}
