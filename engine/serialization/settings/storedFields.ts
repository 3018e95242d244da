/** A stored object whose values are unchecked. */
export type StoredFields = Readonly<Record<string, unknown>>;

/** The stored keys of some settings in written order: the property's name, or `[key, property]` where they differ. */
export type StoredKeys<Settings> = readonly (
  | (keyof Settings & string)
  | readonly [key: string, property: keyof Settings & string]
)[];

function toPairs<Settings>(keys: StoredKeys<Settings>): (readonly [string, keyof Settings & string])[] {
  return keys.map((entry) => (typeof entry === "string" ? [entry, entry] : entry));
}

export function writeFields<Settings>(
  settings: Settings,
  keys: StoredKeys<NoInfer<Settings>>,
): Record<string, unknown> {
  return Object.fromEntries(toPairs(keys).map(([key, property]) => [key, settings[property]]));
}

/** Assigns the stored values through the setters. A key that is absent or null keeps the held value. */
export function readFields<Settings>(
  stored: StoredFields | null | undefined,
  settings: Settings,
  keys: StoredKeys<NoInfer<Settings>>,
): void {
  for (const [key, property] of toPairs(keys)) {
    const value = stored?.[key];
    if (value !== undefined && value !== null) settings[property] = value as Settings[typeof property];
  }
}
