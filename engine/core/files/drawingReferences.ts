import type { FileBudget } from "../limits/fileBudget";
import { decodePercentCodes, getCssUrls } from "./cssUrls";

/** One place where an element of a drawing refers to another, or to something in a data URL. */
export interface Reference {
  readonly url: string;
  /** Whether the target is copied, as by `use`. Otherwise it paints, clips or filters the element. */
  readonly isLink: boolean;
  /** Whether every element inside may use it as well. */
  readonly isInherited: boolean;
  /** None for a reference in a style sheet. */
  readonly attribute?: Attr;
}

/** Matching a rule with this many elements takes as long as drawing one. */
const MATCHES_PER_ELEMENT = 1000;

/** Elements by the URLs that refer to them. Of several with one id, the first counts. */
export class ReferenceTargets {
  private readonly elements: ReadonlyMap<string, Element>;

  constructor(root: Element) {
    this.elements = new Map(
      [root, ...root.querySelectorAll("[id]")].map((element) => [element.id, element] as const).reverse(),
    );
  }

  get(url: string): Element | undefined {
    const [, id] = /^#(.+)$/s.exec(url.trim()) ?? [];
    return id === undefined ? undefined : this.elements.get(decodePercentCodes(id));
  }
}

export function getAttributeReferences(element: Element): Reference[] {
  // An animation sets its values in place of an attribute, which may be a link.
  const isAnimation = element.hasAttribute("attributeName");
  return [...element.attributes].flatMap((attribute): Reference[] => {
    const value = attribute.value.replace(/[\t\n\r]/g, "").trim();
    const isLink = isAnimation || attribute.localName === "href" || value.startsWith("data:");
    const links = isLink ? [value, ...(isAnimation ? value.split(";") : [])] : [];
    return [
      ...(value.includes("(") ? getCssReferences(value) : []),
      ...links.map((url) => ({ url, isLink, isInherited: false })),
    ].map((reference) => ({ ...reference, attribute }));
  });
}

function getCssReferences(css: string): Reference[] {
  const isInherited = css.includes("--"); // through a property of the author's own
  return getCssUrls(css)
    .filter((url) => /^(?:#|data:)/i.test(url))
    .map((url) => ({ url, isLink: false, isInherited }));
}

/** The references in the style sheets of a drawing, by the elements that they may apply to. */
export function getSheetReferences(
  elements: readonly Element[],
  budget: FileBudget,
): Map<Element, Reference[]> {
  const found = new Map<Element, Reference[]>();
  const visit = (rule: CSSRule, isNested: boolean) => {
    const { style, selectorText = "*", cssRules = [] } = rule as CSSStyleRule & { cssRules?: CSSRuleList };
    const references = getCssReferences(
      rule instanceof CSSImportRule ? rule.cssText : (style?.cssText ?? ""),
    );
    if (references.length > 0) {
      budget.spend("elements", elements.length / MATCHES_PER_ELEMENT);
      for (const element of isNested ? elements : select(elements, selectorText))
        found.set(element, [...(found.get(element) ?? []), ...references]);
    }
    for (const inner of cssRules) visit(inner, isNested || !(rule instanceof CSSMediaRule));
  };
  for (const element of elements)
    for (const rule of (element as HTMLStyleElement).sheet?.cssRules ?? []) visit(rule, false);
  return found;
}

/** All elements for a selector that can't be asked for. */
function select(elements: readonly Element[], selector: string): readonly Element[] {
  try {
    return selector.includes("::") ? elements : elements.filter((element) => element.matches(selector));
  } catch {
    return elements;
  }
}
