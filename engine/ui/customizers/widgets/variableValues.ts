// The two directions between a variable and the widget that is bound to it.

import { ColorMode } from "../../../core/enums";
import {
  convertRGBToHSB,
  type HSB,
  hexToRgb,
  isHexColor,
  parseHSB,
  parseRGBColorString,
  type RGB,
  rgbToHex,
} from "../../../core/math/colorMath";
import { sanitizeNumericExpressionInput } from "../../../core/values/numericInput";
import { isNullValue } from "../../../core/values/plainValues";
import { toTextLiteral } from "../../../expressions/expressionText";
import { type ExpressionValue, isList } from "../../../expressions/expressionValue";
import { Variable } from "../../../expressions/variable";
import type { UserInterface } from "../../model/userInterface";
import { ColorData } from "../../model/widgets/colorData";
import {
  INPUT_FIELD_TYPE,
  InputFieldData,
  type InputFieldDataSettings,
} from "../../model/widgets/inputFieldData";
import { SliderData } from "../../model/widgets/sliderData";

export function getBoundVariable(element: UserInterface): Variable | null {
  const reference = element.getReferenceObject();
  return reference instanceof Variable ? reference : null;
}

/** Removes the rounding noise of floating-point arithmetic. */
export function roundNearInteger(value: number, digits = 12): number {
  // The whole number is tried before the value with ten decimals, and either counts only within
  // 1e-12 by default. So 0.30000000000000004 becomes 0.3, while 1.23456789012 is 2e-11 away from
  // its ten decimals and stays as it is.
  const candidates = [Math.round(value), Number(value.toFixed(10))];
  return candidates.find((candidate) => Math.abs(candidate - value) <= 10 ** -digits) ?? value;
}

/** The text as "#rrggbb", when it is six hex digits with or without the "#". */
function toFullHexColor(text: string): string | null {
  const color = text.startsWith("#") ? text : `#${text}`;
  return color.length === 7 && isHexColor(color) ? color : null;
}

function readHex(text: string | null): RGB | null {
  // The bytes from 0 to 255 become fractions from 0 to 1, the scale that `toRgbText` and
  // `convertRGBToHSB` are given here.
  const bytes = text !== null && isHexColor(text) ? hexToRgb(text) : null;
  return bytes && (bytes.map((byte) => byte / 255) as RGB);
}

function readRgb(text: string): RGB | null {
  const { color } = parseRGBColorString(text);
  return color && [color.r, color.g, color.b];
}

function toRgbText(rgb: RGB): string {
  // Multiplying a fraction by 255 may miss the whole number by a tiny amount, which the rounding
  // removes: "#1d0033" reads as RGB(29, 0, 51).
  return `RGB(${rgb.map((fraction) => roundNearInteger(fraction * 255)).join(", ")})`;
}

/** What an input field shows of its variable. */
export function getFieldValue(variable: Variable | null, settings: InputFieldDataSettings): ExpressionValue {
  if (!variable || isNullValue(variable.value)) return "";
  const { input, value } = variable;
  if (settings.inputType !== INPUT_FIELD_TYPE.COLOR) return value;
  const written = readRgb(input);
  // The HSB text is only checked for its form; the colour comes from the computed value, of which
  // a fourth component is dropped.
  const computed = parseHSB(input).isValid && isList(value) ? (value.slice(0, 3) as RGB) : null;
  const rgb = readHex(toFullHexColor(input)) ?? written ?? computed;
  // A colour field whose variable holds no readable colour shows the plain value.
  if (!rgb) return value;
  if (settings.colorType === ColorMode.RGB) return toRgbText(rgb);
  const hex = `#${rgbToHex(...rgb)}`;
  // Compares identity, not content: only a colour read from RGB text is the `written` array
  // itself. RGB(255, 0, 170) therefore gives "#ff00aa", and HSB(240, 100, 100) gives "#0000FF".
  return rgb === written ? hex : hex.toUpperCase();
}

/** Whether the text is what the field shows of its variable, which is without line breaks. */
export function showsText({ settings }: InputFieldData, variable: Variable, text: unknown): boolean {
  return text === String(getFieldValue(variable, settings)).replace(/[\r\n]/g, "");
}

/** The colour that a colour panel shows of its variable. */
export function getPanelColor(variable: Variable | null): HSB | null {
  if (!variable) return null;
  const { hsb } = parseHSB(variable.input);
  // HSB text is answered directly, without a conversion that could shift its numbers. A variable
  // without a value gives null here.
  if (hsb || isNullValue(variable.value)) return hsb;
  const rgb = readHex(variable.input) ?? readRgb(variable.input);
  return rgb && convertRGBToHSB(rgb);
}

function getFieldInput({ inputType, colorType }: InputFieldDataSettings, text: string): string {
  // Empty text, and text that is no finite number, is stored as "0", so the expression stays
  // numeric; "1e3" becomes "1000".
  if (inputType === INPUT_FIELD_TYPE.NUMBER)
    return Number.isFinite(Number(text)) ? sanitizeNumericExpressionInput(text || "0") : "0";
  if (inputType !== INPUT_FIELD_TYPE.COLOR) return toTextLiteral(text);
  if (colorType === ColorMode.HEX) return toFullHexColor(text) ?? toTextLiteral(text);
  // Text that can't be read as a colour is kept as a quoted literal, so it can't turn into a
  // formula.
  const rgb = readRgb(text);
  return rgb ? toRgbText(rgb) : toTextLiteral(text);
}

/** The expression for a value that a widget has reported. */
export function getVariableInput(element: UserInterface, data: unknown): string | null {
  if (element instanceof SliderData) {
    // The slider reports a fraction of its range: with a range from 10 to 20, 0.25 stands for
    // 12.5.
    const { min, max } = element.settings;
    return sanitizeNumericExpressionInput(roundNearInteger(min + Number(data) * (max - min)));
  }
  if (element instanceof InputFieldData) return getFieldInput(element.settings, String(data ?? ""));
  // Null means that there is nothing to store: the widget is of another kind, or the colour panel
  // reported no colour.
  if (!(element instanceof ColorData) || !data) return null;
  const { hue, saturation, brightness } = data as HSB;
  return `HSB(${[hue, saturation, brightness].map(Math.round).join(", ")})`;
}
