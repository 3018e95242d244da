import { deferredLibImports, deferredLibs } from "../../core/page/deferredLibs";
import { importDeferredModule, initImportMap } from "../../core/page/moduleLoader";
import { getModuleLoaderUrl } from "../../core/page/scriptLoading";
import { AppContext } from "../../core/settings/appContext";

/** A font file that was read. */
export interface ParsedFont {
  /** A string of the font's naming table; undefined when it has no English one. */
  getEnglishName(name: "fontFamily" | "fontSubfamily"): string | undefined;
}

interface FontParser {
  /** Reads TTF, OTF and WOFF. */
  parse(bytes: ArrayBuffer): ParsedFont;
}

/** The one load of the parser; a failed one is forgotten, so that the next font tries again. */
let loading: Promise<FontParser> | null = null;

async function load(): Promise<FontParser> {
  const { assetsPath } = AppContext.conf;
  await initImportMap({ imports: deferredLibImports(assetsPath), loaderUrl: getModuleLoaderUrl(assetsPath) });
  const parser = await importDeferredModule<FontParser>(deferredLibs.FONT_PARSER);
  if (parser === undefined) throw new Error("The font parser failed to load");
  return parser;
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
    return parser.parse(bytes);
  } catch (error) {
    // Damaged files make the parser read past their end, and the error it throws then means nothing to a user.
    if (error instanceof Error && error.name === "Error") throw error;
    throw new Error("Could not read font data", { cause: error });
  }
}
