import { FileBudget } from "../core/limits/fileBudget";
import type { ChangeRecord } from "../core/model/changeRecord";
import { LibraryObject } from "../core/model/libraryObject";
import { type MeasuredSound, measureSound } from "./soundLength";

export const SoundChangeType = { NAME: "NAME" } as const;
export type SoundChangeType = (typeof SoundChangeType)[keyof typeof SoundChangeType];

/** What most outputs play at; others convert it. */
const SAMPLE_RATE = 48_000;

/** How many samples each sound that plays takes up. */
const playingSamples = new Map<Sound, number>();

/**
 * A sound of a scene, decoded when it is first played or `decodeAhead` is called. One whose length isn't known is decoded
 * while it plays. It can be played any number of times at once; pausing halts all its playbacks. Nothing is audible
 * before `resume`.
 */
export class Sound extends LibraryObject<ChangeRecord<Sound, SoundChangeType>> {
  readonly derivationKeys: readonly string[] = [];
  private decoding: Promise<AudioBuffer> | null = null;
  /** Kept as long as there is memory, and while it plays. */
  private decoded: WeakRef<AudioBuffer> | null = null;
  /** Keeps what was decoded ahead. */
  private ready: AudioBuffer | null = null;
  /** Functions that end what plays, and how it was started. */
  private readonly playbacks = new Map<() => void, { readonly loop: boolean; readonly volume: number }>();
  private measured: Promise<MeasuredSound | null> | null = null;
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
    const measured = await this.measure();
    if (measured === null || measured.seconds > maxSeconds) return 0;
    const buffer = await this.getBuffer(measured).catch(() => null);
    if (buffer === null) return 0;
    this.ready = buffer;
    return buffer.duration;
  }

  /** Starts one more playback, if it is still wanted once it could begin; a volume of 1 leaves the sound as loud as it is. */
  async generateAudio(loop = false, volume = 1, isWanted = () => true): Promise<void> {
    let hasEnded = false;
    let gain: GainNode | null = null;
    let player: HTMLAudioElement | null = null;
    const end = () => {
      hasEnded = true;
      gain?.disconnect();
      if (player) closePlayer(player);
      if (this.playbacks.delete(end) && this.playbacks.size === 0) playingSamples.delete(this);
    };
    try {
      const measured = await this.measure();
      const buffer = measured === null ? null : await this.getBuffer(measured);
      if (isWanted()) {
        const output = this.openOutput();
        gain = new GainNode(output, { gain: volume });
        gain.connect(output.destination);
        this.playbacks.set(end, { loop, volume });
        if (buffer !== null) {
          playingSamples.set(this, buffer.length * buffer.numberOfChannels);
          const source = new AudioBufferSourceNode(output, { buffer, loop });
          source.connect(gain);
          source.onended = end;
          source.start();
          return;
        }
        player = Object.assign(new Audio(URL.createObjectURL(this.blob)), { loop, onended: end });
        new MediaElementAudioSourceNode(output, { mediaElement: player }).connect(gain);
        await player.play();
        if (isWanted()) return;
      }
    } catch (error) {
      if (hasEnded) return; // stopped meanwhile
      end();
      this.stopUnused();
      throw error;
    }
    end();
    this.stopUnused();
  }

  /** Whether playback has started and not ended, paused or not. */
  hasAudioSources(): boolean {
    return this.playbacks.size > 0;
  }

  isPlaying(): boolean {
    return this.audioContext?.state === "running";
  }

  countHeard(): number {
    return this.isPlaying() ? this.playbacks.size : 0;
  }

  /**
   * Whether there is a playback that can't be heard yet, as before the user's first click, and is at least as long and as
   * loud as a new one. Both would start together at `resume`, and only be louder.
   */
  isHeldBack(loop = false, volume = 1): boolean {
    const waiting = this.isPlaying() ? [] : [...this.playbacks.values()];
    return waiting.some((playback) => (playback.loop || !loop) && playback.volume >= volume);
  }

  resume(): void {
    this.openOutput().resume().catch(ignoreStopped);
  }

  pause(): void {
    this.audioContext?.suspend().catch(ignoreStopped);
  }

  /** Ends all playbacks. */
  stop(): void {
    this.audioContext?.removeEventListener("error", suspendAgain); // browsers keep outputs that have listeners
    this.audioContext?.close();
    this.audioContext = null;
    for (const end of this.playbacks.keys()) end();
    playingSamples.delete(this);
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  private stopUnused(): void {
    if (this.playbacks.size === 0) this.stop();
  }

  private measure(): Promise<MeasuredSound | null> {
    this.measured ??= this.blob.arrayBuffer().then((bytes) => measureSound(new Uint8Array(bytes)));
    return this.measured;
  }

  private getBuffer(measured: MeasuredSound): Promise<AudioBuffer> {
    this.decoding ??= this.decode(measured).finally(() => {
      this.decoding = null;
    });
    return this.decoding;
  }

  private async decode({ seconds, start }: MeasuredSound): Promise<AudioBuffer> {
    const kept = this.ready ?? this.decoded?.deref();
    if (kept) return kept;
    const budget = new FileBudget(`The sound "${this.name}", with those that play already,`);
    const samples = 2 * SAMPLE_RATE * seconds;
    budget.spend("samples", samples);
    for (const others of playingSamples.values()) budget.spend("samples", others);
    playingSamples.set(this, samples);
    try {
      const context = new OfflineAudioContext(1, 1, SAMPLE_RATE);
      const buffer = await context.decodeAudioData(await this.blob.slice(start).arrayBuffer());
      this.decoded = new WeakRef(buffer);
      return buffer;
    } finally {
      playingSamples.delete(this); // until it plays
    }
  }

  private openOutput(): AudioContext {
    if (this.audioContext === null) {
      const context = new AudioContext();
      context.suspend().catch(ignoreStopped);
      // Browsers run some 50 outputs at once. One that was too many can start later, if it was suspended again.
      context.addEventListener("error", suspendAgain);
      this.audioContext = context;
    }
    return this.audioContext;
  }
}

function suspendAgain({ target }: Event): void {
  (target as AudioContext).suspend().catch(ignoreStopped);
}

/** Browsers limit how many players a page has. */
function closePlayer(player: HTMLAudioElement): void {
  URL.revokeObjectURL(player.src);
  player.removeAttribute("src");
  player.load();
}

/** Stopping a sound rejects the requests that its output has not yet carried out. */
function ignoreStopped(error: DOMException): void {
  if (error.name !== "InvalidStateError") throw error;
}
