import type { ChangeRecord } from "../core/changeRecord";
import { LibraryObject } from "../core/libraryObject";

export const SoundChangeType = { NAME: "NAME" } as const;
export type SoundChangeType = (typeof SoundChangeType)[keyof typeof SoundChangeType];

/**
 * A sound of a scene. It can be played any number of times at once; pausing halts all its playbacks. Nothing is
 * heard before `resume`.
 */
export class Sound extends LibraryObject<ChangeRecord<Sound, SoundChangeType>> {
  readonly derivationKeys: readonly string[] = [];
  private readonly audioContext = new AudioContext();
  private readonly audioBuffer: Promise<AudioBuffer>;
  /** The volume control of each playback, the oldest playback first. */
  private readonly playbacks = new Map<AudioBufferSourceNode, GainNode>();

  constructor(
    private name = "Audio 1",
    private readonly blob: Blob,
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
    this.pause();
    this.audioBuffer = this.decode();
    this.audioBuffer.catch(() => {}); // whoever plays the sound gets the failure
  }

  private async decode(): Promise<AudioBuffer> {
    return this.audioContext.decodeAudioData(await this.blob.arrayBuffer());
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
    const source = this.audioContext.createBufferSource();
    source.buffer = await this.audioBuffer;
    source.loop = loop;
    const gain = this.audioContext.createGain();
    gain.gain.value = volume;
    source.connect(gain).connect(this.audioContext.destination);
    source.onended = () => this.disposeAudio(source);
    source.start();
    this.playbacks.set(source, gain);
  }

  private disposeAudio(source: AudioBufferSourceNode): void {
    this.playbacks.get(source)?.disconnect();
    this.playbacks.delete(source);
    source.stop();
  }

  /** Whether a playback has not come to its end, be it paused or not. */
  hasAudioSources(): boolean {
    return this.playbacks.size > 0;
  }

  isPlaying(): boolean {
    return this.audioContext.state === "running";
  }

  resume(): void {
    this.audioContext.resume();
  }

  pause(): void {
    this.audioContext.suspend();
  }

  /** Ends all playbacks. */
  stop(): void {
    this.pause();
    for (const source of this.playbacks.keys()) this.disposeAudio(source);
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }
}
