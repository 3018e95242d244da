/*
 * Runs the font class in a real browser with real font files and the real parser, whose script
 * addresses are replaced by bundled ones. The tests cover where names come from, how the file is
 * handed out, and what a failed parse leaves behind.
 */
import interRegular from "@fontsource/inter/files/inter-latin-400-normal.woff?url";
import interSemiBold from "@fontsource/inter/files/inter-latin-600-normal.woff?url";
import fontParser from "opentype.js/dist/opentype.min.js?url";
import loaderUrl from "systemjs/dist/system.min.js?url";
import { beforeEach, expect, it, vi } from "vitest";
import { AppContext } from "../../core/settings/appContext";
import { createQeltFontFromBlob, QeltFont } from "./qeltFont";

/**
 * Calls of vi.mock are moved above the imports, so the object that their factories use has to be
 * hoisted too. The parser's URL is an import and can only be filled in later, before each test.
 */
const imports = vi.hoisted(() => ({ font_parser: "" }));
vi.mock("../../core/page/deferredLibs", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  deferredLibImports: () => imports,
}));
vi.mock("../../core/page/scriptLoading", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  getModuleLoaderUrl: () => loaderUrl,
}));

beforeEach(() => {
  imports.font_parser = fontParser;
  new AppContext({ origin: "", assetsPath: "" });
  vi.spyOn(console, "log").mockReturnValue();
});

const load = async (url: string) => (await fetch(url)).blob();

it("names a font by its file, but keeps the names it was given", async () => {
  const font = await createQeltFontFromBlob(await load(interSemiBold));
  // Names taken from the file keep their capitals, while a weight given to the constructor is
  // lowercased: "Bold" becomes "bold" below.
  expect([font.getName(), font.getWeight()]).toEqual(["Inter SemiBold", "Regular"]);

  const named = new QeltFont(interRegular, "Mine", "Bold");
  named.setName("Other");
  const loaded = vi.fn();
  named.sigLoaded.connect(loaded);
  const [parsed, again] = await Promise.all([named.getPromiseFont(), named.getPromiseFont()]);
  expect([again, await named.getPromiseFont()]).toEqual([parsed, parsed]);
  // Both calls share one parse, so the signal fires once.
  expect(loaded.mock.calls).toEqual([[parsed]]);
  expect([named.getFamilyName(), named.getWeight(), named.getUrl()]).toEqual(["Mine", "bold", interRegular]);
  expect(parsed.getEnglishName("fontFamily")).toBe("Inter");
});

it("hands out its file", async () => {
  const file = await load(interRegular);
  const font = new QeltFont(file);
  // The URL is asked for repeatedly, since the object URL must be made once and then kept.
  expect([await font.getBlob(), (await load(font.getUrl())).size, font.getUrl()]).toEqual([
    file,
    file.size,
    font.getUrl(),
  ]);
  expect((await new QeltFont(interRegular).getBlob()).size).toBe(file.size);
  const missing = new QeltFont("/nothing/here.woff");
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response("<html>", { status: 404 }));
  await expect(missing.getBlob()).rejects.toThrow("HTTP 404 for /nothing/here.woff");
});

it("fails for what is no font, and tries again when asked again", async () => {
  await expect(createQeltFontFromBlob(new Blob(["no font at all"]))).rejects.toThrow("Unsupported OpenType");
  const file = await load(interRegular);
  const damaged = new QeltFont(file.slice(0, 3000));
  await expect(damaged.getPromiseFont()).rejects.toThrow("Could not read font data");
  // Names are filled in only after a successful parse.
  expect(damaged.getName()).toBe("");
  // The failure has cleared the kept promise, so the next call reads the file again and gets the
  // whole one.
  vi.spyOn(damaged, "getBlob").mockResolvedValue(file);
  await damaged.getPromiseFont();
  expect(damaged.getName()).toBe("Inter");
});
