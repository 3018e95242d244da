const DIRECTIONS: Readonly<Record<string, { readonly x: number; readonly y: number }>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: 1 },
  ArrowDown: { x: 0, y: -1 },
};
const SHIFT_STEPS = 10;
/** How far Page Up and Page Down move a slider, as a share of its travel. */
const PAGE = 0.1;

const hasModifier = ({ altKey, ctrlKey, metaKey }: KeyboardEvent): boolean => altKey || ctrlKey || metaKey;

/** The steps that an arrow key asks for, to the right and upwards. It keeps the key from scrolling the panel. */
export function takeArrowKey(event: KeyboardEvent): { x: number; y: number } | null {
  const direction = DIRECTIONS[event.key];
  if (!direction || hasModifier(event)) return null;
  event.preventDefault();
  const steps = event.shiftKey ? SHIFT_STEPS : 1;
  return { x: direction.x * steps, y: direction.y * steps };
}

/** Where a key moves a slider's knot, as a share of its travel, which may lie beyond an end. `step` is an arrow key's. */
export function takeSliderKey(event: KeyboardEvent, position: number, step: number): number | null {
  const arrow = takeArrowKey(event);
  if (arrow) return position + (arrow.x + arrow.y) * step;
  const page = Math.max(PAGE, step);
  const targets: Readonly<Record<string, number>> = {
    Home: 0,
    End: 1,
    PageUp: position + page,
    PageDown: position - page,
  };
  const target = targets[event.key];
  if (target === undefined || hasModifier(event)) return null;
  event.preventDefault();
  return target;
}
