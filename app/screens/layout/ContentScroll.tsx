import { type RefObject, useLayoutEffect } from "react";

const CONTENT_SCROLL_STATE_KEY = "layout:content-scroll-positions";
const SCROLL_RESTORE_MAX_FRAMES = 24;
const SCROLL_RESTORE_TOLERANCE_PX = 1;

/** How far each location was scrolled when it was left, in pixels. */
export type ScrollPositions = Record<string, number>;

export function readStoredContentScrollPositions(): ScrollPositions {
  if (typeof window === "undefined") return {};
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(CONTENT_SCROLL_STATE_KEY) ?? "{}");
    if (typeof stored !== "object" || stored === null || Array.isArray(stored)) return {};
    return Object.fromEntries(Object.entries(stored).filter(([, offset]) => typeof offset === "number"));
  } catch {
    return {};
  }
}

interface ContentScrollProps {
  readonly area: RefObject<HTMLElement | null>;
  readonly location: string;
  readonly positions: ScrollPositions;
}

/**
 * Restores a location's scroll position. Mount one for each location, keyed by it and after the area, so that it
 * reads the last offset while the old screen is still mounted.
 */
export function ContentScroll({ area, location, positions }: ContentScrollProps) {
  useLayoutEffect(() => {
    const element = area.current;
    if (element === null) return;
    const target = positions[location] ?? 0;
    let framesLeft = SCROLL_RESTORE_MAX_FRAMES;
    let frame = 0; // the pending retry: the screen may not have its full height yet
    const restore = () => {
      element.scrollTop = target;
      const isReached = Math.abs(element.scrollTop - target) <= SCROLL_RESTORE_TOLERANCE_PX;
      frame = !isReached && framesLeft-- > 0 ? requestAnimationFrame(restore) : 0;
    };
    const remember = () => {
      positions[location] = element.scrollTop;
    };
    restore();
    element.addEventListener("scroll", remember, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      element.removeEventListener("scroll", remember);
      if (frame === 0) remember();
      else positions[location] = target; // left before the position was restored
      sessionStorage.setItem(CONTENT_SCROLL_STATE_KEY, JSON.stringify(positions));
    };
  }, [area, location, positions]);
  return null;
}
