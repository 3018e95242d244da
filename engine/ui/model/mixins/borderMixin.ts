import { DEFAULT_UI_BACKGROUND, LIGHT_GREY, MIXIN_TYPE, PRIMARY } from "../vocabulary";
import { copyFields, equalFields } from "../widgetSettings";
import { type FieldsOf, isPresent, type SettingsClass, withFields } from "../withFields";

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
type BorderStyle = FieldsOf<typeof BORDER>;

const accepts = (value: unknown, field: string) => field === "activeBorderColor" || isPresent(value);

/** The line around an element. */
export function BorderMixin<Base extends SettingsClass>(base: Base) {
  return class BorderSettings extends withFields(base, MIXIN_TYPE.BORDER, BORDER, accepts) {
    borderCopy(other: BorderStyle): void {
      copyFields(this.BORDER, other);
    }

    borderEquals(other: BorderStyle): boolean {
      return equalFields(this.BORDER, other);
    }
  };
}
