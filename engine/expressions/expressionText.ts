// Texts that people type, as parts of expressions. Template strings may hold expressions between "${" and "}", and the
// language has no escape sequences.

/** Makes a text a template string. */
export function wrapTemplateExp(text: string): string {
  return `\`${text}\``;
}

/** The text of a template string; any other text, also a missing one, is answered as it is. */
export function unwrapTemplateExp<Text extends string | null | undefined>(text: Text): Text | string {
  return text?.startsWith("`") && text.endsWith("`") ? text.slice(1, -1) : text;
}

/** An expression whose value is exactly the text, whatever it holds. */
export function toTextLiteral(text: string): string {
  if (!text.includes('"')) return `"${text}"`;
  const quoted = text.replace(/`|\$\{/g, (mark) => (mark === "`" ? `\${"\`"}` : `\${"$"}{`));
  return wrapTemplateExp(quoted);
}
