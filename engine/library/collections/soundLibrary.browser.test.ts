/*
 * Checks against the browser's own audio how many sounds a library lets start, and how it treats
 * sounds that are paused, ended or held back. Silent WAV files are built in memory and played by a
 * library that is stopped when its test ends. To imitate a browser that holds audio back, two
 * tests replace `resume` of the audio context with a promise that never settles. They then count
 * the calls of `start` on source nodes to see whether a new source was made.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { Sound } from "../../textures/sound";
import { SoundLibrary } from "./soundLibrary";

/** A WAV file of silence: one channel of one byte a sample. */
function makeAudio(seconds: number): Blob {
  const [rate, size] = [8000, seconds * 8000];
  const [RIFF, WAVE, fmt, data] = [0x46464952, 0x45564157, 0x20746d66, 0x61746164];
  // Eleven words make 44 bytes. The size field leaves out the first 8 of them, hence 36 plus the
  // samples.
  const header = [RIFF, 36 + size, WAVE, fmt, 16, 0x10001, rate, rate, 0x80001, data, size];
  // Samples of one byte are unsigned in a WAV file, so silence is the middle value 128, not 0.
  return new Blob([new Uint32Array(header), new Uint8Array(size).fill(128)]);
}

function createLibrary() {
  const library = new SoundLibrary();
  onTestFinished(() => library.stopSounds());
  const add = (seconds: number) => {
    const sound = new Sound(undefined, makeAudio(seconds));
    library.add(sound);
    return sound;
  };
  const playToEnd = async (sound = add(0.01)) => {
    await library.playSound(sound);
    // An ended sound still counts as playing but has no sources left, so both must hold; the
    // second alone is also true before the start.
    await expect.poll(() => sound.isPlaying() && !sound.hasAudioSources(), { interval: 5 }).toBe(true);
  };
  return { library, add, playToEnd };
}

it("leaves out what is started while many sounds are heard, but not in another viewer", async () => {
  const { library, add, playToEnd } = createLibrary();
  const rattle = add(60);
  // All calls are made before any decoding ends, so the limit has to count starts under way: 64
  // pass and 536 reject.
  const starts = await Promise.allSettled(Array.from({ length: 600 }, () => library.playSound(rattle)));
  expect(starts.filter(({ status }) => status === "fulfilled")).toHaveLength(64);
  await expect.poll(() => rattle.isPlaying()).toBe(true);
  await expect(library.playSound(add(1))).rejects.toThrow("sounds play already");
  // The count belongs to one library, so a second one still plays while the first is full.
  await createLibrary().playToEnd();
  library.stopPlayingSound(rattle);
  const noise = new Sound("Noise", new Blob(["no sound"]));
  // A failed decoding must give its place back. A hundred failures would otherwise use up all 64
  // places and block the last playback.
  for (let i = 0; i < 100; i++) await expect(library.playSound(noise)).rejects.toThrow();
  await playToEnd();
});

it("plays sounds whatever was paused, has ended or was held back by the browser before", async () => {
  const { library, add, playToEnd } = createLibrary();
  for (let i = 0; i < 70; i++) {
    const sound = add(10);
    await library.playSound(sound);
    library.pausePlayingSound(sound);
  }
  // Sixty ended sounds exceed the 16 that keep their output, so older ones are closed along the
  // way.
  for (let i = 0; i < 60; i++) await playToEnd();

  const hold = vi.spyOn(AudioContext.prototype, "resume").mockReturnValue(new Promise(() => {}));
  const [bell, music] = [add(0.1), add(60)];
  for (let i = 0; i < 70; i++) await library.playSound(bell);
  for (const loop of [false, true, false]) await library.playSound(music, 1, loop);
  hold.mockRestore();
  const start = vi.spyOn(AudioBufferSourceNode.prototype, "start");
  onTestFinished(() => start.mockRestore());
  await playToEnd(bell);
  expect(start).not.toHaveBeenCalled(); // seventy bells would ring at once
  await library.playSound(music);
  await expect.poll(() => music.isPlaying()).toBe(true);
  expect(start).not.toHaveBeenCalled();
});

it("starts a sound again over a quieter start that was held back by the browser", async () => {
  const { library, add } = createLibrary();
  const hold = vi.spyOn(AudioContext.prototype, "resume").mockReturnValue(new Promise(() => {}));
  const start = vi.spyOn(AudioBufferSourceNode.prototype, "start");
  onTestFinished(() => {
    for (const spy of [hold, start]) spy.mockRestore();
  });
  const chime = add(1);
  const counts: number[] = [];
  for (const volume of [0, 0.05, 0.05, undefined, 1, 0.5]) {
    await library.playSound(chime, volume);
    counts.push(start.mock.calls.length);
  }
  // Only a louder start gets through: 0, then 0.05, then the default volume. The repeated 0.05 and
  // the later 1 and 0.5 add no source.
  expect(counts).toEqual([1, 2, 2, 3, 3, 3]);
});
