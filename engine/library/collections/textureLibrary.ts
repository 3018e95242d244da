import { SceneBudget } from "../../core/limits/sceneBudget";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { getMetConditionType } from "../../interactions/model/additionalData";
import type { InteractionCondition } from "../../interactions/model/interactionCondition";
import { InteractionTextureAnimationConditionType } from "../../interactions/model/interactionTypes";
import type { AnimatedTexture } from "../../textures/animated/animatedTexture";
import { TextureAnimator } from "../../textures/animated/textureAnimator";
import { isTextureLike } from "../../textures/isTextureLike";
import type { QeltTexture, TextureType } from "../../textures/qeltTexture";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import { KeyedLibrary } from "./keyedLibrary";
import { warnOfEntry } from "./warnOfEntry";

export interface TextureDisposal {
  readonly id: string;
  readonly texture: QeltTexture;
  /** The recorder of the removal, in which listeners record their own steps. */
  readonly undoredo: Recorder;
}

const PREVIEW_FRAME_MS = 1000 / 60;

/** The textures of a scene, and the players of the animated ones. */
export class TextureLibrary extends KeyedLibrary<QeltTexture> {
  /**
   * The canvas or vector player that previews each slot of an animated texture. Customizers fill it and empty it again.
   * Viewers can share it, since each has textures of its own.
   */
  static readonly cashedAnimatedTextures = new Map<AnimatedTexture, Map<TextureConfig, object>>();

  readonly textureAnimator = new TextureAnimator();
  /** Runs on a timer of its own, whether its textures show or not. */
  readonly previewTextureAnimator = new TextureAnimator(true);
  readonly sigTextureAdded = new Signal<QeltTexture>();
  /** Emits while the texture is still in the library. */
  readonly sigTextureDisposed = new Signal<TextureDisposal>();
  readonly sigTextureRemoved = new Signal<QeltTexture>();
  /** Null while stale. */
  private texturesByTypeMap: Map<TextureType, QeltTexture[]> | null = null;
  private previewTimer: ReturnType<typeof setInterval> | null = null;
  private pixels = new SceneBudget("pixels");

  constructor() {
    super();
    this.previewTextureAnimator.sigAnimateFired.connect(this.updatePreviewTimer, this);
  }

  add(texture: QeltTexture | null | undefined, undoredo: Recorder = null): boolean {
    if (!texture || this.contains(texture)) return false;
    if (!isTextureLike(texture)) {
      warnOfEntry("TextureLibrary: rejected non-texture entry", texture);
      return false;
    }
    runEdit(
      undoredo,
      () => this.atomicAdd(texture),
      () => this.atomicRemove(texture, undoredo),
    );
    return true;
  }

  remove(texture: QeltTexture, undoredo: Recorder = null): void {
    const next = this.getNextObject(texture);
    runEdit(
      undoredo,
      () => this.atomicRemove(texture, undoredo),
      () => this.atomicAdd(texture, next),
    );
  }

  removeById(id: string, undoredo?: Recorder): void {
    const texture = this.getById(id);
    if (texture) this.remove(texture, undoredo);
  }

  atomicAdd(texture: QeltTexture, before: QeltTexture | null = null): void {
    this.insert(texture, before);
    texture.joinBudget(this.pixels);
    this.texturesByTypeMap = null;
    this.sigTextureAdded.emit(texture);
  }

  atomicRemove(texture: QeltTexture, undoredo: Recorder = null): void {
    if (!this.contains(texture)) return;
    const id = texture.databaseId;
    texture.sigDisposeTexture.emit();
    this.sigTextureDisposed.emit({ id, texture, undoredo });
    this.entries.delete(id);
    this.pixels.release(texture);
    this.texturesByTypeMap = null;
    this.sigTextureRemoved.emit(texture);
  }

  isTextureCached(id: string): boolean {
    return this.entries.has(id);
  }

  getSize(): number {
    return this.entries.size;
  }

  /** Whether textures came or went since the last lookup by type. */
  hasChanged(): boolean {
    return this.texturesByTypeMap === null;
  }

  getTexturesByTypes(types: readonly TextureType[]): QeltTexture[] {
    if (this.hasChanged()) this.updateTextureFilterCache();
    return types.flatMap((type) => this.texturesByTypeMap?.get(type) ?? []);
  }

  updateTextureFilterCache(): void {
    this.texturesByTypeMap = new Map();
    for (const texture of this.entries.values()) {
      const ofType = this.texturesByTypeMap.get(texture.getType());
      if (ofType) ofType.push(texture);
      else this.texturesByTypeMap.set(texture.getType(), [texture]);
    }
  }

  getByInstanceId(instanceId: string): QeltTexture | null {
    return this.getAll().find((texture) => texture.instanceId === instanceId) ?? null;
  }

  getTextureIds(type?: TextureType): string[] {
    return [...this.entries].filter(([, texture]) => !type || texture.getType() === type).map(([id]) => id);
  }

  /** Never rejects: a texture that fails to load is logged. */
  async awaitTextureLoad(): Promise<void> {
    for (const texture of this.entries.values()) {
      try {
        await texture.load();
      } catch (error) {
        console.error(
          `error for texture ${texture.getName()}: ${error} \nConsider removing the texture from the library`,
        );
      }
    }
  }

  meetsTextureAnimationCondition({ object, type, additionalData }: InteractionCondition): boolean {
    const texture = object?.data as AnimatedTexture | null | undefined;
    if (!texture) return false;
    const mustHold = !!getMetConditionType(additionalData);
    const isPlaying = this.textureAnimator.isTexturePlaying(texture);
    const pausedAt = this.textureAnimator.getPausedTextures().get(texture)?.time;
    const types = InteractionTextureAnimationConditionType;
    switch (type) {
      case types.TEXTURE_ANIMATION_STOPPED:
        return mustHold === (!isPlaying && pausedAt === undefined);
      case types.TEXTURE_ANIMATION_PLAYING:
        return mustHold === isPlaying;
      // A texture that plays once pauses itself at its end.
      case types.TEXTURE_ANIMATION_FINISHED:
        return mustHold === (pausedAt !== undefined && pausedAt >= texture.getDuration());
      case types.TEXTURE_ANIMATION_PAUSED:
        return mustHold === (pausedAt !== undefined && pausedAt < texture.getDuration());
      default:
        return false;
    }
  }

  /** Neither emits nor disposes the textures. */
  override clear(): void {
    super.clear();
    this.pixels = new SceneBudget("pixels"); // textures that are still loading go on sharing the old one
    this.texturesByTypeMap = null;
    this.textureAnimator.clearAll();
    this.previewTextureAnimator.clearAll();
    this.updatePreviewTimer();
  }

  private updatePreviewTimer(): void {
    const animator = this.previewTextureAnimator;
    if (animator.hasPlayingAnimation()) {
      this.previewTimer ??= setInterval(() => animator.applyAnimations(PREVIEW_FRAME_MS), PREVIEW_FRAME_MS);
    } else if (this.previewTimer !== null) {
      clearInterval(this.previewTimer);
      this.previewTimer = null;
    }
  }
}
