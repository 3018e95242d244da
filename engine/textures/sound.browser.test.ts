/*
 * Plays generated files through real browser audio and checks when playbacks exist, when they are
 * heard and when they end. WAV files take the path that decodes them whole; FLAC files and
 * unreadable ones can't be measured, so they go through a media element. State changes of the
 * output arrive later, which is why many expectations poll. Sounds that hold samples share one
 * budget across the module, so tests stop what they leave unfinished.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { Sound } from "./sound";

/** A WAV file of silence: one channel of one byte a sample. */
function makeAudio(seconds: number): Blob {
  const rate = 8000;
  const size = seconds * rate;
  // Four-letter chunk names as 32-bit numbers, lowest byte first, so that a Uint32Array writes
  // them in reading order.
  const [RIFF, WAVE, fmt, data] = [0x46464952, 0x45564157, 0x20746d66, 0x61746164];
  // Two numbers pack a pair of 16-bit fields each: 0x10001 is format 1 with 1 channel, 0x80001 is
  // 1 byte per sample frame with 8 bits per sample.
  const header = [RIFF, 36 + size, WAVE, fmt, 16, 0x10001, rate, rate, 0x80001, data, size];
  // Samples of 8 bits are unsigned in WAV files, so silence is the middle value 128, not 0.
  return new Blob([new Uint32Array(header), new Uint8Array(size).fill(128)]);
}

it("plays, pauses and resumes", async () => {
  const sound = new Sound(undefined, makeAudio(60));
  await sound.generateAudio();
  await sound.generateAudio(false, 0.5);
  // Both playbacks are registered, but the output is created suspended, so nothing plays before
  // `resume`.
  expect([sound.getName(), sound.hasAudioSources(), sound.isPlaying()]).toEqual(["Audio 1", true, false]);
  sound.resume();
  await expect.poll(() => sound.isPlaying()).toBe(true);
  sound.pause();
  await expect.poll(() => sound.isPlaying()).toBe(false);
  expect(sound.hasAudioSources()).toBe(true);
  sound.resume();
  await expect.poll(() => sound.isPlaying()).toBe(true);
  sound.stop();
});

it("repeats until it is stopped, and otherwise ends by itself", async () => {
  const sound = new Sound("Bell", makeAudio(0.01));
  await sound.generateAudio(true);
  sound.resume();
  await expect.poll(() => sound.isPlaying()).toBe(true);
  // Ten times the length of the sound: without the loop it would have ended by now.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(sound.hasAudioSources()).toBe(true);
  sound.stop();
  expect([sound.hasAudioSources(), sound.isPlaying()]).toEqual([false, false]);

  await sound.generateAudio();
  // The time of a suspended output stands still, so a sound of 10 ms is still waiting after 100
  // ms.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([sound.hasAudioSources(), sound.isPlaying()]).toEqual([true, false]);
  sound.resume();
  await expect.poll(() => sound.hasAudioSources()).toBe(false);
});

it("decodes nothing before it plays, and refuses hours of sound", { timeout: 20_000 }, async () => {
  const decode = vi.spyOn(OfflineAudioContext.prototype, "decodeAudioData");
  // Decoding never finishes, so a sound keeps the samples it reserved until it is stopped.
  decode.mockReturnValue(new Promise(() => {}));
  onTestFinished(() => decode.mockRestore());
  // Each second reserves 2 * 48,000 samples: 96 million for rain, 134.4 million for storm and
  // 345.6 million for sea. Storm fits alone but not beside rain, and sea never fits.
  const [rain, storm, sea] = [1000, 1400, 3600].map(
    (seconds) => new Sound(`${seconds} s`, makeAudio(seconds)),
  );
  await expect(sea.generateAudio()).rejects.toThrow(
    'The sound "3600 s", with those that play already, has more',
  );
  expect(decode).not.toHaveBeenCalled();

  rain.generateAudio();
  // Rain has reserved its samples by the time the decoder is called, so storm is refused reliably
  // after this.
  await expect.poll(() => decode.mock.calls.length).toBe(1);
  await expect(storm.generateAudio()).rejects.toThrow('The sound "1400 s"');
  // Stopping gives the reserved samples back even though the decoding still hangs, which makes
  // room for storm.
  rain.stop();
  storm.generateAudio();
  await expect.poll(() => decode.mock.calls.length).toBe(2);
  storm.stop();
});

