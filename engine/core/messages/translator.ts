import type { Language } from "./languages";

type Texts = Readonly<Record<string, string>>;

/** Looks up messages by key in one language, or in a fallback language when that has none. */
export class Translator {
  private language: Language;
  private activeResource: Texts;

  constructor(
    language: Language,
    private readonly fallbackLanguage: Language,
    private readonly resources: Readonly<Partial<Record<Language, Texts>>>,
  ) {
    const fallback = resources[fallbackLanguage];
    if (fallback === undefined)
      throw new Error(`The fallback language ('${fallbackLanguage}') must have a corresponding resource.`);
    this.language = fallbackLanguage;
    this.activeResource = fallback;
    this.setLanguage(language);
  }

  /** The translation, or the key itself when the language lacks it. */
  get(key: string): string {
    return this.activeResource[key] ?? key;
  }

  setLanguage(language: Language): void {
    this.language = this.isLanguageSupported(language) ? language : this.fallbackLanguage;
    this.activeResource = this.resources[this.language] ?? {};
  }

  getLangauge(): Language {
    return this.language;
  }

  isLanguageSupported(language: Language): boolean {
    return this.resources[language] !== undefined;
  }
}
