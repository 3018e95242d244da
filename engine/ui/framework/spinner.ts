import { parseHTML } from "../../core/page/dom";

const SPINNER = `<svg class="spinner" viewBox="0 0 16 16"><circle class="path" cx="8" cy="8" r="6.5" fill="none"/></svg>`;

export function generateDefaultSpinner(): SVGElement {
  return parseHTML(SPINNER) as SVGElement;
}

/** Has a spinner in the page turn in step with all others, so that it can replace one without a jump. */
export function synchronizeSpinner(spinner: Element | null): void {
  for (const animation of spinner?.getAnimations() ?? []) animation.startTime = 0;
}
