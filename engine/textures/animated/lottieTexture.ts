/*
 * Turns a vector-animation file into a canvas texture. The constructor starts decode, which parses
 * and checks the JSON, derives the size limit from its masked layers and lets prepare create the
 * player's animation. A change of resolution runs prepare again with the same JSON, on a new
 * canvas that takes over once its animation is ready. From then on changeFrame only moves the
 * animation, whose drawnFrame event reports the texture as changed.
 */
import { arrayBufferToObject } from "../../core/files/binary";
import type { Size } from "../../core/files/svgSize";
import { FILE_LIMITS } from "../../core/limits/fileBudget";
import { createCanvas, getReadableContext, MAX_DRAWN_SIDE } from "../image/pixelBuffers";
import { QeltTexture, TextureType } from "../qeltTexture";
import { AnimatedTexture } from "./animatedTexture";
import { checkLottie } from "./checkLottie";
import { Lottie, type LottieAnimation, type LottieJson } from "./lottie";

/** A vector animation, drawn at the texture's resolution. One with many masked layers gets smaller than is asked for. */
export class LottieTexture extends AnimatedTexture {
  readonly type = TextureType.LOTTIE;
  private json: LottieJson | null = null;
  private animation: LottieAnimation | null = null;
  private maxResolution = MAX_DRAWN_SIDE;
  private canvasCount = 1;

  constructor(
    blob: Blob,
    name?: string,
    id?: string | null,
    resolution?: number,
    instanceId?: string | null,
  ) {
    super(blob, id, name, resolution, false, instanceId);
    this.startLoad(this.decode());
  }

  clone(): LottieTexture {
    return new LottieTexture(this.blob, undefined, undefined, this.resolution);
  }

  getLottieJsonData(): LottieJson | null {
    return this.json;
  }

  getLottieData(): LottieAnimation | null {
    return this.animation;
  }

  override getMaxResolution(): number {
    return 1024;
  }

  getOriginalSize(): Size {
    return { width: this.json?.w ?? 0, height: this.json?.h ?? 0 };
  }

  getDuration(): number {
    return this.animation === null ? 0 : (1000 * this.animation.totalFrames) / this.animation.frameRate;
  }

  changeFrame(elapsedTimeInMs: number): void {
    const duration = this.getDuration();
    if (this.animation === null || duration === 0) return;
    // Time wraps around, so the animation loops: 60 frames at 30 per second last 2000 ms, and an
    // elapsed time of 2500 ms gives part 0.25, which is frame 15.
    const part = (elapsedTimeInMs % duration) / duration;
    this.animation.setCurrentRawFrameValue(this.animation.totalFrames * part);
  }

  override updateResolution(): void {
    if (this.isLoaded) this.startLoad(this.prepare(this.resolution));
  }

  private async decode(): Promise<void> {
    const json = arrayBufferToObject(await this.blob.arrayBuffer()) as LottieJson | null;
    // The negated comparison also refuses a size that is missing or not a number.
    if (!json || !(json.w > 0 && json.h > 0))
      throw new Error(`The file of "${this.name}" holds no animation`);
    this.canvasCount = 1 + 2 * checkLottie(json);
    // Divides the pixel limit among the canvases: 4 masked layers make 9 canvases, so the
    // resolution is at most a third of the limit's square root.
    this.maxResolution = Math.min(MAX_DRAWN_SIDE, Math.sqrt(FILE_LIMITS.pixels / this.canvasCount));
    this.json = json;
    // Set before prepare, because updateResolution ignores changes until then, and one may come
    // while the player loads.
    this.isLoaded = true;
    await this.prepare(this.resolution);
  }

  /** Creates an animation of this size and replaces the previous one, at the same frame. */
  private async prepare(resolution: number): Promise<void> {
    if (this.json === null) return;
    const { width, height } = this.getOriginalSize();
    const original = this.getOriginalResolution();
    const scale = Math.min(resolution > 0 ? resolution : original, this.maxResolution) / original;
    this.requirePixels(width * height * scale ** 2 * this.canvasCount);
    const canvas = createCanvas(Math.round(width * scale) || 1, Math.round(height * scale) || 1);
    // Only fills an empty place; a canvas already in use keeps showing until the new animation is
    // ready.
    this.canvas ??= canvas;
    const animation = await Lottie.Instance.loadAnimation({
      renderer: "canvas",
      loop: true,
      autoplay: false,
      animationData: this.json,
      rendererSettings: { context: getReadableContext(canvas), dpr: 1 },
    });
    // The resolution changed during the wait, so this animation is dropped before it replaces
    // anything.
    if (resolution !== this.resolution) {
      animation.destroy();
      return this.load();
    }
    // The player keeps all animations for its clock, which this one doesn't follow.
    animation.triggerEvent("destroy", { target: animation } as never);
    const startFrame = this.animation?.currentRawFrame || animation.firstFrame;
    this.animation?.destroy();
    this.animation = animation;
    this.canvas = canvas;
    // Listening comes first so that drawing the start frame is reported, and that frame must be on
    // the new canvas before its pixels tell the alpha type.
    animation.addEventListener("drawnFrame", () => this.textureChanged());
    animation.setCurrentRawFrameValue(startFrame);
    this.setAlphaType(QeltTexture.detectAlphaTypeFromImageData(this.getImageData()));
  }
}
