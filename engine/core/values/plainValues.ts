import { LibraryObject } from "../model/libraryObject";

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
 * Whether `b` equals `a` in all keys of `a`. Extra keys of `b` are ignored, so the order matters; `deepEquals`
 * compares the keys of both. Library objects and binary data equal only themselves.
 */
export function equals(a: unknown, b: unknown): boolean {
  if (!isPlainRecord(a) || !isPlainRecord(b)) return a === b;
  return Object.keys(a).every((key) => equals(a[key], b[key]));
}

/**
 * Deep equality of all own keys and their values; null, an empty object and an empty array are all equal. To compare
 * settings, which may hold library objects and binary data, use `equals`.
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
