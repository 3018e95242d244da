/*
 * Sets the letters of a text along x and its lines along z, and gives each letter a matrix that
 * includes the text's own. Each distinct character is measured once, then a pen runs along every
 * line while the line's extent is recorded, and finally the finished matrices are shifted to align
 * the lines. Letters without a mesh stay in their line as null until then, because justifying
 * widens the gaps at them.
 */
import { Box3, Matrix4 } from "../../core/math";
import { type FontSettings, TEXT_ALIGN, TEXT_HEIGHT } from "../../core/settings/fontSettings";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Letter } from "./letterGeometry";

export interface LetterPlacement {
  readonly g: QeltBufferGeometry;
  /** In the object's space. */
  readonly m: Matrix4;
  readonly letter: string;
  /** "<base id>:<line>;<character>". */
  readonly id: string;
}

export interface TextLayout {
  readonly text: string;
  /** Has every character of the text, and the space. */
  readonly letters: ReadonlyMap<string, Letter>;
  readonly fontSettings: FontSettings;
  readonly matrix: Matrix4;
  readonly baseId: string;
}

interface Span {
  readonly min: number;
  readonly max: number;
}

/** The span is along x, and includes the blanks. */
interface Line extends Span {
  readonly placements: readonly (LetterPlacement | null)[];
}

export function setTextHeight(text: string, textHeight: TEXT_HEIGHT): string {
  if (textHeight === TEXT_HEIGHT.UPPERCASE) return text.toUpperCase();
  if (textHeight === TEXT_HEIGHT.LOWERCASE) return text.toLowerCase();
  if (textHeight !== TEXT_HEIGHT.CAMELCASE) return text;
  // Turns hELLO wORLD into Hello World.
  return text
    .split(" ")
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(" ");
}

/** Returns the letters that have a mesh, from the last line, which stands on z = 0, up to the first. */
export function layOutText({ text, letters, fontSettings, matrix, baseId }: TextLayout): LetterPlacement[] {
  const { fontSize, distanceX, distanceY, textAlign } = fontSettings;
  const spans = measureLetters(letters, matrix, distanceX);
  const lines = text.split("\n").map((line, lineIndex, { length }): Line => {
    // Three lines with a font size of 10 and a distance of 2 stand on z = 24, 12 and 0.
    const z = (length - 1 - lineIndex) * (fontSize + distanceY);
    // An empty line keeps these infinities, so it has no influence on the extent of the block.
    let [pen, min, max] = [0, Infinity, -Infinity];
    const placements: (LetterPlacement | null)[] = [];
    let index = 0;
    for (const letter of line) {
      const [shape, span] = [letters.get(letter), spans.get(letter)];
      if (shape && span) {
        const m = new Matrix4().makeTranslation(pen, 0, z).premultiply(matrix);
        // Element 12 is the x translation, which already includes that of the text's matrix. The
        // spans are measured without any translation, so it isn't counted twice.
        min = Math.min(min, m.elements[12] + span.min);
        max = Math.max(max, m.elements[12] + span.max);
        pen += shape.advanceWidth + distanceX;
        const g = shape.geometry;
        placements.push(g && { g, m, letter, id: `${baseId}:${lineIndex};${index}` });
      }
      // The loop goes by code points but the ids by UTF-16 units, so a character made of a
      // surrogate pair advances the index by 2.
      index += letter.length;
    }
    return { placements, min, max };
  });
  allignGeometries(lines, textAlign);
  return lines.reverse().flatMap(({ placements }) => placements.filter((placement) => placement !== null));
}

/** How far each letter reaches along x from its pen position. Letters without a mesh are as wide as a space. */
function measureLetters(
  letters: TextLayout["letters"],
  matrix: Matrix4,
  distanceX: number,
): Map<string, Span> {
  const linear = matrix.clone().setPosition(0, 0, 0);
  const space = ((letters.get(" ")?.advanceWidth ?? 0) + distanceX) * linear.elements[0];
  const measure = (geometry: Letter["geometry"]): Span => {
    // A mirroring matrix makes the width negative: an advance of 4 and a distance of 1, scaled by
    // -2, span -10 to 0.
    if (!geometry) return { min: Math.min(0, space), max: Math.max(0, space) };
    const { min, max } = geometry.getBoundaryBox(new Box3(), linear);
    return { min: min.x, max: max.x };
  };
  return new Map(Array.from(letters, ([letter, { geometry }]) => [letter, measure(geometry)]));
}

function allignGeometries(lines: readonly Line[], textAlign: TEXT_ALIGN): void {
  const blockMin = lines.reduce((least, { min }) => Math.min(least, min), Infinity);
  const blockMax = lines.reduce((most, { max }) => Math.max(most, max), -Infinity);
  for (const { placements, min, max } of lines) {
    const starts = {
      LEFT: min,
      CENTER: (min + max) / 2,
      RIGHT: max,
      JUSTIFY: min + (blockMin + blockMax) / 2,
    };
    const blankCount = placements.filter((placement) => placement === null).length;
    // In a block from 0 to 100, a line from 0 to 80 with two blanks gains 10 at each. It starts at
    // -50 and ends at 50. Without blanks the division gives no finite number, but then nothing
    // adds it.
    const widening = textAlign === TEXT_ALIGN.JUSTIFY ? (blockMax - max) / blankCount : 0;
    // Brings the chosen point of the line to x = 0: a line from 5 to 25 moves by -5, -15 or -25
    // for left, centre or right. An unknown alignment is centred.
    let shift = -(starts[textAlign] ?? starts.CENTER);
    for (const placement of placements) {
      if (placement) placement.m.elements[12] += shift;
      else shift += widening;
    }
  }
}
