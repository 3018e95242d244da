import { type ReactNode, useState } from "react";
import { classes } from "../../ui/classes";
import { useNavigationDirection } from "./navigationDirection";
import styles from "./SlidingPages.module.css";

interface Page {
  /** Identifies the page; a new key starts a transition. */
  readonly pageKey: string;
  readonly children: ReactNode;
}

interface SlidingPagesProps extends Page {
  readonly className?: string;
  /** False makes going back switch at once too. */
  readonly slides?: boolean;
}

/** A stack of pages. Going back slides the current page off the one beneath; other navigations switch at once. */
export function SlidingPages({ pageKey, children, className, slides = true }: SlidingPagesProps) {
  const { direction } = useNavigationDirection();
  const [shown, setShown] = useState<Page>({ pageKey, children });
  const [leaving, setLeaving] = useState<Page | null>(null);
  if (shown.pageKey !== pageKey) setLeaving(slides && direction === "back" ? shown : null);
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
