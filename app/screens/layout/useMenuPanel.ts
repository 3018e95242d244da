/*
 * Keeps the panel choice in session storage, so that it outlives a reload and a spell in the wide
 * layout, where showMenu starts out false.
 */
import { startTransition, useCallback, useEffect, useState } from "react";

const NARROW_LAYOUT_MENU_STATE_KEY = "layout:narrow-show-menu";

const readShowMenu = (): boolean => sessionStorage.getItem(NARROW_LAYOUT_MENU_STATE_KEY) !== "false";

/** Which of the narrow layout's two panels shows; the menu until the user has chosen. */
export function useMenuPanel(isNarrow: boolean) {
  const [wasNarrow, setWasNarrow] = useState(false);
  const [showMenu, setShowMenu] = useState(false);
  // Adjusts the state during render, before the wrong panel can be painted. Starting from false
  // makes a narrow first render read the storage too.
  if (isNarrow !== wasNarrow) {
    setWasNarrow(isNarrow);
    setShowMenu(isNarrow && readShowMenu());
  }

  useEffect(() => {
    if (isNarrow) sessionStorage.setItem(NARROW_LAYOUT_MENU_STATE_KEY, String(showMenu));
  }, [isNarrow, showMenu]);

  return {
    showMenu,
    showContentPanel: useCallback(() => startTransition(() => setShowMenu(false)), []),
    showMenuPanel: useCallback(() => setShowMenu(true), []),
  };
}
