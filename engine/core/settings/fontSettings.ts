import { inchToMm } from "../math/mathHelpers";
import { withFields } from "./fields";
import { Settings } from "./settings";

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

/** The typography of a text. Distances are in the unit of the font size. */
export class FontSettings extends withFields(Settings<FontSettings>, {
  textAlign: TEXT_ALIGN.CENTER as TEXT_ALIGN,
  /** Added to the advance of every letter and space. */
  distanceX: 0,
  /** Added between lines. */
  distanceY: 0,
  fontSize: 50,
  textHeight: TEXT_HEIGHT.DEFAULT as TEXT_HEIGHT,
}) {
  constructor(inches = false) {
    super();
    if (inches) this.fontSize = inchToMm(2);
  }

  protected override describeChange(): FontSettings {
    return this;
  }
}
