import { useOutletContext } from "react-router";

/** What the layout tells the screen inside it. */
export interface LayoutOutletContext {
  readonly isNarrowLayout: boolean;
  /** In the narrow layout, the menu lies over the screen. */
  readonly showMenu: boolean;
  showContentPanel(): void;
  showMenuPanel(): void;
}

export const useLayoutContext = (): LayoutOutletContext => useOutletContext<LayoutOutletContext>();
