/*
 * Draws a checkbox as a native input followed by an SVG icon for its state.
 */
import type { ComponentProps } from "react";

/**
 * A rounded square from 3 to 21. Under the even-odd rule, a shape inside it is covered twice and
 * so becomes a hole.
 */
const BOX = "M7 3h10a4 4 0 0 1 4 4v10a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4V7a4 4 0 0 1 4-4z";

/** A filled box with the given shape cut out. */
const boxWithout = (opening: string) => () => (
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <path d={BOX + opening} fill="currentColor" fillRule="evenodd" />
  </svg>
);

/**
 * The hole runs from 5 to 19, which leaves a frame 2 units wide.
 */
export const BlankCheckBoxIcon = boxWithout(
  "M7 5h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2z",
);
export const CheckBoxIcon = boxWithout(
  "M7.73 12.64a1 1 0 0 1 1.54-1.28l1.67 2 3.86-5.16a1 1 0 0 1 1.6 1.2l-4.6 6.2a1 1 0 0 1-1.57.04z",
);
export const CheckboxIndeterminateIcon = boxWithout(
  "M8.75 11h6.5a.75.75 0 0 1 .75.75v.5a.75.75 0 0 1-.75.75h-6.5a.75.75 0 0 1-.75-.75v-.5a.75.75 0 0 1 .75-.75z",
);

interface Props extends Omit<ComponentProps<"input">, "type" | "ref"> {
  readonly checked: boolean;
  readonly indeterminate?: boolean;
  readonly color?: "primary" | "secondary";
}

export function Checkbox({ indeterminate = false, color = "primary", ...props }: Props) {
  const StateIcon = props.checked ? CheckBoxIcon : BlankCheckBoxIcon;
  // HTML has no attribute for this state, only a DOM property. The function is new on each render,
  // so React calls it again and the property keeps up.
  const markInput = (input: HTMLInputElement | null) => {
    if (input) input.indeterminate = indeterminate;
  };
  // The icon has to come right after the input, since componentsOverride colors it through
  // `:checked + svg`. The indeterminate icon takes precedence over the checked one.
  return (
    <span className={`checkbox ${color}`}>
      <input type="checkbox" ref={markInput} {...props} />
      {indeterminate ? <CheckboxIndeterminateIcon /> : <StateIcon />}
    </span>
  );
}
