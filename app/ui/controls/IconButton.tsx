import type { ComponentProps } from "react";
import { classes } from "../classes";
import styles from "./IconButton.module.css";

interface IconButtonProps extends ComponentProps<"button"> {
  /** The accessible name. */
  readonly label: string;
}

/** A disabled one keeps the focus, since many are disabled by their own press. */
export function IconButton({ label, className, disabled = false, onClick, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-disabled={disabled || undefined}
      onClick={disabled ? undefined : onClick}
      {...rest}
      className={classes(styles.button, className)}
    />
  );
}
