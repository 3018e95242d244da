/** Replacements for DOM elements, set once by a host that runs the engine in a process without a page. */
export const headlessInstances: { canvas?: HTMLCanvasElement; image?: HTMLImageElement } = {};

/** A new canvas or, without a page, the host's one; nothing when the host has set none. */
export function createHTMLCanvasElement(): HTMLCanvasElement | undefined {
  return typeof document === "undefined" ? headlessInstances.canvas : document.createElement("canvas");
}

/** As `createHTMLCanvasElement`, for images. */
export function createHTMLImageElement(): HTMLImageElement | undefined {
  return typeof document === "undefined" ? headlessInstances.image : document.createElement("img");
}

type PageElement = HTMLElement | SVGElement;

/** An element, or a component that has one. */
export type ElementSource = PageElement | { element(): PageElement };

export function getHTMLFromElement(item: ElementSource): PageElement {
  return item instanceof HTMLElement || item instanceof SVGElement ? item : item.element();
}

type OptionalSource = ElementSource | null | undefined;

/** Components by the selector of their container element; the empty string selects the root. */
export type ComponentMap = Readonly<Record<string, OptionalSource | readonly OptionalSource[]>>;

/** Inserts components below a container's root, as last children or as first ones. */
export function appendComps(
  comps: ComponentMap | undefined,
  container: Element,
  method: "appendChild" | "prepend",
): void {
  for (const [selector, value] of Object.entries(comps ?? {})) {
    const target = selector === "" ? container.firstElementChild : container.querySelector(selector);
    if (target === null) continue;
    for (const item of Array.isArray(value) ? value : [value]) {
      if (item) target[method](getHTMLFromElement(item));
    }
  }
}

/** Builds the first element of an HTML string and fills it. */
export function parseHTML(
  html: string,
  options: { readonly append?: ComponentMap; readonly prepend?: ComponentMap } = {},
): ChildNode | null {
  const container = document.createElement("div");
  container.innerHTML = html.trim();
  appendComps(options.append, container, "appendChild");
  appendComps(options.prepend, container, "prepend");
  const root = container.firstChild;
  if (root !== null) document.createDocumentFragment().appendChild(root);
  return root;
}

/** One rem counts as this many pixels. */
const REM = 10;

export function style(value: number | string, unit = "px"): string {
  return `${value}${unit}`;
}

/** The number of a CSS length in pixels; 0 when it has none. */
export function getStyleValue(value: string | null | undefined, unit = "px"): number {
  const number = Number.parseFloat(value ?? "");
  return (number || 0) * (unit === "rem" ? REM : 1);
}

export function leftOf(element: HTMLElement | null | undefined, unit = "px"): number {
  return getStyleValue(element?.style.left, unit);
}
