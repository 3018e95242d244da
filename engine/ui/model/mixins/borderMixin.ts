/*
 * Adds the line around an element to a settings class: one thickness, and a colour, switch and
 * opacity for the line at rest, under the pointer and on the chosen item. Copies and comparisons
 * work on the whole group.
 */
import {
  copyGroup,
  equalsGroup,
  type GroupFields,
  isPresent,
  type SettingsClass,
  withGroup,
} from "../fieldGroups";
import { DEFAULT_UI_BACKGROUND, LIGHT_GREY, MIXIN_TYPE, PRIMARY } from "../vocabulary";

const BORDER = {
  borderThickness: 1,
  borderColor: DEFAULT_UI_BACKGROUND,
  borderColorEnabled: false,
  borderOpacity: 1,
  /** Under the pointer. */
  borderHoverColor: LIGHT_GREY,
  borderHoverEnabled: false,
  borderHoverOpacity: 1,
  /** Of the chosen item. It may be missing. */
  activeBorderColor: PRIMARY as string | null,
  activeBorderEnabled: false,
  activeBorderOpacity: 1,
};
type BorderStyle = GroupFields<typeof BORDER>;

/**
 * Only the colour of the chosen item may be null. Its switch and opacity need a value, unlike
 * those of a background's focus.
 */
const accepts = (value: unknown, field: string) => field === "activeBorderColor" || isPresent(value);

/** The line around an element. */
export function BorderMixin<Base extends SettingsClass>(base: Base) {
  return class BorderSettings extends withGroup(base, MIXIN_TYPE.BORDER, BORDER, accepts) {
    borderCopy(other: BorderStyle): void {
      copyGroup(this, this.BORDER, other);
    }

    borderEquals(other: BorderStyle): boolean {
      return equalsGroup(this, this.BORDER, other);
    }
  };
}
