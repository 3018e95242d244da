import { Listeners } from "../../../core/listeners";
import { clamp } from "../../../core/math/scalars";
import { ICON } from "../../framework/iconSet";
import {
  exitPointerLock,
  holdsPointerLock,
  markPointerLockUnavailable,
  requestPointerLockSafely,
} from "./pointerLock";

export interface MouseDragOptions {
  /** The change of the value per pixel; moving up raises it. */
  getStep(): number;
  /** Read once, at the press. */
  getValue(): number | undefined;
  setValue(value: number, submit: false): void;
  /** These two run only for a drag that became active. */
  onStart?(): void;
  onEnd(startValue: number | undefined): void;
  /** Runs with false at the press, and with true at the end. */
  onToggle?(isIdle: boolean): void;
}

export interface DragController {
  /** Ends the current drag. The handle stays armed. */
  removeAllListenersForResizeElement(): void;
}

const EDGE_MARGIN = 10;
const PREFIXES = ["", "moz", "webkit"];
const LOCK_CHANGE = PREFIXES.map((prefix) => `${prefix}pointerlockchange`);
const LOCK_ERROR = PREFIXES.map((prefix) => `${prefix}pointerlockerror`);

const DRAG_GLYPH = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">
  <path d="M8 1l4 4.5H9v5h3L8 15l-4-4.5h3v-5H4z" stroke="#fff" stroke-linejoin="round"/></svg>`;

/** The icon lies in the page's body, out of reach of a viewer's style sheet. */
const DRAG_ICON_STYLE = `
  position: absolute; top: -8px; left: -8px; z-index: 100000; width: 16px; height: 16px; pointer-events: none;
  background: url("data:image/svg+xml,${encodeURIComponent(DRAG_GLYPH)}");`;

const dragIcons = new WeakMap<Document, HTMLElement>();

/** The icon that stands in for the pointer while it is locked. */
export function getDragIcon(page: Document): HTMLElement {
  let icon = dragIcons.get(page);
  if (!icon) {
    icon = Object.assign(page.createElement("i"), { className: ICON.DRAG_VERTICAL });
    icon.style.cssText = DRAG_ICON_STYLE;
    dragIcons.set(page, icon);
  }
  return icon;
}

/** Lets vertical mouse movement change a value while the handle is pressed, with pointer lock if the browser grants it. */
export function enableMouseDrag(handle: HTMLElement, options: MouseDragOptions): DragController {
  let endDrag: (() => void) | null = null;
  handle.addEventListener("mousedown", (press) => {
    endDrag?.();
    endDrag = startDrag(handle, press, options);
  });
  return { removeAllListenersForResizeElement: () => endDrag?.() };
}

/** Returns the function that ends the drag. */
function startDrag(handle: HTMLElement, press: MouseEvent, options: MouseDragOptions): () => void {
  const page = handle.ownerDocument;
  const icon = getDragIcon(page);
  const listeners = new Listeners();
  options.onToggle?.(false);
  const startValue = options.getValue();
  let value = startValue || 0;
  let { pageX: x, pageY: y } = press;
  let [started, stopped, finished] = [false, false, false];

  const move = ({ movementX = 0, movementY = 0 }: MouseEvent) => {
    if (stopped) return;
    const { clientWidth, clientHeight } = page.body;
    x = clamp(x + movementX, EDGE_MARGIN, clientWidth - EDGE_MARGIN);
    y += movementY;
    if (y < 0) y = clientHeight;
    else if (y > clientHeight) y = 0;
    icon.style.transform = `translate(${x}px, ${y}px)`;
    if (!icon.isConnected) page.body.append(icon);
    value -= movementY * options.getStep();
    options.setValue(value, false);
  };

  const activate = () => {
    if (stopped || started) return;
    started = true;
    handle.classList.add("dragging");
    listeners.on(page, "mousemove", move);
    options.onStart?.();
  };

  const finish = () => {
    if (finished) return;
    finished = stopped = true;
    handle.classList.remove("dragging");
    icon.remove();
    listeners.removeAll();
    if (holdsPointerLock(handle)) exitPointerLock(page);
    else if (!started) leaveLateLock(handle);
    options.onToggle?.(true);
    if (started) options.onEnd(startValue);
  };

  listeners.on(page, "mouseup", () => {
    stopped = true;
    if (holdsPointerLock(handle)) exitPointerLock(page);
    else finish();
  });
  listeners.on(page, LOCK_CHANGE, () => (holdsPointerLock(handle) ? activate() : finish()));
  listeners.on(page, LOCK_ERROR, () => {
    markPointerLockUnavailable();
    activate();
  });
  if (!requestPointerLockSafely(handle, { onDenial: activate })) activate();
  return finish;
}

/** A lock that is granted after a quick release would hide the pointer for good. */
function leaveLateLock(handle: HTMLElement): void {
  const page = handle.ownerDocument;
  const listeners = new Listeners();
  listeners.on(page, LOCK_CHANGE, () => {
    if (holdsPointerLock(handle)) exitPointerLock(page);
  });
  listeners.on(page, [...LOCK_CHANGE, ...LOCK_ERROR], () => listeners.removeAll());
  listeners.on(handle, "mousedown", () => listeners.removeAll());
}
