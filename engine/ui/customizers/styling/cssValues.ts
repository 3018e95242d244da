// Conversions from the style settings of widgets to CSS values.
import type { TEXT_ALIGN } from "../../../core/settings/fontSettings";
import { CUSTOMIZER_TYPE, type DIMENSION_TYPE, FLEX_DIRECTION, FLEX_POSITION } from "../../model/vocabulary";

const { START, CENTER, END, SPACE_BETWEEN } = FLEX_POSITION;

const FLEX_BY_WORD: Readonly<Record<string, FLEX_POSITION>> = {
  LEFT: START,
  TOP: START,
  CENTER,
  RIGHT: END,
  BOTTOM: END,
  JUSTIFY: SPACE_BETWEEN,
};

const FONT_WEIGHTS = new Map([
  ["light", "100"],
  ["lite", "100"],
  ["medium", "500"],
  ["semibold", "600"],
  ["demibold", "600"],
  ["bold", "700"],
  ["extrabold", "800"],
  ["heavy", "800"],
  ["black", "900"],
  ["ultrablack", "900"],
]);

/** Whether these are the settings of a docked panel, which is drawn opaque, square and without effects. */
export function isDocked(settings: object): boolean {
  return "type" in settings && settings.type === CUSTOMIZER_TYPE.DOCKED;
}

export function effectiveOpacity(settings: object, opacity: number): number {
  return isDocked(settings) ? 1 : opacity;
}

/** Appends the alpha to a six-digit hex colour. Alphas below 16 become fully transparent. */
export function colorWithOpacity(color: string | null, opacity: number | null): string {
  const alpha = Math.round((opacity ?? 1) * 255).toString(16);
  return `${color}${alpha.length === 1 ? "00" : alpha}`;
}

export function sizeModeToCss(value: number, mode: DIMENSION_TYPE): string | undefined {
  return { FIXED: `${value}px`, HUG: "min-content", FILL: "100%" }[mode];
}

export function alignmentToFlex(alignment: TEXT_ALIGN): string {
  return FLEX_BY_WORD[alignment];
}

/** Splits a position such as "LEFT_TOP" into its two words. A single word counts as "CENTER" on both axes. */
export function splitPosition(position: string): [horizontal: string, vertical: string] {
  const [horizontal, vertical] = position.split("_");
  return vertical ? [horizontal, vertical] : ["CENTER", "CENTER"];
}

export function getFlexAlignment(anchor: string, direction: FLEX_DIRECTION) {
  const [x, y] = splitPosition(anchor).map((word) => FLEX_BY_WORD[word]);
  return direction === FLEX_DIRECTION.ROW
    ? { justifyContent: x, alignItems: y }
    : { justifyContent: y, alignItems: x };
}

/** Reads names such as "regular", "700italic" or "Bold Italic". */
export function parseFontWeight(name: string): { style: string; weight: string } {
  const lowerCase = name.toLowerCase();
  const rest = lowerCase.replace("italic", "").trim();
  return {
    style: lowerCase.includes("italic") ? "italic" : "normal",
    weight: /\d+/.exec(rest)?.[0] ?? FONT_WEIGHTS.get(rest) ?? "400",
  };
}

/** Quotes any text as a CSS string. */
export function toCssString(text: string): string {
  return `"${text.replace(/["\\\n\r\f]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `)}"`;
}
