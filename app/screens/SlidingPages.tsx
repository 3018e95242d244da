import { type ReactNode, useState } from "react";
import { classes } from "../ui/classes";
import { useNavigationDirection } from "./navigationDirection";
import styles from "./SlidingPages.module.css";

interface Page {
  /** A change of it is a change of page. */
  readonly pageKey: string;
  readonly children: ReactNode;
}

interface SlidingPagesProps extends Page {
  readonly className?: string;
}

/**
 * Pages that lie upon one another. Going back, the current one slides off the page beneath; any other way the new
 * page is there at once.
 */
export function SlidingPages({ pageKey, children, className }: SlidingPagesProps) {
  const { direction } = useNavigationDirection();
  const [shown, setShown] = useState<Page>({ pageKey, children });
  const [leaving, setLeaving] = useState<Page | null>(null);
  if (shown.pageKey !== pageKey) setLeaving(direction === "back" ? shown : null);
  if (shown.pageKey !== pageKey || shown.children !== children) setShown({ pageKey, children });

  const pages = leaving ? [shown, leaving] : [shown];
  return pages.map((page) => {
    const motion = leaving && (page === leaving ? styles.leaving : styles.entering);
    return (
      <div
        key={page.pageKey}
        className={classes(styles.page, motion)}
        inert={page === leaving}
        onAnimationEnd={({ target, currentTarget }) => {
          if (page === leaving && target === currentTarget) setLeaving(null);
        }}
      >
        <div className={className}>{page.children}</div>
      </div>
    );
  });
}
