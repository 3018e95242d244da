import { useOutletContext } from "react-router";

/** The context that the layout provides to its screens. */
export interface LayoutOutletContext {
  readonly isNarrowLayout: boolean;
  /** In the narrow layout, the menu covers the screen. */
  readonly showMenu: boolean;
  showContentPanel(): void;
  showMenuPanel(): void;
}

export const useLayoutContext = (): LayoutOutletContext => useOutletContext<LayoutOutletContext>();
