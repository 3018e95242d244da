import { FileBudget } from "../limits/fileBudget";
import { decodePercentCodes } from "./cssUrls";
import {
  getAttributeReferences,
  getSheetReferences,
  type Reference,
  ReferenceTargets,
} from "./drawingReferences";

/** What the browser makes of an element, with everything inside it and all that it refers to. */
interface Cost {
  readonly elements: number;
  /** Numbers in the outlines. Each may belong to a corner, and corners get markers. */
  readonly numbers: number;
  readonly levels: number;
}

/** Some take longer than others: a copy needs a tree of its own, and a mask or filter an image. */
const COSTS_IN_ELEMENTS: Readonly<Record<string, number>> = { use: 4, mask: 20, filter: 20 };

/** Real files have a few. The browser goes through all of them for each element, which takes minutes with thousands. */
const MAX_NAMESPACES = 100;

export function checkNamespaces(names: ReadonlySet<string>): void {
  if (names.size > MAX_NAMESPACES) throw new Error("The drawing has too many namespaces.");
}

/**
 * Reads the XML of a drawing. Throws when it is damaged or would take too long to draw: references to references can
 * multiply a small file without bound. Those that lead back to themselves are taken out; browsers ignore them.
 */
export function parseDrawing(markup: string): SVGSVGElement {
  const root = parse(markup);
  measureDrawing(root, new FileBudget("The drawing"), ({ attribute }) => {
    if (!attribute) throw new Error("The drawing refers to itself.");
    attribute.value = "none";
  });
  return root;
}

/** Whether a URL is safe to draw. Only data URLs can be judged; others are. */
export function isAffordableUrl(url: string): boolean {
  try {
    measureUrl(url, new FileBudget("The drawing"));
    return true;
  } catch {
    return false;
  }
}

/** Returns null for a URL that holds no drawing. The drawing must be safe as it stands, as it can't be changed. */
function measureUrl(url: string, budget: FileBudget): Cost | null {
  if (/^data:\s*text\/css/i.test(url)) throw new Error("A drawing can't import style sheets.");
  const [, parameters, data] = /^data:\s*image\/svg\+xml([^,]*),([^#]*)/is.exec(url) ?? [];
  if (data === undefined) return null;
  const text = decodePercentCodes(data);
  return measureDrawing(parse(/;\s*base64\s*$/i.test(parameters) ? atob(text) : text), budget, () => {
    throw new Error("The drawing refers to itself.");
  });
}

function parse(markup: string): SVGSVGElement {
  checkNamespaces(new Set(markup.match(/xmlns:[^\s=]+/g)));
  const { documentElement } = new DOMParser().parseFromString(markup, "image/svg+xml");
  const syntaxError = documentElement.querySelector("parsererror");
  if (syntaxError) throw new SyntaxError(syntaxError.textContent);
  return documentElement as Element as SVGSVGElement;
}

function measureDrawing(root: Element, budget: FileBudget, cut: (reference: Reference) => void): Cost {
  const all = [root, ...root.querySelectorAll("*")];
  budget.check("elements", all.length);
  const targets = new ReferenceTargets(root);
  const sheetReferences = getSheetReferences(all, budget);
  const costs = new Map<Element, Cost>();
  const open = new Set<Element>();

  const measure = (element: Element, level: number): Cost => {
    const known = costs.get(element);
    budget.check("levels", level + (known?.levels ?? 0));
    if (known) return known;
    open.add(element);
    let [elements, numbers, levels] = [COSTS_IN_ELEMENTS[element.localName] ?? 1, countNumbers(element), 0];
    const include = (part: Cost, times = 1) => {
      elements += times * part.elements;
      numbers += times * part.numbers;
      levels = Math.max(levels, part.levels + 1);
      budget.check("elements", elements);
    };
    for (const child of element.children) include(measure(child, level + 1));

    const [elementsInside, cornersInside] = [elements, numbers];
    for (const reference of [...getAttributeReferences(element), ...(sheetReferences.get(element) ?? [])]) {
      const { url, isLink, isInherited } = reference;
      const target = targets.get(url);
      const kind = isLink ? "" : target?.localName;
      if (kind?.endsWith("Gradient")) continue; // it has no parts to draw
      if (target && open.has(target)) cut(reference);
      else {
        const cost = target ? measure(target, level + 1) : measureUrl(url, budget);
        if (cost && kind === "marker") include(cost, cornersInside);
        else if (cost) include(cost, isInherited || kind === "pattern" ? elementsInside : 1);
      }
    }
    open.delete(element);
    const cost = { elements, numbers, levels };
    costs.set(element, cost);
    return cost;
  };
  return measure(root, 0);
}

function countNumbers(element: Element): number {
  const outline = element.getAttribute("d") ?? element.getAttribute("points") ?? "";
  return outline.match(/[\d.]+/g)?.length ?? 0;
}