/** A FLAC file of silence. Each of its frames has 65,535 samples in a dozen bytes, and it declares a second. */
function makeDenseAudio(frameCount: number): Blob {
  // A checksum that takes the highest bit first and starts at 0; the mask keeps the sum within its
  // width.
  const crc = (bytes: readonly number[], width: number, polynomial: number) =>
    bytes.reduce((sum, byte) => {
      let value = sum ^ (byte << (width - 8));
      for (let bit = 0; bit < 8; bit++)
        value = ((value << 1) ^ (value >> (width - 1) ? polynomial : 0)) & (2 ** width - 1);
      return value;
    }, 0);
  const streamInfo = [
    0x80, 0, 0, 34, 0xff, 0xff, 0xff, 0xff, 0, 0, 0, 0, 0, 0, 0x0b, 0xb8, 0x00, 0xf0, 0, 0, 0xbb, 0x80,
  ];
  const frames = Array.from({ length: frameCount }, (_, i) => {
    // Frame numbers are coded like UTF-8, so the text encoder can write them. The last two bytes
    // hold the block size less one: 65,534 for 65,535 samples.
    const header = [0xff, 0xf8, 0x7a, 0x08, ...new TextEncoder().encode(String.fromCodePoint(i)), 0xff, 0xfe];
    // After the header's checksum comes one constant sample of 0 that stands for the whole block.
    const frame = [...header, crc(header, 8, 0x07), 0, 0, 0];
    const check = crc(frame, 16, 0x8005);
    return [...frame, check >> 8, check & 255];
  });
  return new Blob([
    Uint8Array.from([0x66, 0x4c, 0x61, 0x43, ...streamInfo, ...new Uint8Array(16), ...frames.flat()]),
  ]);
}

it("decodes what may be longer than it says only while it plays", async () => {
  const decode = vi.spyOn(OfflineAudioContext.prototype, "decodeAudioData");
  onTestFinished(() => decode.mockRestore());
  const sound = new Sound("Hiss", makeDenseAudio(300)); // of 4 KB and 7 minutes
  // The length of a FLAC file isn't measured, so nothing is decoded ahead, even though the file
  // declares only a second.
  expect(await sound.decodeAhead(60)).toBe(0);
  await sound.generateAudio();
  sound.resume();
  await expect.poll(() => sound.isPlaying()).toBe(true);
  expect([sound.hasAudioSources(), decode.mock.calls.length]).toEqual([true, 0]);
  sound.stop();
  expect(sound.hasAudioSources()).toBe(false);

  const short = new Sound("Click", makeDenseAudio(1));
  await short.generateAudio();
  short.resume();
  await expect.poll(() => short.hasAudioSources()).toBe(false);
});

it("plays nothing that was halted while its player started", async () => {
  let start = () => {};
  const play = vi.spyOn(HTMLMediaElement.prototype, "play").mockReturnValue(
    new Promise((resolve) => {
      start = resolve;
    }),
  );
  onTestFinished(() => play.mockRestore());
  const sound = new Sound("Hiss", makeDenseAudio(1));
  let isHalted = false;
  const playing = sound.generateAudio(false, 1, () => !isHalted);
  // Once the player was asked to play, the first check of `isWanted` has passed, so halting now
  // tests the second one.
  await expect.poll(() => play.mock.calls.length).toBe(1);
  isHalted = true;
  start();
  await playing;
  expect(sound.hasAudioSources()).toBe(false);
});

it("fails to play what is no sound", async () => {
  const sound = new Sound("Noise", new Blob(["no sound"]));
  await expect(sound.generateAudio()).rejects.toThrow();
  expect(sound.hasAudioSources()).toBe(false);
});

it("emits a new name once", () => {
  const sound = new Sound("Bell", makeAudio(0.01), "id", null);
  const changes: unknown[] = [];
  sound.sigChange.connect((change) => changes.push(change));
  sound.setName("Gong");
  sound.setName("Gong");
  expect(changes).toEqual([{ self: sound, type: "NAME", data: undefined }]);
  expect([sound.getDatabaseId(), sound.getInstanceId()]).toEqual(["id", null]);
});
