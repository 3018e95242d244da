import { useLayoutEffect } from "react";

let locks = 0;
let overflowBefore = "";

/** Keeps the page from scrolling behind what lies over it, until the last lock is gone. */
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
