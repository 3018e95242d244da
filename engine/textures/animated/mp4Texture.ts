import type { Size } from "../../core/files/svgSize";
import { clamp01 } from "../../core/math/scalars";
import { DrawnSurface } from "../drawnSurface";
import type { InvertMode } from "../image/filters";
import { getReadableContext } from "../image/pixelBuffers";
import { QeltTexture, TextureChangeType, TextureType } from "../qeltTexture";
import { AnimatedTexture } from "./animatedTexture";

const LOAD_TIMEOUT_MS = 35_000;
/** Some phones fetch no frame before the video plays; then only its size is known. */
const FRAME_TIMEOUT_MS = 3000;

/** As many as 8K videos have. A file of a kilobyte can hold far larger frames, each of which blocks the page. */
const MAX_FRAME_PIXELS = 8192 * 4096;
/** Decoders keep several frames. */
const FRAMES_IN_MEMORY = 4;

const UNKNOWN_VOLUME = -1;
const DEFAULT_VOLUME = 0.5;

/** The browser-specific properties that show whether a video has sound. */
interface AudioHints {
  readonly audioTracks?: ArrayLike<unknown>;
  readonly mozHasAudio?: boolean;
  readonly webkitAudioDecodedByteCount?: number;
}

/** A video, with its sound. It plays by its own clock. */
export class MP4Texture extends AnimatedTexture {
  readonly type = TextureType.MP4;
  protected override readonly exportType = "image/png";
  private readonly surface = new DrawnSurface((canvas) => this.draw(canvas));
  private video: HTMLVideoElement | null = null;
  /** Later frames of a video may have another size. */
  private size: Size = { width: 0, height: 0 };
  private volume: number;
  private hasAudio = false;
  private isPlayRefused = false;

  constructor(
    blob: Blob,
    name?: string,
    id?: string | null,
    instanceId?: string | null,
    volume = UNKNOWN_VOLUME,
  ) {
    super(blob, id, name, undefined, false, instanceId);
    this.volume = volume;
    this.startLoad(this.decode());
  }

  clone(): MP4Texture {
    return new MP4Texture(this.blob, undefined, undefined, undefined, this.volume);
  }

  getOriginalSize(): Size {
    return this.size;
  }

  override getElement(): HTMLCanvasElement {
    return this.surface.element;
  }

  /** NaN as long as it is unknown. */
  getDuration(): number {
    return (this.video?.duration ?? Number.NaN) * 1000;
  }

  /** Time 0 rewinds and stops the video; any other time lets it play, from its start when it has ended. */
  changeFrame(elapsedTimeInMs: number): void {
    this.initVolume();
    if (this.video === null) return;
    if (elapsedTimeInMs === 0) {
      this.video.pause();
      this.video.muted = true;
      this.video.currentTime = 0;
      this.textureChanged();
    } else {
      this.applyVolume(this.video);
      if (this.video.paused) this.play(this.video);
    }
  }

  override pause(): void {
    this.video?.pause();
  }

  mute(mute: boolean): void {
    if (this.video !== null) this.video.muted = mute;
  }

  /** From 0 to 1; -1 as long as it is unknown. */
  getVolume(): number {
    this.initVolume();
    return this.volume;
  }

  setVolume(volume?: number | null): void {
    if (volume === undefined || volume === null || volume === this.volume) return;
    this.volume = volume;
    if (this.video !== null) this.video.volume = clamp01(volume);
    this.emitChange(TextureChangeType.OTHER);
  }

  /** Gives a loaded video a volume as soon as it turns out to have sound. */
  initVolume(): void {
    if (this.isLoaded && this.volume === UNKNOWN_VOLUME && this.hasSound()) this.setVolume(DEFAULT_VOLUME);
  }

  /** Some browsers only know after they have played a part. */
  hasSound(): boolean {
    const { audioTracks, mozHasAudio, webkitAudioDecodedByteCount = 0 } = (this.video ?? {}) as AudioHints;
    this.hasAudio ||= Boolean(audioTracks?.length || mozHasAudio) || webkitAudioDecodedByteCount > 0;
    return this.hasAudio;
  }

