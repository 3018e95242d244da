/*
 * Draws a decorative element, hidden from screen readers; callers supply the words.
 */
import { classes } from "../classes";
import styles from "./Spinner.module.css";

export function Spinner({ className }: { readonly className?: string }) {
  return <span aria-hidden="true" className={classes(styles.spinner, className)} />;
}
