import { useLayoutEffect } from "react";

let locks = 0;
let overflowBefore = "";

/** Prevents the page from scrolling behind overlays until the last lock is released. */
export function useBodyScrollLock(isLocked: boolean): void {
  useLayoutEffect(() => {
    if (!isLocked) return;
    const { style } = document.body;
    if (locks++ === 0) {
      overflowBefore = style.overflow;
      style.overflow = "hidden";
    }
    return () => {
      if (--locks === 0) style.overflow = overflowBefore;
    };
  }, [isLocked]);
}
