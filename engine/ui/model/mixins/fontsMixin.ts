/*
 * Adds text style to a settings class in two parts: a group of fields for the font and its
 * colours, and a nested settings object for the typography. Changes in either part come out
 * through the one sigChange of the element's settings, and copies and comparisons have to cover
 * both.
 */
import { peekField, storeFields } from "../../../core/settings/fields";
import { FontSettings, TEXT_ALIGN } from "../../../core/settings/fontSettings";
import { copyGroup, equalsGroup, type GroupFields, type SettingsClass, withGroup } from "../fieldGroups";
import { DEFAULT_FONTS, type QeltFont } from "../qeltFont";
import { ALMOST_BLACK, MIXIN_TYPE } from "../vocabulary";
import type { SettingsChange } from "../widgetSettings";

const FONT = {
  /** Shared by all that use it. */
  font: null as QeltFont | null,
  fontColor: ALMOST_BLACK,
  fontColorEnabled: true,
  fontColorOpacity: 1,
  /** Under the pointer. */
  fontHoverColor: ALMOST_BLACK,
  fontHoverEnabled: false,
  fontHoverOpacity: 1,
};
type FontStyle = GroupFields<typeof FONT> & { readonly fontSettings: FontSettings };

function createFontSettings(onChange: () => void): FontSettings {
  const settings = new FontSettings();
  settings.fontSize = 11;
  settings.distanceY = 1;
  settings.textAlign = TEXT_ALIGN.LEFT;
  // Connected last, so that the defaults set above don't reach the listener.
  settings.sigChange.connect(onChange);
  return settings;
}

/** The typeface, typography and colour of an element's text. */
export function FontsMixin<Base extends SettingsClass>(base: Base) {
  return class FontsSettings extends withGroup(base, MIXIN_TYPE.FONT, FONT) {
    /** Sizes are in pixels, distances in multiples of the font size: between letters, and from line to line. */
    readonly fontSettings = createFontSettings(() => this.sigChange.emit(this));

    constructor(...args: ConstructorParameters<SettingsClass>) {
      super(...args);
      // Read for each new object, because the host may set the default font after this module has
      // loaded. Settings made before that start with null.
      storeFields<FontsSettings>(this, { font: DEFAULT_FONTS.inter });
    }

    override get font(): QeltFont | null {
      return peekField(this, "font");
    }

    override set font(font: QeltFont | null) {
      // Compares by identity. Null is ignored, so a font can be replaced here but not cleared.
      if (!font || font === peekField(this, "font")) return;
      storeFields<FontsSettings>(this, { font });
      this.sigChange.emit({ s: this, data: "binary" });
    }

    /** Emits a change when the typography differs. */
    fontsCopy(other: FontStyle): void {
      copyGroup(this, this.FONT, other);
      this.fontSettings.copy(other.fontSettings);
    }

    fontsEquals(other: FontStyle): boolean {
      return equalsGroup(this, this.FONT, other) && this.fontSettings.equals(other.fontSettings);
    }

    /**
     * Any difference gives "binary", even a mere colour. The label mixin spreads the result, so it
     * has to be an object.
     */
    protected override describeCopy(other: this): SettingsChange {
      return { s: this, data: this.fontsEquals(other) ? "" : "binary" };
    }
  };
}
