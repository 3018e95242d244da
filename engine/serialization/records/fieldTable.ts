/*
 * A stored record is declared as a table of fields, in the order of its keys. Each field has its reader beside its
 * writer, and readers leave the target's value alone when their key is missing.
 *
 *   const SAFE_FRAME: Field<SafeFrame>[] = [constant("version", 1), plain("enabled"), plain("widthInPercent", "width")];
 */

export type StoredRecord = Readonly<Record<string, unknown>>;

/** How one key of a record is written and read. `Saving` and `Loading` are what that needs besides the target. */
export interface Field<Target, Saving = unknown, Loading = Saving> {
  readonly key: string;
  /** Returning undefined leaves the key out. Keys that only older layouts have need no writer. */
  readonly write?: (target: Target, saving: Saving) => unknown;
  /** Called also when the key is missing. */
  readonly read?: (record: StoredRecord, target: Target, loading: Loading) => void;
}

export function writeFields<Target, Saving>(
  fields: readonly Field<Target, Saving, never>[],
  target: Target,
  saving?: Saving,
): Record<string, unknown> {
  const record: Record<string, unknown> = {};
  for (const { key, write } of fields) {
    const value = write?.(target, saving as Saving);
    if (value !== undefined) record[key] = value;
  }
  return record;
}

/** Fills the target and returns it. */
export function readFields<Target, Loading>(
  fields: readonly Field<Target, never, Loading>[],
  record: unknown,
  target: Target,
  loading?: Loading,
): Target {
  for (const { read } of fields) read?.((record ?? {}) as StoredRecord, target, loading as Loading);
  return target;
}

/** A field whose reader is called only with a stored value that is neither missing nor null. */
export function storedField<Target, Stored, Saving = unknown, Loading = Saving>(
  key: string,
  write: ((target: Target, saving: Saving) => unknown) | undefined,
  read: (stored: Stored, target: Target, loading: Loading) => void,
): Field<Target, Saving, Loading> {
  return {
    key,
    write,
    read: ({ [key]: stored }, target, loading) => {
      if (stored !== undefined && stored !== null) read(stored as Stored, target, loading);
    },
  };
}

/** A property that is stored in another form. */
export function converted<Name extends string, Value, Stored>(
  name: Name,
  write: (value: Value) => unknown,
  read: (stored: Stored) => Value,
  key: string = name,
): Field<Record<Name, Value>> {
  return storedField<Record<Name, Value>, Stored>(
    key,
    (target) => write(target[name]),
    (stored, target) => {
      target[name] = read(stored);
    },
  );
}

/** What files of other writers hold for a switch. */
const SWITCH_VALUES: ReadonlyMap<unknown, boolean> = new Map<unknown, boolean>([
  ["true", true],
  ["false", false],
  [1, true],
  [0, false],
]);

/**
 * The stored value in the type of the held one, or undefined if it has no such form. Numbers and numerals convert, and so
 * do the usual forms of a switch.
 */
export function toTypeOf(held: unknown, stored: unknown): unknown {
  if (typeof stored === typeof held) return stored;
  if (typeof held === "boolean") return SWITCH_VALUES.get(stored);
  if (typeof held === "string") return typeof stored === "number" ? String(stored) : undefined;
  if (typeof held !== "number") return stored;
  return typeof stored === "string" && stored !== "" && Number.isFinite(+stored) ? +stored : undefined;
}

/** A switch that has no field of its own. What is none counts as missing. */
export function readSwitch(stored: unknown, fallback: boolean): boolean {
  return (toTypeOf(fallback, stored) as boolean | undefined) ?? fallback;
}

/** A property that is stored as it is. A stored value of another type, or one that `accepts` refuses, counts as missing. */
export function plain<Name extends string>(
  name: Name,
  key: string = name,
  accepts?: (value: never) => boolean,
): Field<Record<Name, unknown>> {
  return storedField<Record<Name, unknown>, unknown>(
    key,
    (target) => target[name],
    (stored, target) => {
      const value = toTypeOf(target[name], stored);
      if (value !== undefined && accepts?.(value as never) !== false) target[name] = value;
    },
  );
}

/** Several properties that are stored as they are, under their own names. */
export function plainEach<Name extends string>(...names: Name[]): Field<Record<Name, unknown>>[] {
  return names.map((name) => plain(name));
}

/** A value that is written and never read, such as a version. */
export function constant(key: string, value: unknown): Field<unknown> {
  return { key, write: () => value };
}

/** For keys whose absence doesn't mean the default of new objects. */
export function orElse<Target, Saving, Loading>(
  { key, write, read }: Field<Target, Saving, Loading>,
  stored: unknown,
): Field<Target, Saving, Loading> {
  return {
    key,
    write,
    read: (record, target, loading) => read?.({ ...record, [key]: record[key] ?? stored }, target, loading),
  };
}

/** A nested record, filled from and read into a part of the target. */
export function group<Target, Part>(
  key: string,
  getPart: (target: Target) => Part,
  fields: readonly Field<NoInfer<Part>>[],
): Field<Target> {
  return storedField<Target, StoredRecord>(
    key,
    (target) => writeFields(fields, getPart(target)),
    (stored, target) => readFields(fields, stored, getPart(target)),
  );
}

/** The fields of a part of the target, stored among those of the target itself. */
export function inline<Target, Part>(
  getPart: (target: Target) => Part,
  fields: readonly Field<NoInfer<Part>>[],
): Field<Target>[] {
  return fields.map(({ key, write, read }) => ({
    key,
    write: (target, saving) => write?.(getPart(target), saving),
    read: (record, target, loading) => read?.(record, getPart(target), loading),
  }));
}
