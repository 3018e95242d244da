/*
 * Renders an input with its label, an optional control at its end and an error below. One id ties
 * the three texts and the input together.
 */
import { type ComponentProps, type ReactNode, useId } from "react";
import { classes } from "./classes";
import styles from "./TextField.module.css";

export interface TextFieldProps extends ComponentProps<"input"> {
  readonly label: string;
  /** What is wrong with the entry, shown below it. */
  readonly error?: string | null;
  /** A control inside the field's right end. */
  readonly trailing?: ReactNode;
}

export function TextField({ label, error, trailing, className, id, ...rest }: TextFieldProps) {
  const generatedId = useId();
  // A caller's id wins over the generated one; the label and the error's id follow it.
  const inputId = id ?? generatedId;
  // The class name goes to the outer element and the other props to the input. The error
  // attributes come after them, so they depend on the error alone; an empty string counts as no
  // error.
  return (
    <div className={classes(styles.field, className)}>
      <label htmlFor={inputId}>{label}</label>
      <div className={styles.box} data-invalid={error ? "" : undefined}>
        <input
          id={inputId}
          {...rest}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? `${inputId}-error` : undefined}
        />
        {trailing}
      </div>
      {error && (
        <p id={`${inputId}-error`} className={styles.error}>
          {error}
        </p>
      )}
    </div>
  );
}
