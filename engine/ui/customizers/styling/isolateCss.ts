// What a project's CSS, SVG and HTML need inside another page, where the viewer's fonts have names of their own. These
// begin with the viewer's prefix. A viewer without one has the page to itself, and nothing changes.

export const COMMENT = /\/\*[\s\S]*?(?:\*\/|$)/g;
const STRING_OR_URL = String.raw`"(?:[^"\\\n]+|\\[\s\S])*"?|'(?:[^'\\\n]+|\\[\s\S])*'?|url\([^)"']*\)?`;
/** A selector with its "{", a declaration with its ";", or the rest of a block with its "}". */
export const STATEMENT = new RegExp(`(?:${COMMENT.source}|${STRING_OR_URL}|[^{};])*[{};]?`, "gi");
const WORD = String.raw`(?:[\w\u0080-\uffff-]|\\[0-9a-f]{1,6}\s?|\\[^\n])+`;
const TOKEN = new RegExp(String.raw`${COMMENT.source}|${STRING_OR_URL}|${WORD}|\s+|[\s\S]`, "gi");

const FONT_OR_VARIABLE = /^(\s*(font|font-family|--[\w\u0080-\uffff-]+)\s*:)([\s\S]*)/i;
const NAME = /^(?:["'].|-?[a-z_\u0080-\uffff\\-])/i;
const SIZE = /^(?:\d+[a-z]|%)/i;
const CSS_WIDE_KEYWORD = /^(?:inherit|initial|unset|revert|revert-layer)$/i;
/** What may come before the families in the shorthand `font`, besides numbers. */
const FONT_KEYWORD =
  /^(?:normal|italic|oblique|small-caps|bold(?:er)?|lighter|(?:(?:ultra|extra|semi)-)?(?:condensed|expanded)|(?:x{1,3}-)?(?:small|large)|medium|smaller|larger)$/i;

/** As a function. Each letter may also be an escape. */
const HOST_CONTEXT = new RegExp(
  `${Array.from("host-context", (letter) => {
    const codes = [letter, letter.toUpperCase()].map((each) => each.charCodeAt(0).toString(16));
    return String.raw`(?:\\?${letter}|\\0*(?:${codes.join("|")})\s*)`;
  }).join("")}\\(`,
  "gi",
);

/** Splits a value, and takes the comments out. */
function getTokens(css: string): string[] {
  return Array.from(css.match(TOKEN) ?? [], (token) => (token.startsWith("/*") ? " " : token));
}

/** Names a family twice: as the viewer has declared it, and else as the page or the device knows it. */
function addOwnName(family: string, prefix: string): string {
  const name = family.trim();
  if (!name) return family;
  const [quote] = /^["']/.exec(name) ?? [];
  const own = quote
    ? quote + prefix + name.slice(1).replace(/["']$/, "") + quote
    : `"${prefix}${name.replace(/\s+/g, " ")}"`;
  return `${own}, ${family}`;
}

function addOwnFamilies(value: string, property: string, prefix: string): string {
  let result = "";
  let family = "";
  let previous = "";
  let mayHaveKeywords = property !== "font-family";
  /** What closes the functions around. */
  const closers: string[] = [];
  const startsFamily = (token: string) =>
    NAME.test(token) &&
    !CSS_WIDE_KEYWORD.test(token) &&
    !(mayHaveKeywords && FONT_KEYWORD.test(token)) &&
    !(property === "font" && previous === "") && // a font of the system, which comes without a size
    !/^[(/!]$/.test(previous);

  for (const token of getTokens(value)) {
    const isBlank = token.trim() === "";
    if (family ? isBlank || NAME.test(token) : startsFamily(token)) family += token;
    else {
      // Before anything else, it was a function or a keyword.
      result += /^[,)!;}]$/.test(token) ? addOwnName(family, prefix) : family;
      family = "";
      if (previous === "(" && token.startsWith("--")) {
        result += `--${prefix}${token.slice(2)}, var(${token}`;
        closers.push(`)${closers.pop()}`);
      } else result += (token === ")" && closers.pop()) || token;
      if (token === "(") closers.push(")");
      if (SIZE.test(token)) mayHaveKeywords = false;
    }
    if (!isBlank) previous = token;
  }
  return result + addOwnName(family, prefix);
}

function toOwnStatement(statement: string, prefix: string): string {
  if (statement.endsWith("{") || !/font|--/i.test(statement)) return statement;
  const [, start, property, value] = FONT_OR_VARIABLE.exec(getTokens(statement).join("")) ?? [];
  if (!property) return statement;
  const own = addOwnFamilies(value, property.toLowerCase(), prefix);
  if (!property.startsWith("--")) return start + own;
  // A variable may serve other properties too, so it stays. Without its end, nothing could follow it.
  return statement.replace(/[;}]$/, () => `;--${prefix}${property.slice(2)}:${own}`);
}

/**
 * Makes a style sheet, or the text of a style attribute, use the viewer's own fonts, and keeps it from looking at the
 * page around the viewer: it would tell the server of an image what that has in its attributes.
 */
export function isolateCss(css: string, prefix: string): string {
  if (!prefix) return css;
  return css
    .replace(STATEMENT, (statement) => toOwnStatement(statement, prefix))
    .replace(HOST_CONTEXT, "none(");
}

/** Does the same for the styles of an element and of all that is in it. */
export function isolateStyles(root: Element, prefix: string): void {
  if (!prefix) return;
  for (const element of [root, ...root.querySelectorAll("style, [style], [font-family]")]) {
    if (element.localName === "style") element.textContent = isolateCss(element.textContent, prefix);
    const [style, families] = ["style", "font-family"].map((name) => element.getAttribute(name));
    if (style) element.setAttribute("style", isolateCss(style, prefix));
    if (families) element.setAttribute("font-family", addOwnFamilies(families, "font-family", prefix));
  }
}
