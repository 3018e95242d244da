/** The formats of WAV files whose samples have the size that they declare: integers and floats. */
const PCM_FORMATS: ReadonlySet<number> = new Set([1, 3]);
/** Says that the format follows in the extension. */
const EXTENSIBLE = 0xfffe;

/** Of MPEG audio, in kbit/s: for version 1 and for the later ones. */
const BIT_RATES = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0],
];
const SAMPLE_RATES = [44_100, 48_000, 32_000, 0];

/** Of tags and damage, in bytes. Searching more of them would block the page. */
const MAX_SKIPPED = 2 ** 20;
/** At the start of a file. Real ones have one or two. */
const MAX_TAGS = 100;

export interface MeasuredSound {
  readonly seconds: number;
  /** Where the sound begins in the file. Decoders may tell the formats apart by what is before it. */
  readonly start: number;
}

/**
 * How long a WAV or MP3 file plays, counted and not taken from what it declares. Null for other files: a few bytes of
 * theirs can stand for minutes, and only decoding would tell.
 */
export function measureSound(bytes: Uint8Array): MeasuredSound | null {
  const start = skipTags(bytes);
  // Decoders take a file for MP4 by the name of its first part, whatever its first four bytes are.
  if (bytes.subarray(start + 4, start + 8).every((byte) => byte >= 0x20 && byte < 0x7f)) return null;
  const sound = bytes.subarray(start);
  const isWav = hasTag(sound, 0, "RIFF") && hasTag(sound, 8, "WAVE");
  const seconds = isWav ? measureWav(sound) : measureMp3(sound);
  return seconds === null ? null : { seconds, start };
}

/** Tags may hold images, and their lengths have 7 bits in each byte. */
function skipTags(bytes: Uint8Array): number {
  let at = 0;
  for (let tags = 0; tags < MAX_TAGS && hasTag(bytes, at, "ID3"); tags++)
    at += 10 + bytes.subarray(at + 6, at + 10).reduce((length, byte) => length * 128 + (byte & 127), 0);
  return at;
}

function hasTag(bytes: Uint8Array, at: number, tag: string): boolean {
  return String.fromCharCode(...bytes.subarray(at, at + tag.length)) === tag;
}

function measureWav(bytes: Uint8Array): number | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let seconds: number | null = null;
  const end = Math.min(bytes.length, MAX_SKIPPED) - 8;
  for (let chunk = 12, size = 0; chunk < end; chunk += 8 + size + (size % 2)) {
    size = view.getUint32(chunk + 4, true);
    if (hasTag(bytes, chunk, "data")) return seconds;
    if (!hasTag(bytes, chunk, "fmt ") || chunk + 34 > bytes.length) continue;
    const [format, channels] = [8, 10].map((at) => view.getUint16(chunk + at, true));
    const bits = view.getUint16(chunk + 22, true);
    const isPcm = PCM_FORMATS.has(format === EXTENSIBLE ? view.getUint16(chunk + 32, true) : format);
    if (!isPcm || size < 16 || channels > 2 || bits > 64 || seconds !== null) return null;
    const bytesPerSecond = channels * Math.max(bits / 8, 1) * view.getUint32(chunk + 12, true);
    seconds = bytes.length / bytesPerSecond;
  }
  return null;
}

function measureMp3(bytes: Uint8Array): number | null {
  let at = 0;
  let seconds = 0;
  let skipped = 0;
  while (at + 4 <= bytes.length) {
    const [sync, kind, rates] = bytes.subarray(at, at + 3);
    const version = (kind >> 3) & 3; // 3 is MPEG 1, 2 is MPEG 2 and 0 is MPEG 2.5
    const isLayer3 = sync === 0xff && (kind & 0xe6) === 0xe2 && version !== 1;
    const bitRate = BIT_RATES[version === 3 ? 0 : 1][rates >> 4] * 1000;
    const sampleRate = SAMPLE_RATES[(rates >> 2) & 3] / [4, 1, 2, 1][version];
    if (isLayer3 && bitRate > 0 && sampleRate > 0) {
      const samples = version === 3 ? 1152 : 576;
      seconds += samples / sampleRate;
      at += Math.floor((samples * bitRate) / (8 * sampleRate)) + ((rates >> 1) & 1);
    } else if (seconds === 0 || ++skipped > MAX_SKIPPED) return null;
    else at++; // a tag, or damage that decoders skip too
  }
  return seconds || null;
}
