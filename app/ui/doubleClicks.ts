/** Whatever is drawn in a control belongs to it. */
const CONTROLS = "a, button, label, [role=button]";

const controlAt = (x: number, y: number): Element | null =>
  document.elementFromPoint(x, y)?.closest(CONTROLS) ?? null;

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Drops the second click of a double click when the first one has put something else in its control's place, such as
 * the list that it opened, and likewise the repeats of a held Enter key once the focus has moved. Returns a function
 * that removes the listeners.
 */
export function guardDoubleClicks(): () => void {
  let press = { x: 0, y: 0, control: null as Element | null };
  let hasPageChanged = false;
  let keyTarget: EventTarget | null = null;
  function onPress({ clientX: x, clientY: y }: PointerEvent): void {
    // On a touch screen the second click may be on the control beside the first, and a new screen may bring the same
    // control again, such as the one that goes back.
    hasPageChanged = press.control !== null && !press.control.isEqualNode(controlAt(press.x, press.y));
    press = { x, y, control: controlAt(x, y) };
  }
  function onClick(event: MouseEvent): void {
    if (event.detail > 1 && hasPageChanged) drop(event);
  }
  function onKey(event: KeyboardEvent): void {
    if (!event.repeat) keyTarget = event.target;
    else if (event.key === "Enter" && event.target !== keyTarget) drop(event);
  }
  window.addEventListener("pointerdown", onPress, true);
  window.addEventListener("mousedown", onClick, true); // it would take the focus from a field that has just opened
  window.addEventListener("click", onClick, true);
  window.addEventListener("keydown", onKey, true);
  return () => {
    window.removeEventListener("pointerdown", onPress, true);
    window.removeEventListener("mousedown", onClick, true);
    window.removeEventListener("click", onClick, true);
    window.removeEventListener("keydown", onKey, true);
  };
}
