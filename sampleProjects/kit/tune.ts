/*
 * Mixes decaying sine tones into 16-bit mono samples and wraps them as a WAV file in memory. Each
 * sample sums over all notes, so earlier ones ring on under later ones.
 */
import { Sound } from "../../engine/textures/sound";

const SAMPLE_RATE = 16_000;
const RING_SECONDS = 1.4;
const HEADER_BYTES = 44;

/** Plays notes, given in semitones from A4, one each beat on something like a marimba. */
export function tune(name: string, beatSeconds: number, notes: readonly number[]): Sound {
  const count = Math.ceil((notes.length * beatSeconds + RING_SECONDS) * SAMPLE_RATE);
  const samples = Int16Array.from({ length: count }, (_, i) =>
    notes.reduce((sum, note, beat) => {
      // Held at 0 until the note's beat, where the sines are 0 and the note is silent.
      const time = Math.max(i / SAMPLE_RATE - beat * beatSeconds, 0);
      // Twelve semitones double the frequency: note 12 sounds at 880 Hz.
      const phase = 2 * Math.PI * 440 * 2 ** (note / 12) * time;
      const tone = Math.sin(phase) * Math.exp(-4.5 * time) + 0.3 * Math.sin(4 * phase) * Math.exp(-22 * time);
      // Fades in over 1/300 of a second, which avoids a click.
      return sum + 12_000 * Math.min(time * 300, 1) * tone;
    }, 0),
  );
  const size = samples.byteLength;
  const [pcmMono, sixteenBits] = [0x0001_0001, 0x0010_0002];
  const format = Uint32Array.of(16, pcmMono, SAMPLE_RATE, 2 * SAMPLE_RATE, sixteenBits);
  const file = [
    "RIFF",
    Uint32Array.of(size + HEADER_BYTES - 8),
    "WAVEfmt ",
    format,
    "data",
    Uint32Array.of(size),
    samples,
  ];
  return new Sound(name, new Blob(file, { type: "audio/wav" }));
}
