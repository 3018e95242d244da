import type { ComponentProps } from "react";
import { classes } from "../classes";
import styles from "./IconButton.module.css";

interface IconButtonProps extends ComponentProps<"button"> {
  /** The accessible name. */
  readonly label: string;
}

export function IconButton({ label, className, ...rest }: IconButtonProps) {
  return <button type="button" aria-label={label} {...rest} className={classes(styles.button, className)} />;
}
