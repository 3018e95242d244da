import { getCssUrls } from "../../../core/files/cssUrls";
import { isAffordableUrl } from "../../../core/files/drawingCost";
import { QeltCustomCssEvent, sendFrom } from "../../elements/events";
import type { WebCompPopup } from "../../panels/webCompPopup";

const COMMENT = /\/\*[\s\S]*?(?:\*\/|$)/g;
/** A selector with its "{", a declaration with its ";", or the rest of a block with its "}". */
const STATEMENT = new RegExp(
  `(?:${COMMENT.source}|"[^"\\n]*"|'[^'\\n]*'|url\\([^)"']*\\)?|[^{};])*[{};]?`,
  "g",
);
/** A line, or what there is of it up to a brace. Both expressions match at once or not at all, however long it is. */
const LINE = /[^{\n]*\{?/g;
/** The first class selector. The excluded letters keep ":host.a" and ":host(.a)" as they are. */
const CLASS_RULE = /(?:^|[^:sot(])\.([^{]*)\{$/;

function toHostRule(prelude: string): string {
  const selector = prelude.replace(COMMENT, "");
  if (/^\s*[@\d]/.test(selector)) return prelude; // an at-rule or a keyframe
  const toHost = (_: string, rest: string) => {
    const [className, ...others] = rest.trim().split(" ");
    return `:host(.${className})${others.join("")}{`;
  };
  return selector.replace(LINE, (line) => (line.endsWith("{") ? line.replace(CLASS_RULE, toHost) : line));
}

/**
 * Rewrites an author's style sheet for the shadow trees of the widgets, where a widget's class is one of the host.
 * Only the very first declaration is made important: projects are designed around that.
 */
export function rewriteCustomCss(css: string): string {
  let isFirst = true;
  return css.replace(STATEMENT, (statement) => {
    if (statement.endsWith("{")) return toHostRule(statement);
    if (!isFirst || !statement.endsWith(";")) return statement;
    isFirst = false;
    return statement.includes("!important") ? statement : `${statement.slice(0, -1)} !important;`;
  });
}

const CSS_WIDE_KEYWORD = /^(?:inherit|initial|unset|revert|revert-layer)$/i;
const FAMILY = /"(?:[^"\\]|\\.)*"|[^,\s][^,]*/g;
const FAMILY_VARIABLE = /font-family\s*:\s*var\(\s*(--[\w-]+)/gi;

/** Names each family twice: as the viewer has declared it, and else as the page or the device knows it. */
function addOwnFamilies(families: string, prefix: string): string {
  if (CSS_WIDE_KEYWORD.test(families) || families.includes("var(")) return families;
  return families.replace(
    FAMILY,
    (family) => `"${prefix}${family.trim().replace(/^["']|["']$/g, "")}", ${family}`,
  );
}

type RuleList = Pick<CSSGroupingRule, "cssRules" | "deleteRule">;

/** `familyProperties` are `font-family` and the variables that it is set to. */
function isolateRules(list: RuleList, prefix: string, familyProperties: readonly string[]): void {
  for (let i = list.cssRules.length - 1; i >= 0; i--) {
    const rule = list.cssRules[i] as CSSRule & Partial<RuleList & CSSStyleRule>;
    if (rule.cssRules && rule.deleteRule) isolateRules(rule as RuleList, prefix, familyProperties);
    for (const property of familyProperties) {
      const families = rule.style?.getPropertyValue(property);
      if (!families) continue;
      const priority = rule.style?.getPropertyPriority(property);
      rule.style?.setProperty(property, addOwnFamilies(families, prefix), priority);
    }
    // It would tell the server of an image what the page around the viewer has in its attributes.
    if (rule.cssText.toLowerCase().includes(":host-context(")) list.deleteRule(i);
  }
}

/** Makes a style sheet use the viewer's own fonts, and keeps it from looking at the page around the viewer. */
export function isolateCustomCss(css: string, fontPrefix: string): string {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  const variables = Array.from(css.matchAll(FAMILY_VARIABLE), ([, name]) => name);
  isolateRules(sheet, fontPrefix, ["font-family", ...new Set(variables)]);
  return Array.from(sheet.cssRules, (rule) => rule.cssText).join("\n");
}

/**
 * Sends the style sheet to the customizer's popup, which must be in the page. One with a drawing that would take too
 * long to draw stays out.
 */
export function postCustomCss(
  { customCss }: { readonly customCss: string },
  popup: WebCompPopup,
  fontPrefix: string,
): void {
  const isAffordable = getCssUrls(customCss).every(isAffordableUrl);
  if (!isAffordable) console.warn("A panel's custom CSS contains a drawing that takes too long to draw");
  const css = isAffordable ? rewriteCustomCss(customCss) : "";
  const data = JSON.stringify(fontPrefix ? isolateCustomCss(css, fontPrefix) : css);
  sendFrom(popup.element(), QeltCustomCssEvent, { target: popup.getDatabaseId(), data });
}
