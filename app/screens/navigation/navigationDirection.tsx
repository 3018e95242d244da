/*
 * Works out whether a navigation goes back or forward and offers it to the pages through a
 * context. A direction chosen through navigateBack or navigateForward wins; otherwise the depths
 * of the old and new paths decide. Two refs carry the shown path and the chosen direction from one
 * navigation to the next.
 */
import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useRef } from "react";
import { type NavigateOptions, useLocation, useNavigate } from "react-router";

export type Direction = "none" | "back" | "forward";

interface NavigationDirection {
  /** The direction of the navigation during the first render of its route; "none" otherwise. */
  readonly direction: Direction;
  navigateBack(to: string, options?: NavigateOptions): void;
  navigateForward(to: string, options?: NavigateOptions): void;
}

const NavigationDirectionContext = createContext<NavigationDirection>({
  direction: "none",
  navigateBack: () => {},
  navigateForward: () => {},
});

export const useNavigationDirection = (): NavigationDirection => useContext(NavigationDirectionContext);

/**
 * Both ends are anchored, so a folder's path cannot match the workspace pattern. Other paths, such
 * as "/" and "/downloads", have depth 0.
 */
const DEPTHS: readonly (readonly [RegExp, number])[] = [
  [/^\/workspace\/[^/]+$/, 1],
  [/^\/workspace\/[^/]+\/folder\/[^/]+$/, 2],
  [/^\/viewer\/[^/]+$/, 3],
];

/** The number of levels between the start page and a page. */
export const getRouteDepth = (path: string): number =>
  DEPTHS.find(([pattern]) => pattern.test(path))?.[1] ?? 0;

/** Provides the direction of each navigation, including links and the system's back action. */
export function NavigationDirectionProvider({ children }: { readonly children: ReactNode }) {
  const navigate = useNavigate();
  const location = useLocation();
  const { pathname } = location;
  const shownPath = useRef(pathname);
  const chosen = useRef<Direction>("none");

  let direction: Direction = "none";
  if (pathname !== shownPath.current) {
    // From "/workspace/7/folder/2" to "/workspace/7" the depth falls from 2 to 1, which is back.
    // Equal depths, as from "/" to "/downloads", count as forward.
    const isHigher = getRouteDepth(pathname) < getRouteDepth(shownPath.current);
    direction = chosen.current !== "none" ? chosen.current : isHigher ? "back" : "forward";
  }

  // Runs after the render that compared the paths. It depends on the whole location, so navigating
  // to the same path also clears the choice, which would otherwise leak into the next navigation.
  useLayoutEffect(() => {
    shownPath.current = location.pathname;
    chosen.current = "none";
  }, [location]);

  const value = useMemo<NavigationDirection>(() => {
    const navigateTowards =
      (towards: Direction) =>
      (to: string, options?: NavigateOptions): void => {
        // Must be set before navigating, as the render that follows reads it.
        chosen.current = towards;
        void navigate(to, options);
      };
    return {
      direction,
      navigateBack: navigateTowards("back"),
      navigateForward: navigateTowards("forward"),
    };
  }, [direction, navigate]);

  return <NavigationDirectionContext value={value}>{children}</NavigationDirectionContext>;
}
