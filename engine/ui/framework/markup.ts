import { type ElementSource, getHTMLFromElement } from "../../core/page/dom";

/** A string becomes a text node, never markup. Empty entries are skipped. */
export type Child = ElementSource | string | null | undefined | false;

/** Creates an element with the given classes and children. */
export function createElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = "",
  ...children: readonly Child[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  if (className) element.className = className;
  for (const child of children) {
    if (child) element.append(typeof child === "string" ? child : getHTMLFromElement(child));
  }
  return element;
}

/** The list element of a container. */
export function containerContent(): HTMLUListElement {
  return document.createElement("ul");
}

/** Returns 0 for an element that is missing or not laid out. */
export function getClientWidth(element: Element | null | undefined): number {
  const width = element?.clientWidth ?? 0;
  return Number.isFinite(width) && width > 0 ? width : 0;
}

export function toRem(pixels: number): string {
  return `${pixels / 16}rem`;
}
