import { expect, it, onTestFinished, vi } from "vitest";
import { Sound } from "./sound";

/** A WAV file of silence: one channel of one byte a sample. */
function makeAudio(seconds: number): Blob {
  const rate = 8000;
  const size = seconds * rate;
  const [RIFF, WAVE, fmt, data] = [0x46464952, 0x45564157, 0x20746d66, 0x61746164];
  const header = [RIFF, 36 + size, WAVE, fmt, 16, 0x10001, rate, rate, 0x80001, data, size];
  return new Blob([new Uint32Array(header), new Uint8Array(size).fill(128)]);
}

it("plays, pauses and resumes", async () => {
  const sound = new Sound(undefined, makeAudio(60));
  await sound.generateAudio();
  await sound.generateAudio(false, 0.5);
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
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(sound.hasAudioSources()).toBe(true);
  sound.stop();
  expect([sound.hasAudioSources(), sound.isPlaying()]).toEqual([false, false]);

  await sound.generateAudio();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([sound.hasAudioSources(), sound.isPlaying()]).toEqual([true, false]);
  sound.resume();
  await expect.poll(() => sound.hasAudioSources()).toBe(false);
});

it("decodes nothing before it plays, and refuses hours of sound", { timeout: 20_000 }, async () => {
  const decode = vi.spyOn(OfflineAudioContext.prototype, "decodeAudioData");
  decode.mockReturnValue(new Promise(() => {}));
  onTestFinished(() => decode.mockRestore());
  const [rain, storm, sea] = [1000, 1400, 3600].map(
    (seconds) => new Sound(`${seconds} s`, makeAudio(seconds)),
  );
  await expect(sea.generateAudio()).rejects.toThrow(
    'The sound "3600 s", with those that play already, has more',
  );
  expect(decode).not.toHaveBeenCalled();

  rain.generateAudio();
  await expect.poll(() => decode.mock.calls.length).toBe(1);
  await expect(storm.generateAudio()).rejects.toThrow('The sound "1400 s"');
  rain.stop();
  storm.generateAudio();
  await expect.poll(() => decode.mock.calls.length).toBe(2);
  storm.stop();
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
