/*
 * Renders a native button in one of four looks, with an optional icon before its content and a
 * spinner while it is busy.
 */
import type { ComponentProps, ReactNode } from "react";
import styles from "./Button.module.css";
import { classes } from "./classes";
import { Spinner } from "./Spinner";

export interface ButtonProps extends ComponentProps<"button"> {
  readonly look?: "primary" | "secondary" | "quiet" | "danger";
  readonly icon?: ReactNode;
  /** Shows that the action runs; the button keeps its width and takes no more presses. */
  readonly busy?: boolean;
  readonly wide?: boolean;
}

export function Button(props: ButtonProps) {
  const {
    look = "secondary",
    icon,
    busy = false,
    wide = false,
    className,
    children,
    disabled,
    ...rest
  } = props;
  // The order matters: a caller's props may replace the default type, for example with "submit",
  // but they come before the disabled state, so a busy button stays disabled whatever is passed.
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classes(styles.button, styles[look], wide && styles.wide, busy && styles.busy, className)}
    >
      <span className={styles.content}>
        {icon}
        {children}
      </span>
      {busy && <Spinner className={styles.spinner} />}
    </button>
  );
}
