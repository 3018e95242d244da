import { yieldWhenBusy } from "../../core/async/yieldToPage";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { ParsedFont } from "../../ui/model/fontParser";
import type { Letter, LetterStyle } from "./letterGeometry";
import type { Text3DSettings } from "./text3DSettings";
import { type LetterPlacement, layOutText, setTextHeight } from "./textLayout";

/** Formulas can make texts of millions. Each letter is a mesh of its own; more than these are left out. */
export const MAX_LETTERS = 10_000;

const characters = new Intl.Segmenter("en", { granularity: "grapheme" });

/** Corners this near to the front or back of a bevelled letter belong to it. */
const CAP_TOLERANCE = 0.001;

/** The letters of one style. Another style starts another cache, so that overlapping rebuilds never mix them. */
interface LetterCache {
  readonly style: LetterStyle;
  readonly letters: Map<string, Letter>;
}

export interface TextRequest {
  readonly baseId: string;
  /** More are left out. */
  readonly maxLetters: number;
  /**
   * Set where every letter gets a mesh of its own. Returns for how many of their faces there is room: further letters share
   * the mesh of the first one of their character.
   */
  readonly claimFaces: ((count: number) => number) | null;
}

/** Builds the letters of a text in one font, each character once, and places them. */
export class Text3DObject {
  private font: ParsedFont | null = null;
  private cachedLetters: LetterCache | null = null;
  private geometries: readonly LetterPlacement[] = [];
  private latestRun = 0;

  constructor(
    private smoothThreshold = 0,
    private readonly applyUVMapping: (placements: readonly LetterPlacement[]) => void = () => {},
  ) {}

  setFont(font: ParsedFont): void {
    if (font === this.font) return;
    this.font = font;
    this.cachedLetters = null;
  }

  getGeometries(): readonly LetterPlacement[] {
    return this.geometries;
  }

  /** Letters that were copied for a UV projection keep their normals until the next rebuild. */
  setSmoothThreshold(degrees: number): void {
    this.smoothThreshold = degrees;
    for (const { geometry } of this.cachedLetters?.letters.values() ?? []) this.smooth(geometry);
  }

  /**
   * Resolves with whether the placements were replaced: without a font they aren't, and a later call takes over.
   */
  async recreateGeometries(
    settings: Text3DSettings,
    { baseId, maxLetters, claimFaces }: TextRequest,
  ): Promise<boolean> {
    const run = ++this.latestRun;
    const { font } = this;
    if (!font) return false;
    const { createLetterGeometry } = await import("./letterGeometry");
    if (run !== this.latestRun) return false;

    const { fontSettings } = settings;
    const typed = settings.text.slice(0, maxLetters);
    const text = keepDrawn(setTextHeight(typed, fontSettings.textHeight), font);
    const cache = this.getCache(settings);
    const letters = new Map<string, Letter>();
    for (const character of new Set(` ${text.replaceAll("\n", "")}`)) {
      let letter = cache.letters.get(character);
      if (!letter) {
        await yieldWhenBusy();
        letter = await createLetterGeometry(character, font, cache.style);
        if (run !== this.latestRun) return false;
        this.smooth(letter.geometry);
        cache.letters.set(character, letter);
      }
      letters.set(character, letter);
    }

    await yieldWhenBusy();
    if (run !== this.latestRun) return false;
    const placements = layOutText({ text, letters, fontSettings, matrix: settings.object.matrix, baseId });
    this.geometries = claimFaces ? copyMeshes(placements, claimFaces(countFaces(placements))) : placements;
    this.applyUVMapping([...new Map(this.geometries.map((placement) => [placement.g, placement])).values()]);
    return true;
  }

  private getCache({ fontSettings: { fontSize }, object, bevelSettings }: Text3DSettings): LetterCache {
    const { amount, contourOffset, curveSegments } = object;
    const style = { fontSize, amount, contourOffset, curveSegments, bevelSettings };
    if (!this.cachedLetters || JSON.stringify(style) !== JSON.stringify(this.cachedLetters.style)) {
      this.cachedLetters = { style, letters: new Map() };
    }
    return this.cachedLetters;
  }

  private smooth(geometry: QeltBufferGeometry | null): void {
    if (!geometry) return;
    geometry.computeSmoothNormals(this.smoothThreshold);
    if (this.cachedLetters?.style.bevelSettings) flattenCaps(geometry);
  }
}

/**
 * The text without the codes that the font lacks, except for the first of each character that one sees: it is drawn as the
 * font's missing glyph. Emoji and accented letters can take several codes.
 */
function keepDrawn(text: string, font: ParsedFont): string {
  const keep = (code: string, index: number) =>
    code === "\n" || code === " " || font.hasChar(code) || (index === 0 && !/[\p{Cc}\p{Cf}]/u.test(code));
  return Array.from(characters.segment(text), ({ segment }) =>
    Array.from(segment).filter(keep).join(""),
  ).join("");
}

export function countFaces(placements: readonly LetterPlacement[]): number {
  return placements.reduce((sum, { g }) => sum + g.getFacesLength(), 0);
}

function copyMeshes(placements: readonly LetterPlacement[], maxFaces: number): LetterPlacement[] {
  const firstCopies = new Map<QeltBufferGeometry, QeltBufferGeometry>();
  let facesLeft = maxFaces;
  return placements.map((placement) => {
    facesLeft -= placement.g.getFacesLength();
    const copy = (facesLeft < 0 && firstCopies.get(placement.g)) || placement.g.clone();
    if (!firstCopies.has(placement.g)) firstCopies.set(placement.g, copy);
    return { ...placement, g: copy };
  });
}

/** Keeps the smoothing of a bevel from bulging the front and back. */
function flattenCaps(geometry: QeltBufferGeometry): void {
  const { vertices, normals } = geometry;
  const { min, max } = geometry.getBoundaryBox();
  for (let i = 0; i < vertices.length; i += 3) {
    if (vertices[i + 1] >= max.y - CAP_TOLERANCE) normals?.set([0, 1, 0], i);
    else if (vertices[i + 1] <= min.y + CAP_TOLERANCE) normals?.set([0, -1, 0], i);
  }
  geometry.markTransformed();
}
