/*
 * Holds what a 3D text is built from and signals each kind of change with a type, by which the
 * owner tells a new font from a change that needs only a rebuild. Changed fields get their type
 * from a table, while typed text and the end of a copy are signalled directly. The typed text is
 * stored as a template literal, and the shown text is the value of that expression.
 */
import { copyFields, equalFields, field, part, withFields } from "../../core/settings/fields";
import { FontSettings, TEXT_HEIGHT } from "../../core/settings/fontSettings";
import { TypedExpression } from "../../expressions/typedExpression";
import { PluginSettings } from "../../scene/plugin/pluginSettings";
import type { QeltFont } from "../../ui/model/qeltFont";
import { TextObjectSettings } from "./textObjectSettings";

export const Text3DSettingsChangeType = {
  TEXT: "TEXT",
  PADDING: "PADDING",
  OBJECT: "OBJECT",
  FONT: "FONT",
  EXPRESSION_VALUE: "EXPRESSION_VALUE",
} as const;
export type Text3DSettingsChangeType =
  (typeof Text3DSettingsChangeType)[keyof typeof Text3DSettingsChangeType];

export interface Text3DSettingsChange {
  readonly s: Text3DSettings;
  readonly type: Text3DSettingsChangeType;
  readonly data?: "binary";
  /** On the change that ends a copy. */
  readonly isCopy?: boolean;
}

/** Only text from old files has a bevel. */
export interface TextBevel {
  readonly size: number;
  readonly segments: number;
  readonly thickness: number;
}

/**
 * Copied by name in applySettings, so stored settings and fields must share these names. The text
 * height is missing here because it is stored as a position.
 */
const FONT_KEYS = ["distanceX", "distanceY", "textAlign", "fontSize"] as const;
const OBJECT_KEYS = ["amount", "contourOffset", "curveSegments", "steps"] as const;

/** Settings as nodes and the embed API name them. */
export type StoredTextSettings = Partial<
  Pick<FontSettings, (typeof FONT_KEYS)[number]> &
    Pick<TextObjectSettings, (typeof OBJECT_KEYS)[number]> & {
      /**
       * A position among the values of TEXT_HEIGHT, not one of the values.
       */
      textHeight: number;
      bevelSettings: TextBevel;
    }
>;

const { TEXT, PADDING, OBJECT, FONT, EXPRESSION_VALUE } = Text3DSettingsChangeType;

/**
 * Keyed by the field names below. A field without an entry would signal a change that has no type.
 */
const CHANGES: Readonly<Record<string, Omit<Text3DSettingsChange, "s">>> = {
  font: { type: FONT, data: "binary" },
  expression: { type: EXPRESSION_VALUE },
  fontSettings: { type: PADDING },
  object: { type: OBJECT },
  bevelSettings: { type: OBJECT },
};

export class Text3DSettings extends withFields(PluginSettings<Text3DSettingsChange>, {
  font: field<QeltFont | null>(null, { accepts: (font) => Boolean(font) }),
  expression: part(() => new TypedExpression<string>({ type: "string", input: "Example" })),
  fontSettings: part(() => new FontSettings()),
  object: part(() => new TextObjectSettings()),
  /** Only its presence is compared: to change the values, clear it first. */
  bevelSettings: field<TextBevel | null>(null, {
    equals: (a, b) => !a === !b,
    clone: (bevel) => bevel && { ...bevel },
  }),
}) {
  /** The text as it is typed, in which `${...}` is a formula. */
  get expressionInput(): string {
    // The s flag lets the text span several lines. Input without the surrounding backticks is
    // returned as it is.
    return this.expression.input.replace(/^`(.*)`$/s, "$1");
  }

  set expressionInput(text: string) {
    // As a template literal, plain text is a valid formula too: Price ${2 * 3} is shown as Price
    // 6.
    const input = `\`${text}\``;
    if (input === this.expression.input) return;
    this.expression.input = input;
    this.sigChange.emit({ s: this, type: TEXT });
  }

  /** The text as it is shown. */
  get text(): string {
    // Only null and undefined count as invalid, so an empty text stays empty.
    return this.expression.value ?? "#InvalidExpression";
  }

  override onFieldChange(name: string): void {
    this.sigChange.emit({ s: this, ...CHANGES[name] });
  }

  /** Applies the values that are set and not zero. */
  applySettings(stored: StoredTextSettings, font?: QeltFont | null): this {
    if (stored.bevelSettings) this.bevelSettings = stored.bevelSettings;
    for (const key of FONT_KEYS) if (stored[key]) Reflect.set(this.fontSettings, key, stored[key]);
    for (const key of OBJECT_KEYS) if (stored[key]) this.object[key] = stored[key];
    // A stored 2 picks the third value, and a position past the end gives the default.
    if (stored.textHeight)
      this.fontSettings.textHeight = Object.values(TEXT_HEIGHT)[stored.textHeight] ?? TEXT_HEIGHT.DEFAULT;
    this.font = font ?? null;
    return this;
  }

  clone(): Text3DSettings {
    const clone = new Text3DSettings();
    clone.copy(this);
    return clone;
  }

  /** The expression brings its value along; its owner interprets it again. */
  copy(other: Text3DSettings): void {
    if (this.equals(other)) return;
    this.font = other.font;
    copyFields<Text3DSettings>(this, other, ["expression", "fontSettings", "object"]);
    this.bevelSettings = other.bevelSettings;
    // Comes last, so that the owner interprets and rebuilds from the complete copy. Equal settings
    // have returned above without this signal.
    this.sigChange.emit({ s: this, type: OBJECT, isCopy: true });
  }

  equals(other: Text3DSettings): boolean {
    return equalFields<Text3DSettings>(this, other);
  }
}
