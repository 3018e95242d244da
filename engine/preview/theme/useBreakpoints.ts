/*
 * Tells a React component whether the viewport is narrower than 600 pixels, and renders it again
 * when that changes.
 */
import { useSyncExternalStore } from "react";

const belowSm = () => matchMedia("(width < 600px)");

/**
 * Stands outside the hook, since React subscribes again whenever it gets a different function.
 */
function subscribe(onChange: () => void): () => void {
  const query = belowSm();
  query.addEventListener("change", onChange);
  return () => query.removeEventListener("change", onChange);
}

export function useBreakpoints(): { isMobile: boolean } {
  return { isMobile: useSyncExternalStore(subscribe, () => belowSm().matches) };
}
