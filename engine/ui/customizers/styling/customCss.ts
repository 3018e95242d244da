import { QeltCustomCssEvent, sendFrom } from "../../elements/events";
import type { WebCompPopup } from "../../panels/webCompPopup";

const COMMENT = /\/\*[\s\S]*?(?:\*\/|$)/g;
/** A selector with its "{", a declaration with its ";", or the rest of a block with its "}". */
const STATEMENT = new RegExp(
  `(?:${COMMENT.source}|"[^"\\n]*"|'[^'\\n]*'|url\\([^)"']*\\)|[^{};])*[{};]?`,
  "g",
);
/** A class selector up to the brace. The excluded letters keep ":host.a" and ":host(.a)" as they are. */
const CLASS_RULE = /(?:^|[^:sot(])\.(.*?)\{/gm;

function toHostRule(prelude: string): string {
  const selector = prelude.replace(COMMENT, "");
  if (/^\s*[@\d]/.test(selector)) return prelude; // an at-rule or a keyframe
  return selector.replace(CLASS_RULE, (_, rest: string) => {
    const [className, ...others] = rest.trim().split(" ");
    return `:host(.${className})${others.join("")}{`;
  });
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

/** Sends the style sheet to the customizer's popup, which must be in the page. */
export function postCustomCss({ customCss }: { readonly customCss: string }, popup: WebCompPopup): void {
  const data = JSON.stringify(rewriteCustomCss(customCss));
  sendFrom(popup.element(), QeltCustomCssEvent, { target: popup.getDatabaseId(), data });
}
