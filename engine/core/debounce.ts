/** Wraps a function so that only the last call of a burst reaches it, `waitTime` milliseconds later. */
export function debounce<T>(func: (argument: T) => void, waitTime = 25): (argument: T) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (argument) => {
    clearTimeout(timer);
    timer = setTimeout(() => func(argument), waitTime);
  };
}
