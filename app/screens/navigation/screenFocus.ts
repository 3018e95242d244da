import { useEffect, useRef } from "react";
import { useLocation } from "react-router";

/** The project that was opened from a tile; that tile takes the focus back when it is shown again. */
let openedProjectId: string | null = null;

function isFocusLost(): boolean {
  const { activeElement, body } = document;
  return activeElement === body || Boolean(activeElement?.closest("[inert], main h1"));
}

/** Moves the focus that was on the last screen to this one's heading, so that screen readers say where the user is. */
export function useHeadingFocus(isCovered = false) {
  const heading = useRef<HTMLHeadingElement>(null);
  const isFirstScreen = useLocation().key === "default";
  useEffect(() => {
    if (!isFirstScreen && !isCovered && isFocusLost()) heading.current?.focus({ preventScroll: true });
  }, [isFirstScreen, isCovered]);
  return heading;
}

/** Moves the focus that was on the covered screen to the menu's entry for it. */
export function useMenuFocus(showMenu: boolean) {
  const entry = useRef<HTMLButtonElement>(null);
  const wasShown = useRef(showMenu);
  useEffect(() => {
    if (showMenu && !wasShown.current && isFocusLost()) entry.current?.focus({ preventScroll: true });
    wasShown.current = showMenu;
  }, [showMenu]);
  return entry;
}

/** Returns the keyboard focus to a project's tile when the user comes back from the project. */
export function useFocusOnReturn(projectId: string) {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (openedProjectId !== projectId) return;
    openedProjectId = null;
    if (isFocusLost()) button.current?.focus({ preventScroll: true });
  }, [projectId]);
  const rememberOpened = (): void => {
    openedProjectId = projectId;
  };
  return { button, rememberOpened };
}

/** Focuses the tile at an index, the last one if there are fewer, or the screen's heading if there are none. */
export function focusTileAt(index: number): void {
  const tiles = document.querySelectorAll<HTMLElement>("main [data-tile]");
  (tiles[Math.min(index, tiles.length - 1)] ?? document.querySelector<HTMLElement>("main h1"))?.focus();
}
