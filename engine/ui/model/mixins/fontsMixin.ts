import { FontSettings, TEXT_ALIGN } from "../../../core/settings/fontSettings";
import { DEFAULT_FONTS, type QeltFont } from "../qeltFont";
import { ALMOST_BLACK, MIXIN_TYPE } from "../vocabulary";
import { copyFields, equalFields, type SettingsChange } from "../widgetSettings";
import { type FieldsOf, type SettingsClass, withFields } from "../withFields";

const FONT = {
  /** Shared by all that use it. */
  get font(): QeltFont | null {
    return DEFAULT_FONTS.inter;
  },
  fontColor: ALMOST_BLACK,
  fontColorEnabled: true,
  fontColorOpacity: 1,
  /** Under the pointer. */
  fontHoverColor: ALMOST_BLACK,
  fontHoverEnabled: false,
  fontHoverOpacity: 1,
};
type FontStyle = FieldsOf<typeof FONT> & { readonly fontSettings: FontSettings };

function createFontSettings(onChange: () => void): FontSettings {
  const settings = new FontSettings();
  settings.fontSize = 11;
  settings.distanceY = 1;
  settings.textAlign = TEXT_ALIGN.LEFT;
  settings.sigChange.connect(onChange);
  return settings;
}

/** The typeface, typography and colour of an element's text. */
export function FontsMixin<Base extends SettingsClass>(base: Base) {
  return class FontsSettings extends withFields(base, MIXIN_TYPE.FONT, FONT) {
    /** Sizes are in pixels, distances in multiples of the font size: between letters, and from line to line. */
    readonly fontSettings = createFontSettings(() => this.sigChange.emit(this));

    override get font(): QeltFont | null {
      return this.FONT.font;
    }

    override set font(font: QeltFont | null) {
      if (!font || font === this.FONT.font) return;
      this.FONT.font = font;
      this.sigChange.emit({ s: this, data: "binary" });
    }

    /** Announces a change when the typography differs. */
    fontsCopy(other: FontStyle): void {
      copyFields(this.FONT, other);
      this.fontSettings.copy(other.fontSettings);
    }

    fontsEquals(other: FontStyle): boolean {
      return equalFields(this.FONT, other) && this.fontSettings.equals(other.fontSettings);
    }

    protected override describeCopy(other: this): SettingsChange {
      return { s: this, data: this.fontsEquals(other) ? "" : "binary" };
    }
  };
}
