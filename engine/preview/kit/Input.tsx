/*
 * Renders an input with the kit's class and, while it is marked invalid, a hint after it.
 */
import type { ComponentProps } from "react";

export const InputEnumType = {
  TEXT: "text",
  NUMBER: "number",
  EMAIL: "email",
  PASSWORD: "password",
} as const;

interface Props extends ComponentProps<"input"> {
  readonly type?: (typeof InputEnumType)[keyof typeof InputEnumType];
  readonly isValid?: boolean;
  /** Shown while the value is not valid. */
  readonly errorHint?: string;
}

/**
 * The fixed attributes follow the spread, so `props` can't override them; without a `type`,
 * browsers show a text field.
 */
export function Input({ className = "", isValid = true, errorHint, ...props }: Props) {
  return (
    <>
      <input {...props} className={`qelt-kit__input ${className}`} aria-invalid={!isValid} />
      {!isValid && errorHint && <p className="qelt-kit__hint">{errorHint}</p>}
    </>
  );
}
