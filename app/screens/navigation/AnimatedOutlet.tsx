import { useLocation, useOutlet } from "react-router";
import type { LayoutOutletContext } from "../layout/layoutContext";
import styles from "./AnimatedOutlet.module.css";
import { SlidingPages } from "./SlidingPages";

interface AnimatedOutletProps {
  readonly context: LayoutOutletContext;
  readonly isNarrow: boolean;
}

/** The layout's current screen. In the narrow layout each screen scrolls by itself and slides away going back. */
export function AnimatedOutlet({ context, isNarrow }: AnimatedOutletProps) {
  const { pathname } = useLocation();
  const screen = useOutlet(context);
  if (!isNarrow) return screen;
  return (
    <SlidingPages pageKey={pathname} className={styles.scroll}>
      {screen}
    </SlidingPages>
  );
}
