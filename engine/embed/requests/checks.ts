import { isRecord } from "../../../shared/qelt3/ids";

/** Throws unless a value that came from outside has the expected form. The path names it in the error. */
export type Check = (value: unknown, path: string) => void;

export function is(expected: string, test: (value: unknown) => boolean): Check {
  return (value, path) => {
    if (!test(value)) throw new Error(`Invalid request: ${path} must be ${expected}.`);
  };
}

export const anything: Check = () => {};
export const string = is("a string", (value) => typeof value === "string");
export const number = is("a finite number", Number.isFinite);
export const boolean = is("a boolean", (value) => typeof value === "boolean");
export const blob = is("a Blob", (value) => value instanceof Blob);
export const callback = is("a function", (value) => typeof value === "function");

const MAX_IMAGE_SIDE = 16_384;
export const imageSide = is(
  `an integer from 1 to ${MAX_IMAGE_SIDE}`,
  (value) => typeof value === "number" && Number.isInteger(value) && value >= 1 && value <= MAX_IMAGE_SIDE,
);

export function oneOf(values: readonly unknown[]): Check {
  return is(`one of ${values.join(", ")}`, (value) => values.includes(value));
}

/** Null counts as absent. */
export function optional(check: Check): Check {
  return (value, path) => value === undefined || value === null || check(value, path);
}

/** Picks a check by the value's kind. */
export function either(test: (value: unknown) => boolean, ifSo: Check, otherwise: Check): Check {
  return (value, path) => (test(value) ? ifSo : otherwise)(value, path);
}

export function arrayOf(check: Check): Check {
  const array = is("an array", Array.isArray);
  return (value, path) => {
    array(value, path);
    for (const [index, item] of (value as unknown[]).entries()) check(item, `${path}[${index}]`);
  };
}

export function oneOrMany(check: Check): Check {
  return either(Array.isArray, arrayOf(check), check);
}

type Fields = Readonly<Record<string, Check>>;
const record = is("an object", isRecord);

/** Other fields are ignored. */
export function object(required: Fields, optionals: Fields = {}): Check {
  const fields = [
    ...Object.entries(required),
    ...Object.entries(optionals).map(([key, check]) => [key, optional(check)] as const),
  ];
  return (value, path) => {
    record(value, path);
    for (const [key, check] of fields) check((value as Record<string, unknown>)[key], `${path}.${key}`);
  };
}

/** An object whose fields may all be absent. */
export function partial(fields: Fields): Check {
  return object({}, fields);
}

/** The same check for each key of a list separated by blanks. */
export function each(keys: string, check: Check): Fields {
  return Object.fromEntries(keys.split(" ").map((key) => [key, check]));
}

export const vector = object(each("x y z", number));
