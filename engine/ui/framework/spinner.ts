import { parseHTML } from "../../core/page/dom";

const SPINNER = `<svg class="spinner" viewBox="0 0 16 16"><circle class="path" cx="8" cy="8" r="6.5" fill="none"/></svg>`;

export function generateDefaultSpinner(): SVGElement {
  return parseHTML(SPINNER) as SVGElement;
}
