import type { CSSProperties } from "react";

type ValueOf<Enum> = Enum[keyof Enum];

export const DropdownPlacement = { AUTO: "auto", LEFT: "left", RIGHT: "right" } as const;
export type DropdownPlacement = ValueOf<typeof DropdownPlacement>;
export const DropdownEnumPositionX = { LEFT: "left", RIGHT: "right" } as const;
export type DropdownEnumPositionX = ValueOf<typeof DropdownEnumPositionX>;
export const DropdownEnumPositionY = { TOP: "top", BOTTOM: "bottom" } as const;
export type DropdownEnumPositionY = ValueOf<typeof DropdownEnumPositionY>;

/** With less room than this at its right, a list that is placed automatically opens to the left. */
const DROPDOWN_WINDOW_GAP = 100;

/** The positions name the list's corner that lies on the same corner of its wrapper. */
export function stylePosition(
  x: DropdownEnumPositionX,
  y: DropdownEnumPositionY,
  placement: DropdownPlacement,
  wrapper: Element | null,
): CSSProperties {
  const isCramped =
    placement === "auto" && innerWidth - (wrapper?.getBoundingClientRect().right ?? 0) < DROPDOWN_WINDOW_GAP;
  return { [placement === "left" || isCramped ? "right" : x]: 0, [y]: 0 };
}
