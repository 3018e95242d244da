import type { CSSProperties } from "react";
import { classes } from "./classes";
import styles from "./Skeleton.module.css";

/** Holds the place of content that is on its way, in its size. */
export function Skeleton({
  className,
  style,
}: {
  readonly className?: string;
  readonly style?: CSSProperties;
}) {
  return <span aria-hidden="true" className={classes(styles.skeleton, className)} style={style} />;
}
