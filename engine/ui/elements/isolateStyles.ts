// Inside another page, the fonts of a viewer have names of their own, since the whole page sees them. These begin with
// the viewer's prefix, and the styles of a project, which know the plain names, have to find them. A viewer without a
// prefix has the page to itself, and nothing changes.

/** A function up to its second argument, or a family. */
const FAMILY = /[\w-]+\([^,)]*|"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[^,\s)][^,)]*/g;
const FONT_VALUE = /\bfont(?:-family)?\s*:([^;{}]*)/gi;
/** A variable that a list of families begins with. */
const FAMILY_VARIABLE = /(?:^|\s)var\(\s*(--[\w-]+)\s*(?:,|\)\s*(?:[,!]|$))/;
/** A shorthand that keeps its text, since a variable comes before its families. */
const FONT_WITH_VARIABLE = /^([^"',]*var\([^()"',]*\)(?:\/[^\s/]+)?(?:\s+\d\S*)*\s+)(?!var\()(.+)$/s;

/** Names each family twice: as the viewer has declared it, and else as the page or the device knows it. */
function addOwnFamilies(families: string, prefix: string): string {
  if (!CSS.supports("font-family", `x, ${families}`)) return families; // such as "inherit"
  return families.replace(FAMILY, (family) =>
    family.includes("(") ? family : `"${prefix}${family.trim().replace(/^["']|["']$/g, "")}", ${family}`,
  );
}

function isolateStyle(style: CSSStyleDeclaration, prefix: string, variables?: ReadonlySet<string>): void {
  for (const property of [...style]) {
    if (property !== "font-family" && !variables?.has(property)) continue;
    const families = addOwnFamilies(style.getPropertyValue(property), prefix);
    if (families) style.setProperty(property, families, style.getPropertyPriority(property));
  }
  const [, start, families] = FONT_WITH_VARIABLE.exec(style.font) ?? [];
  if (start && families)
    style.setProperty("font", start + addOwnFamilies(families, prefix), style.getPropertyPriority("font"));
}

type RuleList = Pick<CSSGroupingRule, "cssRules" | "deleteRule">;

function isolateRules(list: RuleList, prefix: string, variables: ReadonlySet<string>): void {
  for (let i = list.cssRules.length - 1; i >= 0; i--) {
    const rule = list.cssRules[i] as CSSRule & Partial<RuleList & CSSStyleRule & CSSScopeRule>;
    if (rule.style) isolateStyle(rule.style, prefix, variables);
    if (rule.cssRules && rule.deleteRule) isolateRules(rule as RuleList, prefix, variables);
    // It would tell the server of an image what the page around the viewer has in its attributes.
    if (/:host-context\(/i.test(`${rule.selectorText} ${rule.start} ${rule.end}`)) list.deleteRule(i);
  }
}

/** A style sheet for shadow trees, which in another page uses the viewer's own fonts and doesn't look at the page. */
export function createStyleSheet(css: string, prefix = "", options?: CSSStyleSheetInit): CSSStyleSheet {
  const sheet = new CSSStyleSheet(options);
  sheet.replaceSync(css);
  if (!prefix) return sheet;
  const fonts = Array.from(css.matchAll(FONT_VALUE), ([, value]) => FAMILY_VARIABLE.exec(value)?.[1] ?? "");
  isolateRules(sheet, prefix, new Set(fonts));
  return sheet;
}

/**
 * Does the same for the styles in a tree. Its style sheets leave their elements, which would read them anew after a
 * move in the page, and are returned.
 */
export function isolateTree(root: ParentNode, prefix = ""): CSSStyleSheet[] {
  if (!prefix) return [];
  for (const element of root.querySelectorAll<HTMLElement>("[style], [font-family]")) {
    isolateStyle(element.style, prefix);
    const families = element.getAttribute("font-family");
    if (families) element.setAttribute("font-family", addOwnFamilies(families, prefix));
  }
  return Array.from(root.querySelectorAll("style"), (element) => {
    const sheet = createStyleSheet(element.textContent, prefix, { media: element.media });
    element.textContent = "";
    return sheet;
  });
}
