import { decodeText } from "../../core/files/binary";

const [PLUS, MINUS, POINT, ZERO, LOWER_E, UPPER_E] = Array.from("+-.0eE", (character) =>
  character.charCodeAt(0),
);
export const SPACE = 32;
export const LINE_FEED = 10;

/** All that a double holds exactly. */
const POWERS_OF_TEN = Array.from({ length: 23 }, (_, power) => Number(`1e${power}`));

/** Reads words and numbers straight from bytes: text files of models are too large to be split, or to be one string. */
export class TextScanner {
  position = 0;
  /** Nothing is read from here on. */
  end: number;

  constructor(readonly bytes: Uint8Array) {
    this.end = bytes.length;
    if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) this.position = 3; // a byte order mark
  }

  getText(start: number, end: number): string {
    return decodeText(this.bytes.subarray(start, end));
  }

  /** Returns whether anything follows the white space. */
  skipSpace(): boolean {
    const { bytes, end } = this;
    let { position } = this;
    while (position < end && bytes[position] <= SPACE) position++;
    this.position = position;
    return position < end;
  }

  skipWord(): void {
    const { bytes, end } = this;
    let { position } = this;
    while (position < end && bytes[position] > SPACE) position++;
    this.position = position;
  }

  /** Returns whether the byte was next. */
  skipByte(byte: number): boolean {
    if (this.position >= this.end || this.bytes[this.position] !== byte) return false;
    this.position++;
    return true;
  }

  /** NaN when there is no digit. */
  readInteger(): number {
    const sign = this.readSign();
    const start = this.position;
    const value = this.readDigits(0);
    return this.position > start ? sign * value : Number.NaN;
  }

  /** Reads as much as is a decimal number, like `parseFloat`. */
  readNumber(): number {
    const start = this.position;
    const sign = this.readSign();
    const firstDigit = this.position;
    let mantissa = this.readDigits(0);
    let hasDigits = this.position > firstDigit;
    let exponent = 0;
    if (this.skipByte(POINT)) {
      const firstDecimal = this.position;
      mantissa = this.readDigits(mantissa);
      exponent = firstDecimal - this.position;
      hasDigits ||= exponent < 0;
    }
    if (!hasDigits) return Number.NaN;
    if (this.skipByte(LOWER_E) || this.skipByte(UPPER_E)) exponent += this.readInteger() || 0;
    // A mantissa beyond 2^53 is off by a few units in the last place, far below what a 32-bit float keeps.
    if (mantissa > 1e30 || Math.abs(exponent) >= POWERS_OF_TEN.length)
      return Number.parseFloat(this.getText(start, this.position));
    return sign * (exponent < 0 ? mantissa / POWERS_OF_TEN[-exponent] : mantissa * POWERS_OF_TEN[exponent]);
  }

  private readSign(): number {
    if (this.skipByte(MINUS)) return -1;
    this.skipByte(PLUS);
    return 1;
  }

  /** Appends the next digits to a number. */
  private readDigits(value: number): number {
    const { bytes, end } = this;
    let { position } = this;
    for (; position < end; position++) {
      const digit = bytes[position] - ZERO;
      if (digit < 0 || digit > 9) break;
      value = 10 * value + digit;
    }
    this.position = position;
    return value;
  }
}
