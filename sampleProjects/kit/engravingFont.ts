import { Font, Glyph, parse } from "opentype.js";
import { base64ToBinaryConvert } from "../../engine/core/files/binary";
import { QeltFont } from "../../engine/ui/model/qeltFont";

/** The package has one file for each group of letters. */
const FILES = import.meta.glob<string>("/node_modules/@fontsource/inter/files/inter-*-600-normal.woff", {
  query: "?inline",
  import: "default",
  eager: true,
});

/** A font with the letters of several that have the same units. */
function mergeFonts(fonts: readonly Font[]): ArrayBuffer {
  const [main] = fonts;
  const { unitsPerEm, ascender, descender } = main;
  const glyphs = new Map<number, Glyph>();
  for (const font of fonts)
    for (let i = 1; i < font.glyphs.length; i++) {
      const { unicodes, advanceWidth, path } = font.glyphs.get(i);
      for (const unicode of unicodes)
        if (unicode > 0 && !glyphs.has(unicode))
          glyphs.set(unicode, new Glyph({ name: `u${unicode}`, unicode, advanceWidth, path }));
    }
  const merged = new Font({
    familyName: "Inter",
    styleName: "SemiBold",
    copyright: main.getEnglishName("copyright"),
    licenseURL: main.getEnglishName("licenseURL"),
    unitsPerEm,
    ascender,
    descender,
    glyphs: [main.glyphs.get(0), ...glyphs.values()],
  });
  return merged.toArrayBuffer();
}

/** Has Latin, Greek and Cyrillic letters, for names that people enter. */
export const ENGRAVING_FONT = new QeltFont(
  new Blob([mergeFonts(Object.values(FILES).map((file) => parse(base64ToBinaryConvert(file).buffer)))]),
  "Inter Semibold for names",
  "600",
);
