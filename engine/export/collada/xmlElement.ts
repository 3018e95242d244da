/*
 * Holds XML as nested plain objects and writes it depth first: callers build a tree with `element`
 * and hand its root to `writeXml`, which does the escaping and adds no blanks between tags.
 */
import type { TextFile } from "../model/textFile";

type Attributes = Readonly<Record<string, string | number>>;
/** Children, text, or numbers that are written with blanks between them. */
type Content = readonly XmlElement[] | string | { readonly numbers: ArrayLike<number> };

export interface XmlElement {
  readonly tag: string;
  readonly attributes: Attributes;
  readonly content: Content;
}

export function element(tag: string, attributes: Attributes = {}, content: Content = []): XmlElement {
  return { tag, attributes, content };
}

/**
 * The apostrophe needs no entity, because attributes are written in double quotes.
 */
const ENTITIES: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

function escapeXml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => ENTITIES[character]);
}

export function writeXml(file: TextFile, { tag, attributes, content }: XmlElement): void {
  file.write(`<${tag}`);
  for (const [name, value] of Object.entries(attributes))
    file.write(` ${name}="${escapeXml(String(value))}"`);
  // The test for an object comes first because `in` throws on a string.
  const hasNumbers = typeof content === "object" && "numbers" in content;
  // Children, text and numbers each have a length, so one test finds the empty ones, which become
  // `<tag/>`.
  if ((hasNumbers ? content.numbers : content).length === 0) {
    file.write("/>");
    return;
  }
  file.write(">");
  if (hasNumbers) file.writeNumbers(content.numbers, " ");
  else if (typeof content === "string") file.write(escapeXml(content));
  else for (const child of content) writeXml(file, child);
  file.write(`</${tag}>`);
}
