import { useSyncExternalStore } from "react";

export const NARROW_MAX_WIDTH = 1024;

const narrow = window.matchMedia(`(max-width: ${NARROW_MAX_WIDTH}px)`);

function subscribe(callback: () => void): () => void {
  narrow.addEventListener("change", callback);
  return () => narrow.removeEventListener("change", callback);
}

/** Whether the window is wide enough for one panel only. */
export const useNarrowLayout = (): boolean => useSyncExternalStore(subscribe, () => narrow.matches);
