/** The number a user typed, with spaces and percentages allowed; NaN when there is none. */
export function parseMathString(text: string): number {
  const plain = text
    .replace(/\s/g, "")
    .replace(/(?<!\d)(\d+(?:\.\d+)?|\.\d+)%/g, (_, percentage: string) => String(Number(percentage) / 100));
  const number = Number.parseFloat(plain);
  return Number.isFinite(number) ? number : Number.NaN;
}

/** A number for display: without a fraction when it is nearly an integer. */
export function numberToString(num: number, precision = 2): string {
  const whole = Math.round(num);
  return Math.abs(num - whole) <= 0.000001 ? String(whole) : num.toFixed(precision);
}

const LETTER = /[a-z]/i;
const EXPONENT_NUMERAL = /^\s*([+-]?)(?:\d+(?:\.\d*)?|\.\d+)e[+-]?\d+\s*$/i;
const NO_NUMBER = /^\s*(?:NaN|[+-]?Infinity|null|undefined)\s*$/;

/** Damaged input that some stored projects hold, written without blanks. */
const DAMAGED_INPUT = "size<100";

/**
 * Whether a string must not be read as the input of a numeric expression. These are what numbers and missing
 * values look like when they are stringified: the expression language would read their letters as names
 * and their first digits as the whole number.
 */
export function isPoisonedNumericExpressionInput(text: string): boolean {
  if (!LETTER.test(text)) return false; // nearly every input is a plain number
  return NO_NUMBER.test(text) || EXPONENT_NUMERAL.test(text) || text.replace(/\s/g, "") === DAMAGED_INPUT;
}

/** A stored or given component input as an expression string: 0 when missing, and numerals without exponents. */
export function sanitizeNumericExpressionInput(input: string | number | null | undefined): string {
  const text = String(input ?? 0);
  return EXPONENT_NUMERAL.test(text) && Number.isFinite(Number(text)) ? toPlainDecimal(Number(text)) : text;
}

/** A finite number with all its digits and no exponent. */
function toPlainDecimal(value: number): string {
  const [mantissa, exponent] = Math.abs(value).toExponential().split("e");
  const [whole, fraction = ""] = mantissa.split(".");
  const digits = whole + fraction;
  const point = 1 + Number(exponent);
  const sign = value < 0 ? "-" : "";
  if (point <= 0) return `${sign}0.${"0".repeat(-point)}${digits}`;
  if (point >= digits.length) return sign + digits.padEnd(point, "0");
  return `${sign}${digits.slice(0, point)}.${digits.slice(point)}`;
}
