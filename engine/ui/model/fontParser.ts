import { FileBudget } from "../../core/limits/fileBudget";
import { deferredLibImports, deferredLibs } from "../../core/page/deferredLibs";
import { importDeferredModule, initImportMap } from "../../core/page/moduleLoader";
import { requirePackage } from "../../core/page/requirePackage";
import { getModuleLoaderUrl } from "../../core/page/scriptLoading";
import { AppContext } from "../../core/settings/appContext";
import { checkFontFile } from "./checkFontFile";

/** An outline as drawing commands, with y down. Curves have one or two control points before their end point. */
export interface GlyphPath {
  readonly commands: readonly ({ type: "M" | "L" | "Q" | "C" | "Z" } & Partial<
    Record<`${"x" | "y"}${"" | 1 | 2}`, number>
  >)[];
}

export interface Glyph {
  /** In the font's units. */
  readonly advanceWidth?: number;
  getPath(x: number, y: number, fontSize: number): GlyphPath;
}

/** A font file that was read. */
export interface ParsedFont {
  readonly unitsPerEm: number;
  hasChar(character: string): boolean;
  /** Returns the missing glyph for a character that the font lacks. */
  charToGlyph(character: string): Glyph;
  /** A string of the font's naming table; undefined when it has no English one. */
  getEnglishName(name: "fontFamily" | "fontSubfamily"): string | undefined;
}

type Subroutines = readonly (readonly number[])[];

interface SubroutineOwner {
  _subrs?: Subroutines;
  readonly _fdArray?: readonly SubroutineOwner[];
}

/** What the outlines of OpenType fonts call. */
interface FontSubroutines {
  gsubrs?: Subroutines;
  readonly tables: Partial<Record<"cff" | "cff2", { readonly topDict: SubroutineOwner }>>;
}

interface FontParser {
  /** Reads TTF, OTF and WOFF. */
  parse(bytes: ArrayBuffer): ParsedFont & FontSubroutines;
}

/** Cached for the page's life; cleared after a failure, so that the next font retries. */
let loading: Promise<FontParser> | null = null;

async function load(): Promise<FontParser> {
  if (typeof document === "undefined") return requirePackage<FontParser>("opentype.js");
  const { assetsPath } = AppContext.conf;
  await initImportMap({ imports: deferredLibImports(assetsPath), loaderUrl: getModuleLoaderUrl(assetsPath) });
  const parser = await importDeferredModule<FontParser>(deferredLibs.FONT_PARSER);
  if (parser === undefined) throw new Error("The font parser failed to load");
  return parser;
}

/** Subroutines that call others can multiply a small outline without bound, so what they draw is counted. */
function limitSubroutines(font: FontSubroutines): void {
  const budget = new FileBudget("The font");
  const count = (subroutines: Subroutines) =>
    new Proxy(subroutines, {
      get(target, index) {
        const subroutine = Reflect.get(target, index);
        budget.spend("points", subroutine?.length ?? 0);
        return subroutine;
      },
    });
  if (font.gsubrs) font.gsubrs = count(font.gsubrs);
  const { topDict } = font.tables.cff2 ?? font.tables.cff ?? {};
  for (const owner of topDict ? [topDict, ...(topDict._fdArray ?? [])] : [])
    if (owner._subrs) owner._subrs = count(owner._subrs);
}

/** Reads a font file with the parser, which is loaded when it is first needed. */
export async function parseFont(file: Blob): Promise<ParsedFont> {
  loading ??= load().catch((error) => {
    loading = null;
    throw error;
  });
  const parser = await loading;
  const bytes = await file.arrayBuffer();
  try {
    checkFontFile(new Uint8Array(bytes));
    const font = parser.parse(bytes);
    limitSubroutines(font);
    return font;
  } catch (error) {
    // Damaged files make the parser read past their end, and the error it throws then means nothing to a user.
    if (error instanceof Error && error.name === "Error") throw error;
    throw new Error("Could not read font data", { cause: error });
  }
}
