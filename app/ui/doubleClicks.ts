/** A click on a label also clicks the field in it. */
const CONTROLS = "a, button, label, [role=button]";

/**
 * Drops the second click of a double click when the first one has put another control under the pointer, such as a
 * row of the list that it opened. Returns a function that removes the listener.
 */
export function guardDoubleClicks(): () => void {
  let first: Element | null = null;
  function onClick(event: MouseEvent): void {
    const target = event.target as Element;
    const control = target.closest(CONTROLS) ?? target;
    if (event.detail <= 1) first = control;
    else if (control !== first) {
      first = control;
      event.preventDefault();
      event.stopPropagation();
    }
  }
  window.addEventListener("click", onClick, true);
  return () => window.removeEventListener("click", onClick, true);
}
