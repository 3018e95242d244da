/** In characters. Formulas can make texts of millions, whose layout would block the page for half a minute. */
const MAX_SHOWN_LENGTH = 50_000;

/** Cuts a text that nobody could read. */
export function toShownText(text: string): string {
  return text.length > MAX_SHOWN_LENGTH ? `${text.slice(0, MAX_SHOWN_LENGTH)}…` : text;
}
