/** Returns a new map with the same keys, in the same order, and converted values. */
export function mapValues<Key, From, To>(
  map: ReadonlyMap<Key, From>,
  convert: (value: From) => To,
): Map<Key, To> {
  return new Map(Array.from(map, ([key, value]) => [key, convert(value)]));
}
