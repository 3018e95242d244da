/*
 * Checks how message lookup falls back and which engine language the browser's language gives.
 * Fallback works per language and not per key: a language with an incomplete resource answers a
 * missing key with the key itself. The stubbed `navigator` is global, so it is restored after each
 * test.
 */
import { afterEach, expect, it, vi } from "vitest";
import { ISO_639_1, Language, toEngineLanguage, toIsoLanguageCode } from "./languages";
import { Translator } from "./translator";

afterEach(() => vi.unstubAllGlobals());

it("falls back to another language, and to the key", () => {
  const resources = { EN: { hello: "Hello", bye: "Bye" }, DE: { hello: "Hallo" } };
  const translator = new Translator(Language.GERMAN, Language.ENGLISH, resources);
  expect([translator.get("hello"), translator.get("bye")]).toEqual(["Hallo", "bye"]);
  // French has no resource, so the whole English one becomes active and `bye` now resolves.
  translator.setLanguage(Language.FRENCH);
  expect([translator.get("bye"), translator.getLangauge()]).toEqual(["Bye", "EN"]);
  expect(() => new Translator(Language.GERMAN, Language.FRENCH, resources)).toThrow(
    "The fallback language ('FR') must have a corresponding resource.",
  );
});

it.each([
  ["de-AT", "DE"],
  ["sv-SE", "EN"],
  ["", "EN"],
])("follows a browser whose language is '%s'", (language, expected) => {
  vi.stubGlobal("navigator", { language });
  expect(toEngineLanguage(ISO_639_1.AUTO)).toBe(expected);
  expect(toEngineLanguage(ISO_639_1.AUTO, true)).toBe(Language.AUTO);
  expect([toEngineLanguage("ja"), toIsoLanguageCode(Language.JAPANESE)]).toEqual(["JA", "ja"]);
});
