const DIRECTIONS: Readonly<Record<string, { readonly x: number; readonly y: number }>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: 1 },
  ArrowDown: { x: 0, y: -1 },
};
const SHIFT_STEPS = 10;

/** The steps that an arrow key asks for, to the right and upwards. It keeps the key from scrolling the panel. */
export function takeArrowKey(event: KeyboardEvent): { x: number; y: number } | null {
  const direction = DIRECTIONS[event.key];
  if (!direction || event.altKey || event.ctrlKey || event.metaKey) return null;
  event.preventDefault();
  const steps = event.shiftKey ? SHIFT_STEPS : 1;
  return { x: direction.x * steps, y: direction.y * steps };
}
