/** The languages of the engine's own messages. */
export const Language = {
  AUTO: "AUTO",
  ENGLISH: "EN",
  SPANISH: "ES",
  GERMAN: "DE",
  HEBREW: "HE",
  FRENCH: "FR",
  ITALIAN: "IT",
  RUSSIAN: "RU",
  PORTUGUESE: "PT",
  LITHUANIAN: "LT",
  JAPANESE: "JA",
} as const;
/**
 * The union of the values, such as "EN", not of the keys, such as "ENGLISH".
 */
export type Language = (typeof Language)[keyof typeof Language];

// biome-ignore format: one line for each letter
const CODES = [
  "auto",
  "aa", "ab", "ae", "af", "ak", "am", "an", "ar", "as", "av", "ay", "az",
  "ba", "be", "bg", "bi", "bm", "bn", "bo", "br", "bs",
  "ca", "ce", "ch", "co", "cr", "cs", "cu", "cv", "cy",
  "da", "de", "dv", "dz",
  "ee", "el", "en", "eo", "es", "et", "eu",
  "fa", "ff", "fi", "fj", "fo", "fr", "fy",
  "ga", "gd", "gl", "gn", "gu", "gv",
  "ha", "he", "hi", "ho", "hr", "ht", "hu", "hy", "hz",
  "ia", "id", "ie", "ig", "ii", "ik", "io", "is", "it", "iu",
  "ja", "jv",
  "ka", "kg", "ki", "kj", "kk", "kl", "km", "kn", "ko", "kr", "ks", "ku", "kv", "kw", "ky",
  "la", "lb", "lg", "li", "ln", "lo", "lt", "lu", "lv",
  "mg", "mh", "mi", "mk", "ml", "mn", "mr", "ms", "mt", "my",
  "na", "nb", "nd", "ne", "ng", "nl", "nn", "no", "nr", "nv", "ny",
  "oc", "oj", "om", "or", "os",
  "pa", "pi", "pl", "ps", "pt",
  "qu",
  "rm", "rn", "ro", "ru", "rw",
  "sa", "sc", "sd", "se", "sg", "si", "sk", "sl", "sm", "sn", "so", "sq", "sr", "ss", "st", "su", "sv", "sw",
  "ta", "te", "tg", "th", "ti", "tk", "tl", "tn", "to", "tr", "ts", "tt", "tw", "ty",
  "ug", "uk", "ur", "uz",
  "ve", "vi", "vo",
  "wa", "wo",
  "xh",
  "yi", "yo",
  "za", "zh", "zu",
] as const;

/** A language as a project's link settings store it. */
export type ISO_639_1 = (typeof CODES)[number];

/** The codes under their names in capital letters. */
export const ISO_639_1 = Object.fromEntries(CODES.map((code) => [code.toUpperCase(), code])) as {
  /**
   * Object.fromEntries loses the link between a key and its value; this type restores it, so
   * `ISO_639_1.EN` has the type "en".
   */
  readonly [Code in ISO_639_1 as Uppercase<Code>]: Code;
};

/**
 * Typed as plain strings so that `includes` accepts a code that may not be an engine language.
 */
const ENGINE_LANGUAGES: readonly string[] = Object.values(Language);

/** The engine's language for a code; English for languages without translations. */
export function toEngineLanguage(code: string, keepAutomatic = false): Language {
  // The recursion ends after one step: the browser's code has at most two characters, so it can't
  // be "auto" again. An empty string falls through to English.
  if (code === ISO_639_1.AUTO && !keepAutomatic) return toEngineLanguage(getBrowserLanguage() ?? "");
  const language = code.toUpperCase();
  // "de" becomes "DE" and is found; "nl" becomes "NL", which isn't in the list, and gives English.
  // A kept "auto" is found as "AUTO".
  return ENGINE_LANGUAGES.includes(language) ? (language as Language) : Language.ENGLISH;
}

export function getBrowserLanguage(): string | null {
  // "en-US" gives "en"; an empty string gives null.
  return navigator.language.slice(0, 2) || null;
}

export function toIsoLanguageCode(language: Language): ISO_639_1 {
  // The cast holds because each value of `Language` has its lower-case form in `CODES`. A new
  // language needs its code there too, as the compiler won't notice a gap.
  return language.toLowerCase() as ISO_639_1;
}
