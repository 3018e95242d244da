/*
 * Plays scripted gestures as synthetic DOM events on a bare element and compares the callbacks
 * that the mouse and touch controllers report, in order, with an expected string. `record` must be
 * attached before the steps run, since it fills the shared `reports` list that the assertions
 * join. Waits advance a fake clock, so time limits are met exactly. The last test checks the
 * geometry of a touch pair without any events.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { MouseController } from "./mouseController";
import { TouchController } from "./touchController";
import { TouchPair } from "./touchPair";
import { TouchPoint } from "./touchPoint";

let element: HTMLElement;
let reports: string[];

beforeEach(() => {
  // `Date` has to be faked along with the timers, because the touch code measures holds and double
  // taps with `Date.now()`.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  element = document.body.appendChild(document.createElement("div"));
  reports = [];
});
afterEach(() => {
  vi.useRealTimers();
  element.remove();
});

/** Stamped with the fake clock. */
function sendPointer(target: EventTarget, type: string, fields: PointerEventInit = {}): void {
  const event = new PointerEvent(`pointer${type}`, { pointerType: "mouse", clientX: 5, ...fields });
  // An own property shadows the inherited read-only `timeStamp`, which would otherwise follow real
  // time and ignore the simulated waits.
  target.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: Date.now() }));
}

/**
 * Replaces the `on…` callbacks with ones that log their name. A tap also logs its count, so a
 * second quick tap reads "Tap2".
 */
function record(controller: object, names: string): void {
  for (const name of names.split(" ")) {
    const report = (point: Partial<TouchPoint>) =>
      void reports.push(name + (name === "Tap" ? point.tapCount : ""));
    Object.assign(controller, { [`on${name}`]: report });
  }
}

