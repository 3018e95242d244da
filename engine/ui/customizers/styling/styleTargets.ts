import { CLASS_QELT_ACTIVE, WebCompData } from "../../elements/vocabulary";
import type { WebComp } from "../../panels/webComp";

/** The widget's children and shadow nodes that carry a marker; without any, the widget's own element. */
export function getCustomizerElements(
  widget: WebComp | null | undefined,
  marker: WebCompData,
  fallBack = true,
): HTMLElement[] {
  if (!widget) return [];
  const host = widget.element();
  const targets = [
    ...host.querySelectorAll<HTMLElement>(`:scope > [${marker}]`),
    ...(host.shadowRoot?.querySelectorAll<HTMLElement>(`[${marker}]`) ?? []),
  ];
  return targets.length === 0 && fallBack ? [host] : targets;
}

export function forEachUniqueSettingsElement(
  widget: WebComp | null | undefined,
  callback: (element: HTMLElement) => void,
): void {
  for (const element of getCustomizerElements(widget, WebCompData.UNIQUE_SETTINGS, false)) callback(element);
}

/** Sets inline styles on the nodes that take a widget kind's own settings. */
export function styleUniqueTargets(
  widget: WebComp | null | undefined,
  styles: Partial<CSSStyleDeclaration>,
): void {
  forEachUniqueSettingsElement(widget, (element) => Object.assign(element.style, styles));
}

export function markAsTarget<Target extends Element>(element: Target, ...markers: WebCompData[]): Target {
  for (const marker of markers) element.setAttribute(marker, "");
  return element;
}

/** Styles some targets of a pass in another way than the rest. */
export interface ActiveOptions {
  readonly activeItems: readonly unknown[];
  readonly callback: (element: HTMLElement, index: number) => void;
}

/**
 * Returns a test that hands these elements to the callback: the options with one of the ids, the selected option, and
 * whatever is no option.
 */
export function matchActiveItem(
  activeItems: ActiveOptions["activeItems"],
  callback: ActiveOptions["callback"],
): (element: HTMLElement) => boolean {
  return (element) => {
    const id = element.getAttribute("uuid");
    const index = id ? activeItems.indexOf(id) : -1;
    const matches = !id || index >= 0 || element.classList.contains(CLASS_QELT_ACTIVE);
    if (matches) callback(element, index);
    return matches;
  };
}
