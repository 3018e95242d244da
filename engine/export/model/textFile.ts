const CHUNK_SIZE = 1 << 16;
/** Room for any number, and the length up to which a string is copied character by character. */
const SHORT_TEXT = 32;
const [MINUS, POINT, ZERO] = [..."-.0"].map((character) => character.charCodeAt(0));
const INT32_LIMIT = 2 ** 31;
const POWERS_OF_TEN = Array.from({ length: 11 }, (_, exponent) => 10 ** exponent);

const encoder = new TextEncoder();

/** UTF-8 text that is collected as bytes: the numbers of a large mesh don't fit into one string. */
export class TextFile {
  private readonly chunks: Uint8Array<ArrayBuffer>[] = [];
  private readonly buffer = new Uint8Array(CHUNK_SIZE);
  private length = 0;

  write(text: string): this {
    if (this.length + SHORT_TEXT > CHUNK_SIZE) this.flush();
    const { buffer, length } = this;
    let i = 0;
    if (text.length <= SHORT_TEXT)
      for (; i < text.length && text.charCodeAt(i) < 0x80; i++) buffer[length + i] = text.charCodeAt(i);
    if (i === text.length) this.length += i;
    else this.writeEncoded(text);
    return this;
  }

  writeLine(text = ""): this {
    return this.write(text).write("\n");
  }

  /** The shortest form that reads back as the same number. */
  writeNumber(value: number): this {
    if (value >= 0 && value === (value | 0)) return this.writeDigits(value, 0);
    // The same digits as `String` gives, in less than half the time: JSON bypasses V8's cache of number strings.
    return this.write(Number.isFinite(value) ? JSON.stringify(value) : String(value));
  }

  writeNumbers(values: ArrayLike<number>, separator: string): this {
    for (let i = 0; i < values.length; i++) (i > 0 ? this.write(separator) : this).writeNumber(values[i]);
    return this;
  }

  /** As `toFixed`, for 32-bit floats. */
  writeFixed(value: number, decimals: number): this {
    const scaled = Math.round(Math.abs(value) * POWERS_OF_TEN[decimals]);
    return scaled < INT32_LIMIT
      ? this.writeDigits(scaled, decimals, value < 0)
      : this.write(value.toFixed(decimals));
  }

  toBlob(type?: string): Blob {
    this.flush();
    return new Blob(this.chunks, { type });
  }

  private writeDigits(integer: number, decimals: number, isNegative = false): this {
    if (this.length + SHORT_TEXT > CHUNK_SIZE) this.flush();
    const { buffer } = this;
    if (isNegative) buffer[this.length++] = MINUS;
    let digits = decimals + 1;
    while (integer >= POWERS_OF_TEN[digits]) digits++;
    this.length += decimals > 0 ? digits + 1 : digits;
    for (let i = 0, at = this.length, rest = integer | 0; i < digits; i++, rest = (rest / 10) | 0) {
      if (i === decimals && i > 0) buffer[--at] = POINT;
      buffer[--at] = ZERO + (rest % 10);
    }
    return this;
  }

  private writeEncoded(text: string): void {
    for (let rest = text; ; this.flush()) {
      const { read, written } = encoder.encodeInto(rest, this.buffer.subarray(this.length));
      this.length += written;
      if (read === rest.length) return;
      rest = rest.slice(read);
    }
  }

  private flush(): void {
    this.chunks.push(this.buffer.slice(0, this.length));
    this.length = 0;
  }
}
