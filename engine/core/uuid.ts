import { shortIdToUuid, uuidToShortId } from "../../shared/shortId";

const HEX = "0123456789abcdef";
const DASH = 45;
/** The character codes of the id being written; a flat string takes a tenth of a concatenated one. */
const characters = new Array<number>(36).fill(DASH);

// Not anchored: a name that contains an id counts as one.
const uuidV4Regex = /[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}-[0-9A-F]{12}/;

/** How many ids one request for random bytes serves; every object of a scene needs some twenty. */
const POOLED_IDS = 256;

type RandomBytes = () => Uint8Array;

/** 16 bytes of the general-purpose generator, for platforms without a secure one. */
export function getRandomFromMathRandom(): Uint8Array {
  const words = new Uint32Array(4);
  for (let i = 0; i < 4; i++) words[i] = Math.random() * 2 ** 32;
  const bytes = new Uint8Array(16);
  for (let i = 0; i < 16; i++) bytes[i] = words[i >> 2] >>> (8 * (i & 3));
  return bytes;
}

/** Chooses the source of random bytes: the platform's secure generator when it has one. */
export function getRandomFunction(): RandomBytes {
  if (typeof globalThis.crypto?.getRandomValues !== "function") return getRandomFromMathRandom;
  const pool = new Uint8Array(16 * POOLED_IDS);
  let next = pool.length;
  return () => {
    if (next === pool.length) {
      crypto.getRandomValues(pool);
      next = 0;
    }
    next += 16;
    return pool.subarray(next - 16, next);
  };
}

const randomBytes = getRandomFunction();

/** 16 random bytes with the version 4 marks; valid until the next id is made. */
export function getUuidV4(): Uint8Array {
  const bytes = randomBytes();
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  return bytes;
}

export function uuidToString(buf: ArrayLike<number>, offset = 0): string {
  let at = 0;
  for (let i = 0; i < 16; i++) {
    if (i === 4 || i === 6 || i === 8 || i === 10) at++;
    const byte = buf[offset + i];
    characters[at++] = HEX.charCodeAt(byte >> 4);
    characters[at++] = HEX.charCodeAt(byte & 15);
  }
  return String.fromCharCode.apply(null, characters);
}

/** A new random id; all ids come from here. */
export function getUuidV4String(): string {
  return uuidToString(getUuidV4());
}

export function isValidUuid4(str: string): boolean {
  return uuidV4Regex.test(str.toUpperCase());
}

/** The 22-character form of a UUID that project links carry. */
export function uuidToUuidBase62(uuid: string): string {
  return uuidToShortId(uuid).padStart(22, "0").slice(-22);
}

/** Reads a short id with or without its leading zeros. */
export function uuidBase62ToUuid(uuidBase62: string): string {
  const uuid = shortIdToUuid(uuidBase62);
  if (uuid === null) throw new Error("Invalid base 62 Uuid");
  return uuid;
}
