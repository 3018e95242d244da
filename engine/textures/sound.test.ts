/*
 * Checks that a sound keeps its file and can be stopped where generating audio fails.
 */
import { expect, it } from "vitest";
import { Sound } from "./sound";

it("holds its file without a page", async () => {
  const file = new Blob(["file"]);
  const sound = new Sound("Bell", file);
  await expect(sound.generateAudio()).rejects.toThrow();
  sound.stop();
  expect([sound.getAudioBlob(), sound.isPlaying()]).toEqual([file, false]);
});
