import { inchToMm } from "../maths/mathHelpers";
import { Signal } from "../signal";
import { equals } from "../valueHelpers";

export const TEXT_ALIGN = { LEFT: "LEFT", CENTER: "CENTER", RIGHT: "RIGHT", JUSTIFY: "JUSTIFY" } as const;
export type TEXT_ALIGN = (typeof TEXT_ALIGN)[keyof typeof TEXT_ALIGN];

/** The letter case of a text. */
export const TEXT_HEIGHT = {
  DEFAULT: "DEFAULT",
  CAMELCASE: "CAMELCASE",
  UPPERCASE: "UPPERCASE",
  LOWERCASE: "LOWERCASE",
} as const;
export type TEXT_HEIGHT = (typeof TEXT_HEIGHT)[keyof typeof TEXT_HEIGHT];

interface Values {
  textAlign: TEXT_ALIGN;
  distanceX: number;
  distanceY: number;
  fontSize: number;
  textHeight: TEXT_HEIGHT;
}

/** The typography of a text. Distances are in the unit of the font size. */
export class FontSettings {
  readonly sigChange = new Signal<FontSettings>();
  private readonly values: Values;

  constructor(inches = false) {
    this.values = {
      textAlign: TEXT_ALIGN.CENTER,
      distanceX: 0,
      distanceY: 0,
      fontSize: inches ? inchToMm(2) : 50,
      textHeight: TEXT_HEIGHT.DEFAULT,
    };
  }

  get textAlign(): TEXT_ALIGN {
    return this.values.textAlign;
  }

  set textAlign(value: TEXT_ALIGN) {
    this.change("textAlign", value);
  }

  /** Added to the advance of every letter and space. */
  get distanceX(): number {
    return this.values.distanceX;
  }

  set distanceX(value: number) {
    this.change("distanceX", value);
  }

  /** Added between lines. */
  get distanceY(): number {
    return this.values.distanceY;
  }

  set distanceY(value: number) {
    this.change("distanceY", value);
  }

  get fontSize(): number {
    return this.values.fontSize;
  }

  set fontSize(value: number) {
    this.change("fontSize", value);
  }

  get textHeight(): TEXT_HEIGHT {
    return this.values.textHeight;
  }

  set textHeight(value: TEXT_HEIGHT) {
    this.change("textHeight", value);
  }

  clone(): FontSettings {
    const clone = new FontSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: FontSettings): void {
    if (this.equals(other)) return;
    Object.assign(this.values, other.values);
    this.sigChange.emit(this);
  }

  equals(other: FontSettings): boolean {
    return equals(this.values, other.values);
  }

  private change<K extends keyof Values>(key: K, value: Values[K]): void {
    if (value === this.values[key]) return;
    this.values[key] = value;
    this.sigChange.emit(this);
  }
}
