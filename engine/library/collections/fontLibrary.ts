import { Signal } from "../../core/signal";
import { QeltFont } from "../../ui/model/qeltFont";
import { loadGoogleFontsList } from "../../ui/model/webFontList";

/** By character codes, so that the order is the same in every locale. */
function compareUpperCased(a: string, b: string): number {
  const [first, second] = [a.toUpperCase(), b.toUpperCase()];
  return Number(first > second) - Number(first < second);
}

/** The fonts that text can use: the scene's own and, on demand, those of the web-font service. */
export class FontLibrary {
  /** Emits after a family or a variant was added. */
  readonly sigListChanged = new Signal();
  /** The variants of each family; both are sorted. */
  private fonts = new Map<string, QeltFont[]>();
  private googleFontsLoaded = false;

  /** Rejects when the list can't be fetched; the next call tries again. */
  async initGoogleFonts(): Promise<void> {
    if (this.googleFontsLoaded) return;
    this.addFont(await this.getGoogleFonts());
    this.googleFontsLoaded = true;
  }

  async getGoogleFonts(): Promise<QeltFont[]> {
    const families = await loadGoogleFontsList();
    return families.flatMap(({ family, variants, files }) =>
      variants.map((variant) => new QeltFont(files[variant], family, variant)),
    );
  }

  areGoogleFontsLoaded(): boolean {
    return this.googleFontsLoaded;
  }

  /** A font takes the place of one with its family and weight. */
  addFont(fonts: QeltFont | readonly QeltFont[] | null | undefined): void {
    let isChanged = false;
    for (const font of [fonts ?? []].flat()) {
      const variants = this.fonts.get(font.getFamilyName()) ?? [];
      const index = variants.findIndex((variant) => variant.getWeight() === font.getWeight());
      if (index >= 0) {
        variants[index] = font;
      } else {
        this.fonts.set(font.getFamilyName(), this.sortListOfVariants([...variants, font]));
        isChanged = true;
      }
    }
    if (!isChanged) return;
    this.sortListOfFonts();
    this.sigListChanged.emit();
  }

  /** Ignores the case of the weight, and falls back on the family's first variant. */
  getFont(familyName: string, weight = ""): QeltFont | null {
    const variants = this.fonts.get(familyName) ?? [];
    return variants.find((font) => compareUpperCased(font.getWeight(), weight) === 0) ?? variants[0] ?? null;
  }

  hasFontData(familyName: string, weight: string): boolean {
    return this.getFontVariants(familyName).includes(weight);
  }

  getFontVariants(familyName: string): string[] {
    return (this.fonts.get(familyName) ?? []).map((font) => font.getWeight());
  }

  getFontFamilies(): string[] {
    return [...this.fonts.keys()];
  }

  /** By database id. */
  getFonts(): Map<string, QeltFont> {
    const fonts = [...this.fonts.values()].flat().filter(({ databaseId }) => databaseId);
    return new Map(fonts.map((font) => [font.databaseId, font]));
  }

  /** Keys the families anew, since a font may learn its name only when it is parsed. */
  sortListOfFonts(): void {
    const families = [...this.fonts.values()].map(
      (variants) => [variants[0].getFamilyName(), variants] as const,
    );
    this.fonts = new Map(families.sort(([a], [b]) => compareUpperCased(a, b)));
  }

  /** Sorts in place. */
  sortListOfVariants(variants: QeltFont[]): QeltFont[] {
    return variants.sort((a, b) => compareUpperCased(a.getWeight(), b.getWeight()));
  }
}
