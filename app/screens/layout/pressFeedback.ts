/**
 * Sets an attribute on the pressed control for styles to use, and takes it off on release, cancel
 * or too much movement. One variable holds the current press, so at most one control is marked at
 * a time. The down handler fills it, the other handlers react only to the pointer that started it,
 * and finish() empties it. The listeners run in the capture phase, before handlers on the controls
 * themselves can stop the event.
 */
const PRESS_ATTR = "data-pressed";
const PRESS_MOVE_CANCEL_PX = 12;
/** Keeps even the shortest tap visible. */
const PRESS_MIN_MS = 80;

const PRESSABLE_SELECTOR = [
  "button",
  "a[href]",
  '[role="button"]',
  'input:is([type="button"], [type="submit"], [type="reset"])',
  "[data-pressable]",
].join();
const BLOCKED_SELECTOR = '[disabled], [aria-disabled="true"], :disabled';

interface Press {
  readonly pointerId: number;
  readonly target: Element;
  readonly startX: number;
  readonly startY: number;
  readonly startedAt: number;
  releaseTimer?: ReturnType<typeof setTimeout>;
}

/**
 * Marks the control under a finger or pen, with one set of listeners for all controls. Returns a function that
 * removes them.
 */
export function installPressFeedback(root: Document | HTMLElement = document): () => void {
  let press: Press | null = null;

  // Also works when there is no press, so callers need not check first.
  function finish(): void {
    clearTimeout(press?.releaseTimer);
    press?.target.removeAttribute(PRESS_ATTR);
    press = null;
  }

  function onDown(event: PointerEvent): void {
    const { pointerType, isPrimary, pointerId, clientX, clientY, target } = event;
    if (!isPrimary || (pointerType !== "touch" && pointerType !== "pen")) return;
    const control = target instanceof Element ? target.closest(PRESSABLE_SELECTOR) : null;
    // Only the nearest control counts: a disabled button inside a pressable tile marks nothing,
    // not the tile.
    if (control === null || control.matches(BLOCKED_SELECTOR)) return;
    // A tap just released may still await its timer, which would otherwise end the new press
    // early.
    finish();
    press = { pointerId, target: control, startX: clientX, startY: clientY, startedAt: performance.now() };
    control.setAttribute(PRESS_ATTR, "");
  }

  function onMove({ pointerId, clientX, clientY }: PointerEvent): void {
    if (press?.pointerId !== pointerId) return;
    if (Math.hypot(clientX - press.startX, clientY - press.startY) > PRESS_MOVE_CANCEL_PX) finish();
  }

  function onUp({ pointerId }: PointerEvent): void {
    if (press?.pointerId !== pointerId) return;
    clearTimeout(press.releaseTimer);
    // Released after 30 ms, the mark stays for another 50; after 200 ms the result is negative and
    // it goes at once.
    const timeLeft = press.startedAt + PRESS_MIN_MS - performance.now();
    if (timeLeft > 0) press.releaseTimer = setTimeout(finish, timeLeft);
    else finish();
  }

  function onCancel({ pointerId }: PointerEvent): void {
    if (press?.pointerId === pointerId) finish();
  }

  const listeners = [
    ["pointerdown", onDown],
    ["pointermove", onMove],
    ["pointerup", onUp],
    ["pointercancel", onCancel],
  ] as const;
  // The document's listeners take any event; these four are pointer events.
  for (const [name, listener] of listeners) root.addEventListener(name, listener as EventListener, true);
  return () => {
    for (const [name, listener] of listeners) root.removeEventListener(name, listener as EventListener, true);
    finish();
  };
}
