const BASE62_CHARS = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

/** A project id as share links write it: its UUID as one number in base 62. */
export function uuidToShortId(uuid: string): string {
  let value = BigInt(`0x${uuid.replaceAll("-", "")}`);
  let shortId = "";
  do {
    shortId = BASE62_CHARS[Number(value % 62n)] + shortId;
    value /= 62n;
  } while (value > 0n);
  return shortId;
}

/** Writers may leave out leading zeros, but a random id is never as short as the words that other sites put in URLs. */
const SHORT_ID = /^[0-9A-Za-z]{16,22}$/;

/** Returns null for what is no short id. */
export function shortIdToUuid(shortId: string): string | null {
  if (!SHORT_ID.test(shortId)) return null;
  let value = 0n;
  for (const char of shortId) value = value * 62n + BigInt(BASE62_CHARS.indexOf(char));
  if (value >> 128n) return null;
  const digits = value.toString(16).padStart(32, "0");
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}

/** The part of a URL's path that names the project of a share link, which may be no valid id. */
export function findShortId(pathname: string): string | null {
  return /\/p\/([^/]+)/.exec(pathname)?.[1] ?? null;
}