// The rows show that a long press alone remains a click, and that the first move after it reports
// both DragStart and DragMove.
describe("the mouse", () => {
  /** "window:" sends a step to the window; a number waits. */
  it.each([
    ["down move up", "Down Up Click"],
    ["down 200 up", "Down Up Click"],
    ["down 200 move move up", "Down DragStart DragMove DragMove DragEnd Up"],
    ["down count1 up down count2 up", "Down Up Click Down Up ClickDouble"],
    ["down rightup 0", "Down Up ContextMenu"],
    [
      "down 200 move leave window:move window:up window:move",
      "Down DragStart DragMove DragMove DragEnd Up Leave",
    ],
    ["down 200 move leave move window:move up", "Down DragStart DragMove Enter DragMove DragEnd Up"],
    ["down 200 move leave upOver move leave", "Down DragStart DragMove DragEnd Up Move Move Leave"],
    ["down leave window:up window:up", "Down Leave Up Leave"],
    ["down 200 move interrupt up move", "Down DragStart DragMove DragEnd Up Move"],
    ["pendown penup", ""],
  ])("%s", (steps, expected) => {
    const mouse = new MouseController(element);
    // The box spans 20 to 40 pixels both ways, so "upOver" at 30,30 releases inside it, while the
    // default position of 5,0 lies outside.
    element.style.cssText = "position: fixed; left: 20px; top: 20px; width: 20px; height: 20px";
    // Brings the pointer over the element before recording begins, so the expected strings do not
    // open with Enter.
    sendPointer(element, "move");
    record(mouse, "Enter Leave Move Down Up Click ClickDouble ContextMenu DragStart DragMove DragEnd");
    for (const step of steps.split(" ")) {
      if (/^\d/.test(step)) vi.advanceTimersByTime(Number(step));
      else if (step === "interrupt") mouse.interruptInteraction();
      else if (step === "upOver") sendPointer(window, "up", { clientX: 30, clientY: 30 });
      else if (step === "rightup") sendPointer(element, "up", { button: 2 });
      else if (step.startsWith("count"))
        element.dispatchEvent(new MouseEvent("mousedown", { detail: Number(step[5]) }));
      else if (step.startsWith("pen")) sendPointer(element, step.slice(3), { pointerType: "pen" });
      else sendPointer(step.startsWith("window:") ? window : element, step.replace("window:", ""));
    }
    expect(reports.join(" ")).toBe(expected);
    expect(document.querySelector("[data-qelt-mouse-event-breaker]")).toBeNull();
    mouse.dispose();
    // Counted after `dispose`, which must leave no timer pending.
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe("a pen that is handled as a mouse", () => {
  // The distance is added to the press position of 5, so the rows release at 7 and at 15.
  it.each([
    [2, "Click"],
    [10, "DragStart"],
  ])("moves by %d pixels in a long press: %s", (distance, expected) => {
    const mouse = new MouseController(element);
    mouse.settings.penAsMouse = true;
    record(mouse, "Click DragStart");
    sendPointer(element, "down", { pointerType: "pen" });
    vi.advanceTimersByTime(200);
    for (const type of ["move", "up"])
      sendPointer(element, type, { pointerType: "pen", clientX: 5 + distance });
    expect(reports).toEqual([expected]);
    mouse.dispose();
  });

  // The pointer event must come first, as the controller takes the kind of contact from it. In the
  // pen round touchstart then tracks no point, so touchend has nothing to report.
  it("is no finger as well", () => {
    const controller = new TouchController(element, false);
    controller.settings.ignorePen = true;
    for (const pointerType of ["pen", "touch"]) {
      controller.onTap = () => reports.push(pointerType);
      sendPointer(element, "down", { pointerType });
      const changedTouches = [new Touch({ identifier: 1, target: element })];
      for (const type of ["touchstart", "touchend"])
        element.dispatchEvent(new TouchEvent(type, { changedTouches }));
    }
    expect(reports).toEqual(["touch"]);
  });
});

// With the dead zone fixed at 12 pixels, a move of 11 is still a tap and one of 13 is a drag.
// Where scrolling is allowed, 5,30 has a slope of about 81 degrees and scrolls, while 20,30 has
// about 56 and drags.
describe("fingers", () => {
  /** "+a" puts a finger down, "a:x,y" moves it from the origin, "-a" lifts it; a number waits. */
  it.each([
    ["+a a:11,0 200 -a", false, "Tap1"],
    ["+a -a 250 +a -a 250 +a -a 400 +a -a", false, "Tap1 Tap2 Tap2 Tap1"],
    ["+a 1500 -a", false, "Hold"],
    ["+a a:13,0 -a", false, "DragSingleStart DragSingleMove DragSingleEnd"],
    ["+a a:5,30 a:5,60 -a", true, "DragSingleStart scrolls scrolls"],
    ["+a a:20,30 -a", true, "DragSingleStart DragSingleMove DragSingleEnd"],
    [
      "+a a:20,0 +b b:9,9 -a b:50,50 -b",
      false,
      "DragSingleStart DragSingleMove DragSingleEnd DragDoubleStart DragDoubleMove DragDoubleEnd",
    ],
  ])("%s", (steps, mayScroll, expected) => {
    const controller = new TouchController(element, mayScroll);
    controller.deadzoneSize = () => 12;
    record(
      controller,
      "Tap Hold DragSingleStart DragSingleMove DragSingleEnd DragDoubleStart DragDoubleMove DragDoubleEnd",
    );
    const down = new Map<string, Touch>();
    for (const step of steps.split(" ")) {
      const [, sign, name, x = 0, y = 0] = /^([+-]?)([ab])(?::(\d+),(\d+))?$/.exec(step) ?? [];
      if (!name) {
        vi.advanceTimersByTime(Number(step));
        continue;
      }
      const moved = new Touch({
        identifier: name.charCodeAt(0),
        target: element,
        clientX: Number(x),
        clientY: Number(y),
      });
      // A lift reuses the finger's last touch. A new one would sit at the origin, and "+a a:13,0
      // -a" would end at distance 0 and count as a tap too.
      const touch = (sign === "-" && down.get(name)) || moved;
      if (sign === "-") down.delete(name);
      else down.set(name, touch);
      const type = { "+": "touchstart", "-": "touchend" }[sign] ?? "touchmove";
      const event = new TouchEvent(type, {
        changedTouches: [touch],
        targetTouches: [...down.values()],
        cancelable: true,
      });
      // `dispatchEvent` returns false once the controller has cancelled the event, so "scrolls"
      // marks a move that was left to the page.
      if (element.dispatchEvent(event) && type === "touchmove") reports.push("scrolls");
    }
    expect(reports.join(" ")).toBe(expected);
  });

  it("measure a pair from where it began", () => {
    const [a, b] = [new TouchPoint(0, 0, 0), new TouchPoint(1, 5, 5)];
    // Moves the finger before the pair exists, so the pair starts from 10,0 and not from 5,5. The
    // span then goes from 10 pixels rightwards to 20 downwards: scale 2, turned by 90 degrees.
    b.move(10, 0);
    const pair = new TouchPair(a, b);
    b.move(0, 20);
    expect([pair.scale(), pair.angleDelta(), pair.center(), pair.centerStart()]).toEqual([
      2,
      90,
      [0, 10],
      [5, 0],
    ]);
  });
});