  /** A blend mode inverts videos, which are opaque, in a fraction of the time. */
  protected override drawInverted(canvas: HTMLCanvasElement, mode: InvertMode): void {
    Object.assign(canvas, this.getOriginalSize());
    const context = getReadableContext(canvas);
    context.drawImage(this.getElement(), 0, 0);
    context.globalCompositeOperation = "difference";
    context.fillStyle = mode === "flipY" ? "lime" : "white"; // the channels to invert
    context.fillRect(0, 0, canvas.width, canvas.height);
  }

  private draw(canvas: HTMLCanvasElement): void {
    if (this.video === null) return;
    const { width, height } = this.getOriginalSize();
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    getReadableContext(canvas).drawImage(this.video, 0, 0, width, height);
  }

  private applyVolume(video: HTMLVideoElement): void {
    video.muted = this.volume <= 0;
    if (this.volume !== UNKNOWN_VOLUME) video.volume = clamp01(this.volume);
  }

  private play(video: HTMLVideoElement): void {
    video.play().then(
      () => {
        this.isPlayRefused = false;
      },
      (error: Error) => {
        if (error.name === "AbortError" || this.isPlayRefused) return; // paused meanwhile, or already reported
        this.isPlayRefused = true;
        console.error("Error playing MP4 texture", error);
      },
    );
  }

  private async decode(): Promise<void> {
    if (typeof document === "undefined") throw new Error("Videos can't be played without a page");
    const video = document.createElement("video");
    video.playsInline = true;
    video.preload = "metadata";
    this.video = video;
    this.applyVolume(video);
    let hasFrame: boolean;
    try {
      hasFrame = await this.loadFirstFrame(video);
      const { videoWidth: width, videoHeight: height } = video;
      this.requirePixels(width * height * FRAMES_IN_MEMORY);
      this.size = { width, height };
    } catch (error) {
      console.error("Error loading MP4 texture:", error);
      this.video = null;
      video.removeAttribute("src");
      video.load(); // ends the decoder
      throw error;
    }
    this.followFrames(video);
    if (hasFrame) {
      this.setAlphaType(QeltTexture.detectAlphaTypeFromImageData(this.getImageData()));
    }
    this.changeFrame(0);
    this.isLoaded = true;
  }

  /** Resolves with whether there is a frame, or just its size. */
  private async loadFirstFrame(video: HTMLVideoElement): Promise<boolean> {
    const end = new AbortController();
    const timers: ReturnType<typeof setTimeout>[] = [];
    try {
      return await new Promise<boolean>((resolve, reject) => {
        const fail = (message: string) => reject(new Error(message));
        const finish = (hasFrame: boolean) => {
          if (video.videoWidth > 0 && video.videoHeight > 0) resolve(hasFrame);
          else console.error("Video has invalid dimensions");
        };
        const wait = (action: () => void, time: number) => timers.push(setTimeout(action, time));
        const listen = (event: string, listener: () => void) =>
          video.addEventListener(event, listener, { signal: end.signal });

        wait(
          () => fail(`MP4 texture "${this.name}" loading took more than 35 seconds, aboarting`),
          LOAD_TIMEOUT_MS,
        );
        listen("loadedmetadata", () => {
          if (video.videoWidth * video.videoHeight > MAX_FRAME_PIXELS)
            fail(`The frames of the video "${this.name}" are too large`);
          wait(() => finish(false), FRAME_TIMEOUT_MS);
        });
        // Browsers with frame callbacks may decode the first frame only on request.
        if (hasFrameCallbacks(video)) video.requestVideoFrameCallback(() => finish(true));
        else listen("loadeddata", () => finish(true));
        listen("error", () => {
          const reason = video.error?.message || "Unknown video loading error";
          fail(`Failed to load MP4 texture "${this.name}": ${reason}`);
        });
        video.src = this.getObjectUrl();
      });
    } finally {
      end.abort();
      timers.forEach(clearTimeout);
    }
  }

  /** Emits for every new frame. With frame callbacks, a paused video costs nothing. */
  private followFrames(video: HTMLVideoElement): void {
    this.surface.invalidate();
    this.textureChanged();
    const next = () => this.followFrames(video);
    if (hasFrameCallbacks(video)) video.requestVideoFrameCallback(next);
    else requestAnimationFrame(next);
  }
}

function hasFrameCallbacks(video: HTMLVideoElement): boolean {
  return typeof video.requestVideoFrameCallback === "function";
}
