/*
 * Defines a button with a text label: its settings, stacked from the shared style groups and the
 * label's fields, and the element that holds them. The element hands the settings and the initial
 * label to `LabelWidget`.
 */
import { storeFields } from "../../../core/settings/fields";
import { TEXT_ALIGN } from "../../../core/settings/fontSettings";
import { CssBorderBgFontLayout } from "../compositions";
import { LabelMixin } from "../mixins/labelMixin";
import { DIMENSION_TYPE, LIGHT_GREY, SOFT_GREY, userInterfaceObjects } from "../vocabulary";
import { LabelWidget } from "./labelWidget";

/** The two legacy button styles. */
export const BUTTON_STYLE = { DARK: "DARK", LIGHT: "LIGHT" } as const;
export type BUTTON_STYLE = (typeof BUTTON_STYLE)[keyof typeof BUTTON_STYLE];

export class ButtonDataSettings extends LabelMixin(CssBorderBgFontLayout) {
  /** The label of a new button. */
  static readonly initialString = "Button";

  constructor() {
    // The groups set their defaults here, so the button's own have to be stored afterwards.
    super();
    storeFields<ButtonDataSettings>(this, {
      heightType: DIMENSION_TYPE.FIXED,
      background: LIGHT_GREY,
      backgroundHover: SOFT_GREY,
      backgroundHoverEnabled: true,
    });
    this.fontSettings.textAlign = TEXT_ALIGN.CENTER;
  }
}

/** A button. What a click does is up to the scene's interactions. */
export class ButtonData extends LabelWidget<ButtonDataSettings> {
  /**
   * Gets its value only after `super` returns, so hooks that run during construction can't read
   * it.
   */
  readonly type = userInterfaceObjects.BUTTON;

  /**
   * `clone` passes nothing but the settings, so the other parameters must stay optional.
   */
  constructor(
    settings = new ButtonDataSettings(),
    name = "Button",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, ButtonDataSettings.initialString, name, databaseId, instanceId);
  }
}
