/** The viewport position of the mouse, or of the first touch. One that has ended is among the changed touches. */
export function getClientPoint(event: MouseEvent | TouchEvent): { x: number; y: number } {
  const { clientX, clientY } = "touches" in event ? (event.touches[0] ?? event.changedTouches[0]) : event;
  return { x: clientX, y: clientY };
}

/**
 * Leaves the field that has the focus. Call it before a press changes a value: the browser leaves the field only later, and
 * the text that it then reports would replace the new value by the former one.
 */
export function leaveField(): void {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  if (focused instanceof HTMLInputElement) focused.blur();
}
