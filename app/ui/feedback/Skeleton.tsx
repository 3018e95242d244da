import type { CSSProperties } from "react";
import { classes } from "../classes";
import styles from "./Skeleton.module.css";

/** A placeholder with the size of the content that is loading. */
export function Skeleton({
  className,
  style,
}: {
  readonly className?: string;
  readonly style?: CSSProperties;
}) {
  return <span aria-hidden="true" className={classes(styles.skeleton, className)} style={style} />;
}
