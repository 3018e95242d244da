/** How long no lock is requested after the browser has refused one. */
export const POINTER_LOCK_COOLDOWN_MS = 1500;

let lastDenial = 0;

export function isPointerLockDenial(error: unknown): boolean {
  if (typeof error !== "object" || error === null || !("name" in error)) return false;
  return error.name === "NotAllowedError" || error.name === "SecurityError";
}

export function markPointerLockUnavailable(now = Date.now()): void {
  lastDenial = now;
}

export function isPointerLockOnCooldown(now = Date.now()): boolean {
  return now - lastDenial < POINTER_LOCK_COOLDOWN_MS;
}

export function isPromiseLike(value: unknown): value is PromiseLike<unknown> {
  return typeof value === "object" && value !== null && "then" in value && typeof value.then === "function";
}

/** Reads a member by its standard name or one of its vendor-prefixed names. */
function getPrefixed<Value>(owner: object, name: string): Value | undefined {
  const suffix = name[0].toUpperCase() + name.slice(1);
  return [name, `moz${suffix}`, `webkit${suffix}`].map((key) => Reflect.get(owner, key)).find(Boolean);
}

/** Asks the element's own root, as the document names only the outermost host of an element in a shadow tree. */
export function holdsPointerLock(element: Element): boolean {
  return getPrefixed(element.getRootNode(), "pointerLockElement") === element;
}

export function exitPointerLock(page: Document): void {
  getPrefixed<() => void>(page, "exitPointerLock")?.call(page);
}

/** Returns false when no lock will come of this call. `onDenial` runs when a request is refused or fails later. */
export function requestPointerLockSafely(
  element: Element,
  { now = Date.now(), onDenial }: { readonly now?: number; onDenial?(): void } = {},
): boolean {
  const request = getPrefixed<() => unknown>(element, "requestPointerLock");
  if (!request || isPointerLockOnCooldown(now)) return false;
  const fail = (error: unknown) => {
    if (isPointerLockDenial(error)) markPointerLockUnavailable(now);
    onDenial?.();
  };
  try {
    const result = request.call(element);
    if (isPromiseLike(result)) result.then(undefined, fail);
    return true;
  } catch (error) {
    if (!isPointerLockDenial(error)) throw error;
    fail(error);
    return false;
  }
}
