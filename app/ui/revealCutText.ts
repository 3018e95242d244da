/** Gives the area under the pointer, such as a card, a tooltip with its text where that is cut off. */
export function revealCutText(area: HTMLElement, text: HTMLElement | null): void {
  area.title = text && text.scrollWidth > text.clientWidth ? text.textContent : "";
}
