/**
 * Deep equality of all own keys and their values; null, an empty object and an empty array are all equal. To compare
 * settings, which may hold library objects and binary data, take `equals` of `valueHelpers.ts`.
 */
export function deepEquals(a: unknown, b: unknown): boolean {
  if (typeof a !== "object" || typeof b !== "object") return a === b;
  const first = (a ?? {}) as Record<string, unknown>;
  const second = (b ?? {}) as Record<string, unknown>;
  const keys = Object.keys(first);
  return (
    keys.length === Object.keys(second).length &&
    keys.every((key) => Object.hasOwn(second, key) && deepEquals(first[key], second[key]))
  );
}

/** The number a user typed, with blanks and percentages allowed; NaN when there is none. */
export function parseMathString(text: string): number {
  const plain = text
    .replace(/\s/g, "")
    .replace(/(\d+(?:\.\d+)?|\.\d+)%/g, (_, percentage: string) => String(Number(percentage) / 100));
  const number = Number.parseFloat(plain);
  return Number.isFinite(number) ? number : Number.NaN;
}

/** A number for display: without a fraction when it is nearly an integer. */
export function numberToString(num: number, precision = 2): string {
  const whole = Math.round(num);
  return Math.abs(num - whole) <= 0.000001 ? String(whole) : num.toFixed(precision);
}

/**
 * The name, or its first free numbered successor: "Box", "Box 1", "Box 2".
 * `normalize` turns a candidate into the form in which its owner stores it.
 */
export function nextAvailableName(
  name: string,
  taken: Pick<ReadonlySet<string>, "has">,
  start = 1,
  normalize: (candidate: string) => string = (candidate) => candidate,
): string {
  const first = normalize(name);
  if (!taken.has(first)) return first;
  const digits = /\d+$/.exec(name)?.[0] ?? "";
  const base = digits === "" ? name : name.slice(0, -digits.length).trimEnd();
  let counter = BigInt(digits === "" ? start : digits); // names may end in more digits than a number holds
  let candidate = normalize(`${base} ${counter}`);
  while (taken.has(candidate)) {
    counter++;
    const next = normalize(`${base} ${counter}`);
    if (next === candidate) return `${candidate}1`;
    candidate = next;
  }
  return candidate;
}
