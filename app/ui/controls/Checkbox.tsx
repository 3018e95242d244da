/*
 * Puts a drawn box with a check mark beside a native checkbox, which keeps the state and the
 * keyboard handling. The label wraps them all, so a press on the box or text toggles the input
 * without an id.
 */
import { Check } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classes } from "../classes";
import styles from "./Checkbox.module.css";

interface CheckboxProps extends Omit<ComponentProps<"input">, "type"> {
  readonly children: ReactNode;
}

export function Checkbox({ children, className, ...rest }: CheckboxProps) {
  return (
    <label className={classes(styles.row, className)}>
      <input type="checkbox" {...rest} />
      <span className={styles.box} aria-hidden="true">
        <Check />
      </span>
      <span className={styles.text}>{children}</span>
    </label>
  );
}
