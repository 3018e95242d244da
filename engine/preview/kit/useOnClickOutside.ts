import { type RefObject, useEffect } from "react";
import { Listeners } from "../../core/listeners";

/** Reports presses outside the element, and outside the first one that `ignoreSelector` matches at that time. */
export function useOnClickOutside(
  ref: RefObject<Element | null>,
  handler: (event: Event) => void,
  { ignoreSelector }: { readonly ignoreSelector?: string } = {},
): void {
  useEffect(() => {
    const listeners = new Listeners();
    listeners.on(document, ["mousedown", "touchstart"], (event) => {
      const ignored = ignoreSelector ? document.querySelector(ignoreSelector) : null;
      const isInside = event.composedPath().some((target) => target === ref.current || target === ignored);
      if (ref.current && !isInside) handler(event);
    });
    return () => listeners.removeAll();
  }, [ref, handler, ignoreSelector]);
}
