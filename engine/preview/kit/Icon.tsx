/*
 * Draws one symbol of the icon sprite as a decorative 16 by 16 pixel SVG, hidden from assistive
 * technology and stacked on the theme's level 1.
 */
import type { ComponentProps } from "react";
import type { IconEnumName } from "./iconNames";
import { useQeltTheme } from "./QeltThemeProvider";

/** The page serves the sprite, `assets/images/icons.svg`, beside itself. */
export function Icon({
  name,
  ...props
}: { readonly name: IconEnumName } & Pick<ComponentProps<"svg">, "className" | "onClick">) {
  return (
    <svg {...props} aria-hidden="true" width={16} height={16} style={{ zIndex: useQeltTheme().zIndex[1] }}>
      <use href={`./images/icons.svg#${name}`} />
    </svg>
  );
}
