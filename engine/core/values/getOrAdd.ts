interface Cache<Key, Value> {
  get(key: Key): Value | undefined;
  set(key: Key, value: Value): unknown;
}

/** Returns the value of a key in a `Map` or `WeakMap`, which is created and stored on first use. */
export function getOrAdd<Key, Value>(
  cache: Cache<Key, Value>,
  key: Key,
  create: () => NoInfer<Value>,
): Value {
  const value = cache.get(key) ?? create();
  cache.set(key, value);
  return value;
}
