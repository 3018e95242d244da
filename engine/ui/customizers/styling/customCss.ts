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
  const data = JSON.stringify(isAffordable ? rewriteCustomCss(customCss) : "");
  sendFrom(popup.element(), QeltCustomCssEvent, { target: popup.getDatabaseId(), data, fontPrefix });
}
