/** What the sample projects use of the package, which has no types. */
declare module "opentype.js" {
  export class Glyph {
    constructor(
      options: Pick<Glyph, "advanceWidth" | "path"> & { readonly name: string; readonly unicode: number },
    );
    readonly unicodes: readonly number[];
    readonly advanceWidth: number;
    /** The outline, in the font's units. */
    readonly path: object;
  }

  interface FontOptions extends Pick<Font, "unitsPerEm" | "ascender" | "descender"> {
    readonly familyName: string;
    readonly styleName: string;
    readonly copyright?: string;
    readonly licenseURL?: string;
    /** The first one stands for missing characters. */
    readonly glyphs: readonly Glyph[];
  }

  export class Font {
    constructor(options: FontOptions);
    readonly unitsPerEm: number;
    readonly ascender: number;
    readonly descender: number;
    readonly glyphs: { readonly length: number; get(index: number): Glyph };
    getEnglishName(name: "copyright" | "licenseURL"): string | undefined;
    toArrayBuffer(): ArrayBuffer;
  }

  export function parse(bytes: ArrayBuffer): Font;
}
