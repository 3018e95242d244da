import { LINE_FEED, SPACE, TextScanner } from "../model/textScanner";

const BACKSLASH = 92;
const HASH = 35;
/** A line that begins like this is never the continuation of another: paths end in backslashes too. */
const STATEMENT_START = /^(#|(mtllib|usemtl|o|g|v|vn|vt|f)[ \t])/;
/** Looked up by their bytes, so that the millions of lines with them need no string. */
const SHORT_KEYWORDS = new Map(
  ["v", "vn", "vt", "f", "o", "g", "l", "s"].map((keyword) => [
    keyword.charCodeAt(0) | (keyword.charCodeAt(1) << 8),
    keyword,
  ]),
);

/** Walks the statements of an OBJ file. Continued lines are joined in place. */
export class ObjLines extends TextScanner {
  private nextStart = this.position;

  /** Limits the scanner to the rest of the next statement, and returns its keyword; null at the end of the file. */
  nextStatement(): string | null {
    const { bytes } = this;
    this.position = this.nextStart;
    this.end = bytes.length;
    if (!this.skipSpace()) return null;
    const start = this.position;
    this.findLineEnd();
    if (this.skipByte(HASH)) return "#";
    this.skipWord();
    const length = this.position - start;
    if (length > 2) return this.getText(start, this.position);
    return SHORT_KEYWORDS.get(bytes[start] | (length === 2 ? bytes[start + 1] << 8 : 0)) ?? "";
  }

  isAtComment(): boolean {
    return this.bytes[this.position] === HASH;
  }

  readRest(): string {
    return this.getText(this.position, this.end).trim();
  }

  /** The number that the next word begins with. */
  readWordAsNumber(): number {
    this.skipSpace();
    const value = this.readNumber();
    this.skipWord();
    return value;
  }

  private findLineEnd(): void {
    const { bytes } = this;
    for (let lineStart = this.position; ; ) {
      let end = lineStart;
      while (end < bytes.length && bytes[end] !== LINE_FEED) end++;
      const next = end + 1;
      while (end > lineStart && bytes[end - 1] <= SPACE) end--;
      const isContinued =
        bytes[end - 1] === BACKSLASH &&
        next < bytes.length &&
        !STATEMENT_START.test(this.getText(next, next + 7));
      if (!isContinued) {
        this.end = end;
        this.nextStart = next;
        return;
      }
      bytes.fill(SPACE, end - 1, next);
      lineStart = next;
    }
  }
}
