export interface Debounced<T> {
  (argument: T): void;
  /** Cancels the pending call. */
  cancel(): void;
}

/** Wraps a function so that only the last call of a burst reaches it, `waitTime` milliseconds later. */
export function debounce<T>(func: (argument: T) => void, waitTime = 25): Debounced<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const call = (argument: T) => {
    cancel();
    timer = setTimeout(() => func(argument), waitTime);
  };
  return Object.assign(call, { cancel });
}
