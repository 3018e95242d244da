/*
 * Checks in a real DOM which controls a press marks, and when the mark goes away again. Each test
 * starts with fresh markup and newly installed listeners, sends pointer events to elements by id,
 * and reads back the id of the marked element. The clock is fake, so time passes only when a test
 * advances it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { installPressFeedback } from "./pressFeedback";

let remove: () => void;
beforeEach(() => {
  // The press is timed with performance.now(), so that clock has to move together with the timers.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  document.body.innerHTML = `
    <button id="button"><b id="icon">x</b></button><button id="off" disabled>x</button>
    <a id="link" href="#">x</a><a id="anchor">x</a><div id="busy" role="button" aria-disabled="true">x</div>
    <div id="tile" data-pressable>x</div>`;
  remove = installPressFeedback();
});
afterEach(() => {
  remove();
  vi.useRealTimers();
  document.body.replaceChildren();
});

const point = (type: string, id: string, changes: PointerEventInit = {}) =>
  document.getElementById(id)?.dispatchEvent(
    new PointerEvent(type, {
      bubbles: true,
      isPrimary: true,
      pointerType: "touch",
      pointerId: 1,
      ...changes,
    }),
  );
const pressed = () => document.querySelector("[data-pressed]")?.id;

it.each([
  ["icon", {}, "button"],
  ["link", { pointerType: "pen" }, "link"],
  ["tile", {}, "tile"],
  ["button", { pointerType: "mouse" }, undefined],
  ["button", { isPrimary: false }, undefined],
  ["off", {}, undefined],
  ["busy", {}, undefined],
  ["anchor", {}, undefined],
])("a press on %s %o marks %s", (id, changes, marked) => {
  point("pointerdown", id, changes);
  expect(pressed()).toBe(marked);
});

it("shows the shortest tap for 80 ms, and drops it when the finger moves on", () => {
  point("pointerdown", "button");
  vi.advanceTimersByTime(30);
  point("pointerup", "button");
  // 30 ms down plus 49 ms after the release makes 79, one short of the minimum.
  vi.advanceTimersByTime(49);
  expect(pressed()).toBe("button");
  vi.advanceTimersByTime(1);
  expect(pressed()).toBeUndefined();

  point("pointerdown", "button");
  point("pointermove", "button", { clientX: 12 });
  // A second finger's travel must not end the first one's press.
  point("pointermove", "button", { clientX: 99, pointerId: 2 });
  expect(pressed()).toBe("button");
  // A travel of exactly 12 pixels still counts as a press; 13 cancels it.
  point("pointermove", "button", { clientX: 13 });
  expect(pressed()).toBeUndefined();

  point("pointerdown", "button");
  remove();
  expect(pressed()).toBeUndefined();
});
