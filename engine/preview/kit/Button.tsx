/*
 * Renders an HTML button that carries its variant and capitalization as data attributes.
 */
import type { ComponentProps } from "react";

export const ButtonEnumType = { SUBMIT: "submit", BUTTON: "button" } as const;
export const ButtonEnumVariant = { DEFAULT: "default", PRIMARY: "primary", DANGER: "danger" } as const;

interface Props extends ComponentProps<"button"> {
  readonly variant?: (typeof ButtonEnumVariant)[keyof typeof ButtonEnumVariant];
  readonly capitalize?: boolean;
}

/**
 * `type` falls back to "button", because in a form HTML would make it a submit button. The
 * component's own attributes come after the spread, so `props` can't replace them.
 */
export function Button({
  className = "",
  type = ButtonEnumType.BUTTON,
  variant = ButtonEnumVariant.PRIMARY,
  capitalize = true,
  ...props
}: Props) {
  return (
    <button
      {...props}
      type={type}
      className={`qelt-kit__button ${className}`}
      data-variant={variant}
      data-capitalize={capitalize}
    />
  );
}
