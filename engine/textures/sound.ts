import type { ChangeRecord } from "../core/model/changeRecord";
import { LibraryObject } from "../core/model/libraryObject";

export const SoundChangeType = { NAME: "NAME" } as const;
export type SoundChangeType = (typeof SoundChangeType)[keyof typeof SoundChangeType];

/** What most outputs play at; others convert it. */
const SAMPLE_RATE = 48_000;

/**
 * A sound of a scene. It can be played any number of times at once; pausing halts all its playbacks. Nothing is
 * audible before `resume`.
 */
export class Sound extends LibraryObject<ChangeRecord<Sound, SoundChangeType>> {
  readonly derivationKeys: readonly string[] = [];
  private readonly audioBuffer: Promise<AudioBuffer>;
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
    this.audioBuffer = this.decode();
    this.audioBuffer.catch(() => {}); // the caller that plays the sound gets the error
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

  /** Starts one more playback; a volume of 1 leaves the sound as loud as it is. */
  async generateAudio(loop = false, volume = 1): Promise<void> {
    const buffer = await this.audioBuffer;
    const output = this.openOutput();
    const source = new AudioBufferSourceNode(output, { buffer, loop });
    const gain = new GainNode(output, { gain: volume });
    source.connect(gain).connect(output.destination);
    source.onended = () => {
      gain.disconnect();
      this.playbacks.delete(source);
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
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  private async decode(): Promise<AudioBuffer> {
    return new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(await this.blob.arrayBuffer());
  }

  private openOutput(): AudioContext {
    if (this.audioContext === null) {
      this.audioContext = new AudioContext();
      this.audioContext.suspend().catch(ignoreStopped);
    }
    return this.audioContext;
  }
}

/** Stopping a sound rejects the requests that its output has not yet carried out. */
function ignoreStopped(error: DOMException): void {
  if (error.name !== "InvalidStateError") throw error;
}
