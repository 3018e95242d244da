import { onTestFinished } from "vitest";
import { cdp } from "vitest/browser";
import { sleep } from "../../../shared/sleep";
import type { Vector2Like } from "../../core/math";

interface PointerOptions {
  readonly button?: "left" | "middle" | "right";
  readonly pointerType?: "mouse" | "pen";
  readonly ctrlKey?: boolean;
  readonly shiftKey?: boolean;
}

const BUTTON_BITS = { left: 1, right: 2, middle: 4 };
const [CTRL, SHIFT] = [2, 8];
/** Longer than a press may last and still be a click. */
const PRESS_TO_DRAG_MS = 90;

export function sendCommand(method: string, parameters: object = {}): Promise<unknown> {
  return (cdp() as unknown as { send(method: string, parameters: object): Promise<unknown> }).send(
    method,
    parameters,
  );
}

/** Makes the page one with a touch screen until the test ends. Call it before the scene loads. */
export async function enableTouch(): Promise<void> {
  const set = (enabled: boolean) =>
    sendCommand("Emulation.setTouchEmulationEnabled", { enabled, maxTouchPoints: 2 });
  await set(true);
  onTestFinished(async () => void (await set(false)));
}

const between = (from: Vector2Like, to: Vector2Like, t: number) => ({
  x: from.x + (to.x - from.x) * t,
  y: from.y + (to.y - from.y) * t,
});

/** Real input, through the browser's own event pipeline. Positions are CSS pixels from an element's top-left corner. */
export class TestInput {
  constructor(private readonly element: Element) {}

  async move(to: Vector2Like, { pointerType }: PointerOptions = {}): Promise<void> {
    await this.mouse("mouseMoved", to, { pointerType });
  }

  /** Hover tests lag one frame behind. */
  async hover(at: Vector2Like, options?: PointerOptions): Promise<void> {
    await this.move(at, options);
    for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame);
  }

  async click(
    at: Vector2Like,
    { button = "left", pointerType, ctrlKey }: PointerOptions = {},
    clickCount = 1,
  ): Promise<void> {
    const fields = { button, pointerType, clickCount, modifiers: ctrlKey ? CTRL : 0 };
    await this.mouse("mousePressed", at, { ...fields, buttons: BUTTON_BITS[button] });
    await this.mouse("mouseReleased", at, fields);
  }

  /** The camera or an object follows from `from` to `to`; the moves that start the gesture come before. */
  async drag(
    from: Vector2Like,
    to: Vector2Like,
    { button = "left", pointerType, shiftKey }: PointerOptions = {},
  ): Promise<void> {
    const held = { button, pointerType, buttons: BUTTON_BITS[button], modifiers: shiftKey ? SHIFT : 0 };
    await this.mouse("mousePressed", from, { ...held, clickCount: 1 });
    await sleep(PRESS_TO_DRAG_MS);
    for (const point of [{ x: from.x + 1, y: from.y }, from, between(from, to, 0.5), to])
      await this.mouse("mouseMoved", point, held);
    await this.mouse("mouseReleased", to, { button, pointerType, clickCount: 1 });
  }

  /** A trackpad's pinch is a wheel with Ctrl held. */
  async wheel(at: Vector2Like, deltaY: number, { ctrlKey = false } = {}): Promise<void> {
    await this.mouse("mouseWheel", at, { deltaX: 0, deltaY, modifiers: ctrlKey ? CTRL : 0 });
  }

  /** Puts fingers down, moves each to its second position if it has one, and lifts them. */
  async touch(...fingers: readonly (readonly [from: Vector2Like, to?: Vector2Like])[]): Promise<void> {
    const send = (type: string, t: number | null) => {
      const touchPoints =
        t === null
          ? []
          : fingers.map(([from, to = from], id) => ({ id, ...this.toPage(between(from, to, t)) }));
      return sendCommand("Input.dispatchTouchEvent", { type, touchPoints });
    };
    if (!fingers.some(([, to]) => to)) {
      // Sent together: a slow frame between the two would turn the tap into a hold.
      await Promise.all([send("touchStart", 0), send("touchEnd", null)]);
      return;
    }
    await send("touchStart", 0);
    for (let step = 1; step <= 8; step++) await send("touchMove", step / 8);
    await send("touchEnd", null);
  }

  private mouse(type: string, at: Vector2Like, fields: object): Promise<unknown> {
    return sendCommand("Input.dispatchMouseEvent", { type, ...this.toPage(at), ...fields });
  }

  /** The tests run in a frame, which may be scaled. */
  private toPage({ x, y }: Vector2Like): Vector2Like {
    const { left, top } = this.element.getBoundingClientRect();
    const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
    const scale = frame.width / innerWidth;
    return { x: frame.left + (left + x) * scale, y: frame.top + (top + y) * scale };
  }
}
