type OneOrMore<T> = T | readonly T[];

function each<T>(value: OneOrMore<T>, visit: (item: T) => void): void {
  if (Array.isArray(value)) for (const item of value) visit(item);
  else visit(value as T);
}

/** Adds a value or an array of values. The callback runs for each, including existing members. */
export function addToSet<T>(
  value: OneOrMore<T>,
  targetSet: Set<T>,
  onAddCallback?: (item: T) => void,
  allowNull = true,
): void {
  if (!allowNull && (value === null || value === undefined)) return;
  each(value, (item) => {
    targetSet.add(item);
    onAddCallback?.(item);
  });
}

/** Removes a value or an array of values. The callback runs for each, including those that weren't members. */
export function removeFromSet<T>(
  value: OneOrMore<T>,
  targetSet: Set<T>,
  onRemoveCallback?: (item: T) => void,
): void {
  each(value, (item) => {
    targetSet.delete(item);
    onRemoveCallback?.(item);
  });
}

/** Adds an absent value and removes a member, unless `forceToggle` forces one of the two. */
export function toggleInSet<T>(
  value: T,
  targetSet: Set<T>,
  onAddCallback?: (item: T) => void,
  onRemoveCallback?: (item: T) => void,
  forceToggle = !targetSet.has(value),
): void {
  if (forceToggle) addToSet(value, targetSet, onAddCallback);
  else removeFromSet(value, targetSet, onRemoveCallback);
}

/** Equal members in the same order. */
export function equalSets<T>(a: ReadonlySet<T>, b: ReadonlySet<T>): boolean {
  if (a.size !== b.size) return false;
  const others = b.values();
  for (const member of a) if (member !== others.next().value) return false;
  return true;
}

export function equalSetsUnordered<T>(a: ReadonlySet<T>, b: ReadonlySet<T>): boolean {
  if (a.size !== b.size) return false;
  for (const member of a) if (!b.has(member)) return false;
  return true;
}

export function getFirstValueInSet<T>(set: ReadonlySet<T>): T | null {
  for (const member of set) return member;
  return null;
}

export function getLastValueInSet<T>(set: ReadonlySet<T>): T | null {
  let last: T | null = null;
  for (const member of set) last = member;
  return last;
}

export function mergeSets<T>(a: ReadonlySet<T>, b: ReadonlySet<T>): Set<T> {
  return new Set([...a, ...b]);
}

/** Whether the elements are pairwise identical; a missing array equals nothing. */
export function equalArrays<T>(
  a: ArrayLike<T> | null | undefined,
  b: ArrayLike<T> | null | undefined,
): boolean {
  if (!a || !b || a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}
