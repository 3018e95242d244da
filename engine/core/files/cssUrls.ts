const ESCAPE = /\\(?:([0-9a-f]{1,6})\s?|([\s\S]))/gi;
/** A comment, a string, or a URL without quotes, which ends at the first parenthesis. */
const TOKEN = /\/\*[\s\S]*?(?:\*\/|$)|"([^"\n]*)"?|'([^'\n]*)'?|url\(\s*([^"'\s)][^)]*)?/gi;

/**
 * Returns everything in a CSS value or style sheet that may be a URL: each string too, as some functions take their
 * URLs as strings. An escaped character that could end the URL comes percent-encoded.
 */
export function getCssUrls(css: string): string[] {
  const plain = css.replace(ESCAPE, (_, code?: string, character?: string) => {
    const value = character ?? String.fromCodePoint(Math.min(Number.parseInt(code ?? "", 16), 0x10ffff));
    return /["'()*\\\s]/.test(value) ? encodePercentCode(value) : value;
  });
  return Array.from(plain.matchAll(TOKEN), ([, ...urls]) => urls.find(Boolean)?.trim() ?? "").filter(Boolean);
}

/** Unlike `encodeURIComponent`, this encodes quotes and parentheses. */
function encodePercentCode(character: string): string {
  return `%${character.charCodeAt(0).toString(16).padStart(2, "0")}`;
}

/** Unlike `decodeURIComponent`, this leaves alone what it can't decode. */
export function decodePercentCodes(text: string): string {
  return text.replace(/(?:%[0-9a-f]{2})+/gi, (codes) => {
    try {
      return decodeURIComponent(codes);
    } catch {
      return codes;
    }
  });
}
