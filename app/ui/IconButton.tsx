import type { ComponentProps } from "react";
import { classes } from "./classes";
import styles from "./IconButton.module.css";

interface IconButtonProps extends ComponentProps<"button"> {
  /** What the button does, for those who can't see its icon. */
  readonly label: string;
}

export function IconButton({ label, className, ...rest }: IconButtonProps) {
  return <button type="button" aria-label={label} {...rest} className={classes(styles.button, className)} />;
}
