/*
 * Checks, with a fake sound that needs no real audio, that a halt during decoding prevents the
 * start but not a later one.
 */
import { expect, it } from "vitest";
import { Sound } from "../../textures/sound";
import { SoundLibrary } from "./soundLibrary";

/** A sound that takes a moment to decode, and plays silently. */
class SlowSound extends Sound {
  playbacksStarted = 0;

  override async generateAudio(_loop?: boolean, _volume?: number, isWanted = () => true): Promise<void> {
    // Waiting for a timer lets the test halt the sound before `isWanted` is asked.
    await new Promise((resolve) => setTimeout(resolve));
    if (isWanted()) this.playbacksStarted++;
  }

  override resume(): void {}
}

it.each([
  ["stopped", (library: SoundLibrary, sound: Sound) => library.stopPlayingSound(sound)],
  ["paused", (library: SoundLibrary, sound: Sound) => library.pausePlayingSound(sound)],
  ["removed", (library: SoundLibrary, sound: Sound) => library.remove(sound)],
])("starts no sound that was %s while it was being decoded", async (_, halt) => {
  const library = new SoundLibrary();
  const sound = new SlowSound("Hum", new Blob());
  library.add(sound);
  const playing = library.playSound(sound);
  halt(library, sound);
  await playing;
  expect([sound.playbacksStarted, library.getPlayingSounds()]).toEqual([0, []]);
  // The halt only outdates the call that was under way; this one reads the new count. A removed
  // sound plays too, as it is out of the library both before and after decoding.
  await library.playSound(sound);
  expect([sound.playbacksStarted, library.getPlayingSounds()]).toEqual([1, [sound]]);
});
