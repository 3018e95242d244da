/*
 * Adds the fill of an element to a settings class, with a colour, a switch and an opacity for each
 * of three states: at rest, under the pointer and with the focus. The table of defaults also
 * yields the type that copies and comparisons take.
 */
import {
  copyGroup,
  equalsGroup,
  type GroupFields,
  isPresent,
  type SettingsClass,
  withGroup,
} from "../fieldGroups";
import { DEFAULT_UI_BACKGROUND, MIXIN_TYPE, PRIMARY } from "../vocabulary";

const BACKGROUND = {
  background: DEFAULT_UI_BACKGROUND,
  backgroundEnabled: true,
  backgroundOpacity: 1,
  /** Under the pointer. */
  backgroundHover: DEFAULT_UI_BACKGROUND,
  backgroundHoverEnabled: false,
  backgroundHoverOpacity: 1,
  /** While the element has the input focus. These three may be missing. */
  backgroundFocus: PRIMARY as string | null,
  backgroundFocusEnabled: true as boolean | null,
  backgroundFocusOpacity: 1 as number | null,
};
type BackgroundStyle = GroupFields<typeof BACKGROUND>;

/**
 * The three focus fields may hold null, and any other field needs a present value. The test goes
 * by prefix, so a new field named backgroundFocus... would take null too.
 */
const accepts = (value: unknown, field: string) => field.startsWith("backgroundFocus") || isPresent(value);

export function BackgroundMixin<Base extends SettingsClass>(base: Base) {
  return class BackgroundSettings extends withGroup(base, MIXIN_TYPE.BACKGROUND, BACKGROUND, accepts) {
    /** Whether projects store the three focus fields. */
    get saveBackgroundFocus(): boolean {
      return false;
    }

    backgroundCopy(other: BackgroundStyle): void {
      copyGroup(this, this.BACKGROUND, other);
    }

    backgroundEquals(other: BackgroundStyle): boolean {
      return equalsGroup(this, this.BACKGROUND, other);
    }
  };
}
