import { LibraryObject } from "./libraryObject";

export function equalsFloat(a: number, b: number, tolerance = 1e-5): boolean {
  return Math.abs(a - b) < tolerance;
}

/** Where the limits cross, `min` holds. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(value, max));
}

export function clamp01(value: number): number {
  return Math.min(Math.max(value, 0), 1);
}

/** Rounds to a number of decimals, halves upwards. */
export function roundToDecimals(value: number, decimals = 0): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor;
}

type PlainRecord = Readonly<Record<string, unknown>>;

function isBinary(value: object): boolean {
  return value instanceof Blob || value instanceof ArrayBuffer || ArrayBuffer.isView(value);
}

function isPlainRecord(value: unknown): value is PlainRecord {
  return typeof value === "object" && value !== null && !isBinary(value) && !(value instanceof LibraryObject);
}

/** Whether both values are plain objects or arrays, to be compared by content; binary data and library objects are not. */
export function areTypeOfObjects(a: unknown, b: unknown): boolean {
  return isPlainRecord(a) && isPlainRecord(b);
}

/**
 * Whether `b` has all that `a` has. Keys that only `b` has are not looked at, so the order matters; `deepEquals` in
 * `utils.ts` compares the keys of both. Library objects and binary data equal only themselves.
 */
export function equals(a: unknown, b: unknown): boolean {
  if (!isPlainRecord(a) || !isPlainRecord(b)) return a === b;
  return Object.keys(a).every((key) => equals(a[key], b[key]));
}

/** The key paths at which two objects differ; empty when either value is not an object. */
export function differsInKeys(a: unknown, b: unknown): string[][] {
  if (!isPlainRecord(a) || !isPlainRecord(b)) return [];
  const keys = new Set([...Object.keys(a), ...Object.keys(b)]);
  return [...keys].flatMap((key) => {
    if (areTypeOfObjects(a[key], b[key])) return differsInKeys(a[key], b[key]).map((path) => [key, ...path]);
    return a[key] === b[key] ? [] : [[key]];
  });
}

/** Whether a value is missing, or is a stringified missing value. */
export function isNullValue(value: unknown): boolean {
  return value === null || value === undefined || value === "" || value === "null" || value === "undefined";
}

export function shallowCopy<T extends object>(record: T): T {
  return { ...record };
}

const LETTER = /[a-z]/i;
const EXPONENT_NUMERAL = /^\s*([+-]?)(?:\d+\.?\d*|\.\d+)e[+-]?\d+\s*$/i;
const NO_NUMBER = /^\s*(?:NaN|[+-]?Infinity|null|undefined)\s*$/;

/** Damaged input that some stored projects hold, written without blanks. */
const DAMAGED_INPUT = "size<100";

/**
 * Whether a string must not be read as the input of a numeric expression. These are what numbers and missing
 * values look like when they are stringified: the expression language would read their letters as names
 * and their first digits as the whole number.
 */
export function isPoisonedNumericExpressionInput(text: string): boolean {
  if (!LETTER.test(text)) return false; // nearly every input is a plain number
  return NO_NUMBER.test(text) || EXPONENT_NUMERAL.test(text) || text.replace(/\s/g, "") === DAMAGED_INPUT;
}

/** A stored or given component input as expression text: 0 when missing, and numerals without exponents. */
export function sanitizeNumericExpressionInput(input: string | number | null | undefined): string {
  const text = String(input ?? 0);
  return EXPONENT_NUMERAL.test(text) && Number.isFinite(Number(text)) ? toPlainDecimal(Number(text)) : text;
}

/** A finite number with all its digits and no exponent. */
function toPlainDecimal(value: number): string {
  const [mantissa, exponent] = Math.abs(value).toExponential().split("e");
  const [whole, fraction = ""] = mantissa.split(".");
  const digits = whole + fraction;
  const point = 1 + Number(exponent);
  const sign = value < 0 ? "-" : "";
  if (point <= 0) return `${sign}0.${"0".repeat(-point)}${digits}`;
  if (point >= digits.length) return sign + digits.padEnd(point, "0");
  return `${sign}${digits.slice(0, point)}.${digits.slice(point)}`;
}
