import { type ComponentProps, type ReactNode, useId } from "react";
import { classes } from "../classes";
import styles from "./TextField.module.css";

export interface TextFieldProps extends ComponentProps<"input"> {
  readonly label: string;
  /** Shows the label to screen readers only. */
  readonly isLabelHidden?: boolean;
  /** The validation error, shown below the field. */
  readonly error?: string | null;
  /** An icon inside the field's left end. */
  readonly leading?: ReactNode;
  /** A control inside the field's right end. */
  readonly trailing?: ReactNode;
}

export function TextField(props: TextFieldProps) {
  const { label, isLabelHidden = false, error, leading, trailing, className, id, ...rest } = props;
  const generatedId = useId();
  const inputId = id ?? generatedId;
  return (
    <div className={classes(styles.field, className)}>
      <label htmlFor={inputId} className={isLabelHidden ? "visually-hidden" : undefined}>
        {label}
      </label>
      <div className={styles.box} data-invalid={error ? "" : undefined}>
        {leading}
        <input
          id={inputId}
          dir="auto"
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
