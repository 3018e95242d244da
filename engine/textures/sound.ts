import { waitAtMost } from "../core/async/waitAtMost";
import { FileBudget } from "../core/limits/fileBudget";
import type { ChangeRecord } from "../core/model/changeRecord";
import { LibraryObject } from "../core/model/libraryObject";

export const SoundChangeType = { NAME: "NAME" } as const;
export type SoundChangeType = (typeof SoundChangeType)[keyof typeof SoundChangeType];

/** What most outputs play at; others convert it. */
const SAMPLE_RATE = 48_000;

/** For files that don't say how long they are: less than any sound takes. */
const MIN_BYTES_PER_SECOND = 1000;
/** A busy page may take seconds to read the start of a file. */
const METADATA_TIMEOUT_MS = 10_000;

/** How many samples each sound that plays takes up. */
const playingSamples = new Map<Sound, number>();

/**
 * A sound of a scene, decoded when it is first played or `decodeAhead` is called. It can be played any number of times at
 * once; pausing halts all its playbacks. Nothing is audible before `resume`.
 */
export class Sound extends LibraryObject<ChangeRecord<Sound, SoundChangeType>> {
  readonly derivationKeys: readonly string[] = [];
  private decoding: Promise<AudioBuffer> | null = null;
  /** Kept as long as there is memory, and while it plays. */
  private decoded: WeakRef<AudioBuffer> | null = null;
  /** Keeps what was decoded ahead. */
  private ready: AudioBuffer | null = null;
  private readonly playbacks = new Set<AudioBufferSourceNode>();
  /** Browsers keep an audio context until it is closed, so there is none while the sound is stopped. */
  private audioContext: AudioContext | null = null;

  constructor(
    private name = "Audio 1",
    private readonly blob: Blob,
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
  }

  getName(): string {
    return this.name;
  }

  setName(name: string): void {
    if (name === this.name) return;
    this.name = name;
    this.sigChange.emit({ self: this, type: SoundChangeType.NAME, data: undefined });
  }

  getAudioBlob(): Blob {
    return this.blob;
  }

  /**
   * Makes the sound start at once when it is played, unless it is longer than this. Resolves with the seconds that are
   * kept in memory. Never rejects: whoever plays the sound gets the error.
   */
  async decodeAhead(maxSeconds: number): Promise<number> {
    const seconds = await measureSeconds(this.blob);
    if (seconds > maxSeconds) return 0;
    const buffer = await this.getBuffer(seconds).catch(() => null);
    if (buffer === null || buffer.duration > maxSeconds) return 0;
    this.ready = buffer;
    return buffer.duration;
  }

  /** Starts one more playback, if it is still wanted after decoding; a volume of 1 leaves the sound as loud as it is. */
  async generateAudio(loop = false, volume = 1, isWanted = () => true): Promise<void> {
    const buffer = await this.getBuffer();
    if (!isWanted()) {
      if (this.playbacks.size === 0) this.stop();
      return;
    }
    playingSamples.set(this, buffer.length * buffer.numberOfChannels);
    const output = this.openOutput();
    const source = new AudioBufferSourceNode(output, { buffer, loop });
    const gain = new GainNode(output, { gain: volume });
    source.connect(gain).connect(output.destination);
    source.onended = () => {
      gain.disconnect();
      this.playbacks.delete(source);
      if (this.playbacks.size === 0) playingSamples.delete(this);
    };
    source.start();
    this.playbacks.add(source);
  }

  /** Whether playback has started and not ended, paused or not. */
  hasAudioSources(): boolean {
    return this.playbacks.size > 0;
  }

  isPlaying(): boolean {
    return this.audioContext?.state === "running";
  }

  resume(): void {
    this.openOutput().resume().catch(ignoreStopped);
  }

  pause(): void {
    this.audioContext?.suspend().catch(ignoreStopped);
  }

  /** Ends all playbacks. */
  stop(): void {
    this.audioContext?.close();
    this.audioContext = null;
    this.playbacks.clear();
    playingSamples.delete(this);
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  private getBuffer(seconds?: number): Promise<AudioBuffer> {
    this.decoding ??= this.decode(seconds).finally(() => {
      this.decoding = null;
    });
    return this.decoding;
  }

  private async decode(seconds?: number): Promise<AudioBuffer> {
    const kept = this.ready ?? this.decoded?.deref();
    if (kept) return kept;
    const budget = new FileBudget(`The sound "${this.name}", with those that play already,`);
    const samples = 2 * SAMPLE_RATE * (seconds ?? (await measureSeconds(this.blob)));
    budget.spend("samples", samples);
    for (const others of playingSamples.values()) budget.spend("samples", others);
    playingSamples.set(this, samples);
    try {
      const context = new OfflineAudioContext(1, 1, SAMPLE_RATE);
      const buffer = await context.decodeAudioData(await this.blob.arrayBuffer());
      this.decoded = new WeakRef(buffer);
      return buffer;
    } finally {
      playingSamples.delete(this); // until it plays
    }
  }

  private openOutput(): AudioContext {
    if (this.audioContext === null) {
      this.audioContext = new AudioContext();
      this.audioContext.suspend().catch(ignoreStopped);
    }
    return this.audioContext;
  }
}

/** Reads the start of the file. A small one can take gigabytes when it is decoded. */
async function measureSeconds(file: Blob): Promise<number> {
  const audio = new Audio(URL.createObjectURL(file));
  const loaded = new Promise((resolve) => {
    audio.onloadedmetadata = audio.onerror = resolve;
  });
  await waitAtMost(loaded, METADATA_TIMEOUT_MS);
  const { duration, src } = audio;
  URL.revokeObjectURL(src);
  // Browsers limit how many players a page has.
  audio.removeAttribute("src");
  audio.load();
  return Number.isFinite(duration) ? duration : file.size / MIN_BYTES_PER_SECOND;
}

/** Stopping a sound rejects the requests that its output has not yet carried out. */
function ignoreStopped(error: DOMException): void {
  if (error.name !== "InvalidStateError") throw error;
}
