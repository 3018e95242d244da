import { Color, Vector3 } from ".";

export type RGB = [red: number, green: number, blue: number];

/** Hue in degrees, saturation and brightness in percent. */
export interface HSB {
  hue: number;
  saturation: number;
  brightness: number;
}

/** The HSB form of a colour from 0 to 1. Greys have no hue and return 235. */
export function convertRGBToHSB(rgb: Readonly<RGB>): HSB {
  const [red, green, blue] = rgb.map((component) => component * 255);
  const max = Math.max(red, green, blue);
  const delta = max - Math.min(red, green, blue);
  const saturation = max === 0 ? 0 : (255 * delta) / max;
  let hue = -125;
  if (saturation !== 0) {
    if (red === max) hue = 60 * ((green - blue) / delta);
    else if (green === max) hue = 60 * (2 + (blue - red) / delta);
    else hue = 60 * (4 + (red - green) / delta);
  }
  return {
    hue: hue < 0 ? hue + 360 : hue,
    saturation: (saturation * 100) / 255,
    brightness: (max * 100) / 255,
  };
}

/** The colour in integers from 0 to 255 or, when `normalized`, in 255ths. A hue above 360 is black. */
export function convertHSBToRGB({ hue, saturation, brightness }: Readonly<HSB>, normalized = false): RGB {
  const high = (brightness * 255) / 100;
  const low = ((255 - (saturation * 255) / 100) * high) / 255;
  const ramp = ((high - low) * (hue % 60)) / 60;
  let rgb: RGB = [0, 0, 0];
  if (saturation === 0) rgb = [high, high, high];
  else if (hue < 60 || hue === 360) rgb = [high, low + ramp, low];
  else if (hue < 120) rgb = [high - ramp, high, low];
  else if (hue < 180) rgb = [low, high, low + ramp];
  else if (hue < 240) rgb = [low, high - ramp, high];
  else if (hue < 300) rgb = [low + ramp, low, high];
  else if (hue < 360) rgb = [high, low, high - ramp];
  return rgb.map((component) => Math.round(component) / (normalized ? 255 : 1)) as RGB;
}

/** The colour of a hue, a saturation and a lightness, all from 0 to 1. */
export function convertHSLToRGB(hue: number, saturation: number, lightness: number): RGB {
  if (saturation === 0) return [lightness, lightness, lightness];
  const q = lightness < 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const p = 2 * lightness - q;
  const channel = (position: number) => {
    if (position < 1 / 6) return p + (q - p) * 6 * position;
    if (position < 1 / 2) return q;
    if (position < 2 / 3) return p + (q - p) * (2 / 3 - position) * 6;
    return p;
  };
  const red = hue + 1 / 3;
  const blue = hue - 1 / 3;
  return [channel(red > 1 ? red - 1 : red), channel(hue), channel(blue < 0 ? blue + 1 : blue)];
}

const WHOLE = "(\\d+)";
const DECIMAL = "(\\d+(?:\\.\\d+)?)";
const inParentheses = (n: string) => new RegExp(`^rgb\\s*\\(\\s*${n}\\s*,\\s*${n}\\s*,\\s*${n}\\s*\\)$`, "i");
const bare = (n: string) => new RegExp(`^\\(?\\s*${n}[\\s,]+${n}[\\s,]+${n}\\s*\\)?$`);

/** The notations of a typed colour, in the order they are tried, each with the value of a full component. */
const RGB_NOTATIONS: readonly (readonly [pattern: RegExp, full: number])[] = [
  [inParentheses(WHOLE), 255],
  [inParentheses(DECIMAL), 1],
  [bare(WHOLE), 255],
  [bare(DECIMAL), 1],
];

export type ParsedColor = { isValid: true; color: Color } | { isValid: false; color: null };

/** Reads a colour as users type it: "rgb(255, 128, 0)", "rgb(1, 0.5, 0)" or just the three numbers. */
export function parseRGBColorString(text: string): ParsedColor {
  const trimmed = text.trim();
  for (const [pattern, full] of RGB_NOTATIONS) {
    const match = pattern.exec(trimmed);
    if (match === null) continue;
    const [red, green, blue] = match.slice(1).map((component) => Number(component) / full);
    // The first notation that fits decides, also when a component is too large.
    return Math.max(red, green, blue) <= 1
      ? { isValid: true, color: new Color(red, green, blue) }
      : { isValid: false, color: null };
  }
  return { isValid: false, color: null };
}

export type ParsedHSB = { isValid: true; hsb: HSB } | { isValid: false; hsb: null };

/** Reads "HSB(hue, saturation, brightness)" with integer arguments. */
export function parseHSB(text: string): ParsedHSB {
  const match = /^HSB\s*\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*\)$/.exec(text.trim());
  if (match === null) return { isValid: false, hsb: null };
  const [hue, saturation, brightness] = match.slice(1).map(Number);
  return hue <= 360 && saturation <= 100 && brightness <= 100
    ? { isValid: true, hsb: { hue, saturation, brightness } }
    : { isValid: false, hsb: null };
}

/** Six hexadecimal digits, without "#", of components from 0 to 1. */
export function rgbToHex(red: number, green: number, blue: number): string {
  return [red, green, blue]
    .map((component) =>
      Math.round(component * 255)
        .toString(16)
        .padStart(2, "0"),
    )
    .join("");
}

/** Expands a short or incomplete hexadecimal colour to six digits. */
export function normalizeHexColor(text: string): string | null {
  const digits = text.replaceAll("#", "");
  switch (digits.length) {
    case 0:
    case 4:
    case 5:
      return null;
    case 1:
      return digits.repeat(6);
    case 2:
      return digits.repeat(3);
    case 3:
      return digits.replace(/./g, "$&$&");
    default:
      return digits.slice(0, 6);
  }
}

export function isHexColor(text: string): boolean {
  return text.startsWith("#") && /^(?:[0-9a-f]{3}){1,2}$/i.test(text.replaceAll("#", ""));
}

/** Components from 0 to 255. */
export function hexToRgb(text: string): RGB | null {
  const digits = normalizeHexColor(text);
  if (digits === null) return null;
  const number = Number.parseInt(digits, 16);
  return [(number >> 16) & 255, (number >> 8) & 255, number & 255];
}

export function toColor(vector: Readonly<Vector3>): Color {
  return new Color(vector.x, vector.y, vector.z);
}

export function toVec3(color: Readonly<Color>): Vector3 {
  return new Vector3(color.r, color.g, color.b);
}
