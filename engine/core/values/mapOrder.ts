/** The key after the given one. */
export function getNextKey<Key>(map: ReadonlyMap<Key, unknown>, key: Key): Key | null {
  const keys = map.keys();
  for (const each of keys) if (each === key) return keys.next().value ?? null;
  return null;
}

/** Sets a key that the map doesn't have, in front of another one. Without that one it goes last. */
export function insertKey<Key, Value>(
  map: Map<Key, Value>,
  key: Key,
  value: Value,
  before: Key | null | undefined,
): void {
  const entries = before != null && map.has(before) ? [...map] : [];
  const following = entries.slice(entries.findIndex(([each]) => each === before));
  for (const [each] of following) map.delete(each);
  map.set(key, value);
  for (const [each, its] of following) map.set(each, its);
}
