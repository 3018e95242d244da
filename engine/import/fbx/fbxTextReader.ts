/*
 * Parses the text form of FBX into a tree of records by recursive descent over the bytes.
 * `readList` takes records up to its closing brace, or up to the end of the file at the top level,
 * and calls itself for children. `readValues` collects the values of one record through
 * `readValue`, which passes arrays on to `readArray`. The methods share the scanner's position and
 * leave it behind what they have consumed.
 */
import type { FbxRecord, FbxValue } from "../../formats/fbx/fbxRecord";
import { LINE_FEED, SPACE, TextScanner } from "../model/textScanner";
import { createCorruptedError, MAX_RECORD_DEPTH, narrowInteger } from "./recordReading";

/**
 * The names must stand in the same order as the characters of the string.
 */
const [COLON, COMMA, SEMICOLON, QUOTE, OPEN, CLOSE, STAR] = Array.from(':,;"{}*', (character) =>
  character.charCodeAt(0),
);
const DELIMITERS = new Set([COLON, COMMA, SEMICOLON, QUOTE, OPEN, CLOSE]);

/** Reads the records of a text FBX file: `Name: value, value { children }`, with arrays as `*3 { a: 1,2,3 }`. */
export class FbxTextReader extends TextScanner {
  read(): FbxRecord[] {
    return this.readList(0);
  }

  private readList(depth: number): FbxRecord[] {
    // Bounds the recursion, so that deep nesting ends in this error and not in a stack overflow.
    if (depth > MAX_RECORD_DEPTH) throw createCorruptedError("its records are nested too deeply");
    const records: FbxRecord[] = [];
    while (this.skipComments()) {
      // At the top level a stray brace isn't taken here. It yields an empty name, and the missing
      // colon then throws.
      if (depth > 0 && this.skipByte(CLOSE)) return records;
      const name = this.readToken();
      this.expect(COLON);
      const values = this.readValues();
      this.skipComments();
      records.push({ name, values, children: this.skipByte(OPEN) ? this.readList(depth + 1) : [] });
    }
    if (depth > 0) throw createCorruptedError("it ends too early");
    return records;
  }

  /** The values end with their line, unless a comma continues them. */
  private readValues(): FbxValue[] {
    const values: FbxValue[] = [];
    const { bytes } = this;
    // Stops at the line feed. Otherwise a record without values would take the name in the next
    // line for its value.
    while (bytes[this.position] <= SPACE && bytes[this.position] !== LINE_FEED) this.position++;
    for (;;) {
      const value = this.readValue();
      if (value !== null) values.push(value);
      this.skipSpace();
      if (!this.skipByte(COMMA)) return values;
      this.skipComments();
    }
  }

  private readValue(): FbxValue | null {
    if (this.skipByte(STAR)) return this.readArray();
    if (this.skipByte(QUOTE)) {
      const [start, end] = [this.position, this.bytes.indexOf(QUOTE, this.position)];
      if (end < 0) throw createCorruptedError("it ends too early");
      this.position = end + 1;
      return this.getText(start, end).replaceAll("&quot;", '"');
    }
    const token = this.readToken();
    if (token === "") return null;
    // Large ids don't fit a double exactly. 9007199254740993 stays a bigint, while
    // 1234567890123456 is narrowed to a number. Anything shorter than 16 digits is exact as a
    // number anyway.
    if (/^-?\d{16,20}$/.test(token)) return narrowInteger(BigInt(token));
    return Number.isNaN(Number(token)) ? token : Number(token);
  }

  private readArray(): Float64Array {
    const count = this.readInteger();
    // A number takes at least one byte, so a larger count can't be true. Checking first avoids a
    // huge allocation, and the negated form rejects NaN too.
    if (!(count >= 0 && count <= this.end - this.position))
      throw createCorruptedError("an array is longer than the file");
    this.expect(OPEN);
    this.skipComments();
    if (this.readToken() === "a") this.expect(COLON);
    const values = new Float64Array(count);
    let length = 0;
    while (this.skipComments() && this.bytes[this.position] !== CLOSE) {
      // A typed array ignores writes past its end, but `length` goes on counting, so surplus
      // numbers are noticed below.
      values[length++] = this.readNumber();
      if (this.skipByte(COMMA)) continue;
      this.readToken(); // the rest of what is no number, such as "1.#QNAN"
      this.skipComments();
      if (!this.skipByte(COMMA)) break;
    }
    this.expect(CLOSE);
    if (length !== count) throw createCorruptedError("an array differs from its declared length");
    return values;
  }

  private readToken(): string {
    const { bytes, position: start } = this;
    while (bytes[this.position] > SPACE && !DELIMITERS.has(bytes[this.position])) this.position++;
    return this.getText(start, this.position);
  }

  private expect(byte: number): void {
    if (!this.skipComments()) throw createCorruptedError("it ends too early");
    if (!this.skipByte(byte))
      throw createCorruptedError(`"${String.fromCharCode(byte)}" is missing at byte ${this.position}`);
  }

  /** Returns whether anything follows. */
  private skipComments(): boolean {
    // Without a further line feed, `indexOf` gives -1 and the sum is 0, so a comment in the last
    // line runs to the end.
    while (this.skipSpace() && this.skipByte(SEMICOLON))
      this.position = this.bytes.indexOf(LINE_FEED, this.position) + 1 || this.end;
    return this.position < this.end;
  }
}
