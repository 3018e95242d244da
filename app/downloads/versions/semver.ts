export interface Semver {
  readonly major: number;
  readonly minor: number;
  readonly patch: number;
}

/** Downloads without a version store their timestamp instead. */
const ISO_TIME = /^\d{4}-\d{2}-\d{2}T/;

/** Parses one to three numbers, ignoring a leading "v" and anything after a "-" or "+". */
export function parseSemver(text: string): Semver | null {
  const version = text.trim();
  if (ISO_TIME.test(version)) return null;
  const parts = version.replace(/^v/i, "").split(/[-+]/, 1)[0].split(".");
  if (parts.length > 3 || !parts.every((part) => /^\d*$/.test(part.trim()))) return null;
  const [major, minor = 0, patch = 0] = parts.map(Number);
  return { major, minor, patch };
}

/** 1 when the first version is greater, -1 when it is smaller, null when either is invalid. */
export function compareSemver(a: string, b: string): 1 | 0 | -1 | null {
  const [left, right] = [parseSemver(a), parseSemver(b)];
  if (left === null || right === null) return null;
  const difference = left.major - right.major || left.minor - right.minor || left.patch - right.patch;
  return Math.sign(difference) as 1 | 0 | -1;
}
