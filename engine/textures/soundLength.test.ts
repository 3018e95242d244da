import { expect, it } from "vitest";
import { measureSound } from "./soundLength";

/** A WAV file with half a second of 16-bit stereo, whose samples are in the given format. */
function makeWav(format: number): Uint8Array {
  const [rate, size] = [8000, 16_000];
  const words = [
    0x46464952,
    36 + size,
    0x45564157,
    0x20746d66,
    16,
    format + (2 << 16),
    rate,
    4 * rate,
    0x100004,
  ];
  const header = new Uint8Array(Uint32Array.from([...words, 0x61746164, size]).buffer);
  return Uint8Array.from([...header, ...new Uint8Array(size)]);
}

const EMPTY_TAG = [0x49, 0x44, 0x33, 4, 0, 0, 0, 0, 0, 0];

/** Frames of 144 bytes and 24 ms each, behind a tag and with some damage between them. */
function makeMp3(frameCount: number): Uint8Array {
  const frame = [0xff, 0xfb, 0x34, 0xc0, ...new Uint8Array(140)];
  const tag = [0x49, 0x44, 0x33, 4, 0, 0, 0, 0, 1, 2, ...new Uint8Array(130).fill(0xff)];
  return Uint8Array.from([
    ...tag,
    ...frame,
    0xff,
    0,
    0,
    ...Array.from({ length: frameCount - 1 }, () => frame).flat(),
  ]);
}

/** The file with the name of an MP4 file's first part, which decoders go by, behind its first four bytes. */
function disguise(file: Uint8Array, start = 0): Uint8Array {
  file.set(new TextEncoder().encode("moov"), start + 4);
  return file;
}

it.each([
  ["WAV", makeWav(1), { seconds: 0.5, start: 0 }],
  ["MP3", makeMp3(50), { seconds: 1.2, start: 140 }],
  ["compressed WAV", makeWav(0xf1ac), null],
  ["WAV that decoders read as MP4", disguise(makeWav(1)), null],
  ["MP3 that decoders read as MP4", disguise(makeMp3(50), 140), null],
  ["MP3 that ends in megabytes of zeros", new Uint8Array([...makeMp3(50), ...new Uint8Array(2e6)]), null],
  [
    "MP3 behind hundreds of tags",
    new Uint8Array([...Array(200).fill(EMPTY_TAG).flat(), ...makeMp3(50)]),
    null,
  ],
  ["unknown", new Uint8Array(1000), null],
  ["empty", new Uint8Array(), null],
])("counts what is in a file: %s", (_, bytes, expected) => {
  const sound = measureSound(bytes);
  expect(sound && { ...sound, seconds: Number(sound.seconds.toFixed(2)) }).toEqual(expected);
});
