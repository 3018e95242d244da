/*
 * Renders a native button that can hold two labels, the usual one and one for while it is busy,
 * and marks the busy state with a data attribute for the styles.
 */
import type { ComponentProps, ReactNode } from "react";
import { classes } from "../classes";
import { Spinner } from "../feedback/Spinner";
import styles from "./Button.module.css";

export interface ButtonProps extends ComponentProps<"button"> {
  readonly look?: "primary" | "secondary" | "quiet" | "danger";
  readonly icon?: ReactNode;
  /** Shows the busy label and disables the button. */
  readonly busy?: boolean;
  /** The label while busy. Its width is reserved, so that nothing shifts. */
  readonly busyLabel?: string;
  readonly wide?: boolean;
}

export function Button(props: ButtonProps) {
  const { look = "secondary", icon, busy = false, busyLabel, wide, className, children, ...rest } = props;
  // The busy label is rendered whenever it is given, even if the button isn't busy, because only
  // an element that is there can reserve its width. Without one, being busy merely disables and
  // marks the button.
  return (
    <button
      type="button"
      {...rest}
      disabled={rest.disabled || busy}
      data-busy={busy ? "" : undefined}
      className={classes(styles.button, styles[look], wide && styles.wide, className)}
    >
      <span className={styles.label}>
        {icon}
        {children}
      </span>
      {busyLabel && (
        <span className={styles.busyLabel}>
          <Spinner />
          {busyLabel}
        </span>
      )}
    </button>
  );
}
