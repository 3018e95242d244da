import { ColorMode } from "../../../core/enums";
import { storeFields } from "../../../core/settings/fields";
import { CssBorderBgFontLayout } from "../compositions";
import { acceptAll, withGroup } from "../fieldGroups";
import { DIMENSION_TYPE, LIGHT_GREY, userInterfaceObjects, WHITE } from "../vocabulary";
import type { SettingsChange } from "../widgetSettings";
import { BoundWidget } from "./boundWidget";

/** What people enter. */
export const INPUT_FIELD_TYPE = { NUMBER: "number", TEXT: "text", COLOR: "color" } as const;
export type INPUT_FIELD_TYPE = (typeof INPUT_FIELD_TYPE)[keyof typeof INPUT_FIELD_TYPE];

const INPUT_FIELD = {
  inputType: INPUT_FIELD_TYPE.TEXT as INPUT_FIELD_TYPE,
  /** The limits of a number while the range is enabled, and the step it is rounded to. */
  min: 0,
  max: 100,
  steps: 1,
  rangeEnabled: false,
  /** How a colour is written. */
  colorType: ColorMode.HEX as ColorMode,
};

export class InputFieldDataSettings extends withGroup(CssBorderBgFontLayout, "own", INPUT_FIELD, acceptAll) {
  constructor() {
    super();
    storeFields<InputFieldDataSettings>(this, {
      heightType: DIMENSION_TYPE.FIXED,
      background: WHITE,
      borderColor: LIGHT_GREY,
      borderColorEnabled: true,
      borderHoverEnabled: true,
      activeBorderEnabled: true,
    });
  }

  protected override describeCopy(other: this): SettingsChange {
    return this.fontsEquals(other) ? this : super.describeCopy(other);
  }
}

/** A field in which people enter a number, text or a colour. */
export class InputFieldData extends BoundWidget<InputFieldDataSettings> {
  readonly type = userInterfaceObjects.INPUT_FIELD;

  constructor(settings = new InputFieldDataSettings(), name = "Input", databaseId?: string | null) {
    super(settings, name, databaseId);
  }
}
