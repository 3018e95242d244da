/*
 * Tests the guard against double clicks, which is installed before each test and removed after it.
 * The helpers lay out named elements in a row and send events to whatever stands at a given place,
 * while each handler notes its element's name. The tests then compare the notes with the clicks
 * that should get through.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { guardDoubleClicks } from "./doubleClicks";

let stopGuard: () => void;
let clicked: string[];
beforeEach(() => {
  stopGuard = guardDoubleClicks();
  clicked = [];
});
afterEach(() => {
  stopGuard();
  document.body.replaceChildren();
});

const WIDTH = 100;
/** Fills the page with a row of elements, each as wide as the next. */
function show(...names: string[]): void {
  // Names must differ within a row, as the place is found by name: the first covers 0 to 100 px,
  // the second 100 to 200.
  const row = names.map((name) => {
    const element = document.createElement(name === "placeholder" ? "div" : "button");
    element.textContent = name;
    element.style.cssText = `position: fixed; top: 0; left: ${names.indexOf(name) * WIDTH}px; width: ${WIDTH}px`;
    element.onclick = () => {
      clicked.push(name);
      // The row is replaced within the click itself, so the next click already meets the new
      // elements.
      if (name === "open") show("entry", "other entry");
      if (name === "back") show("back", "entry");
    };
    return element;
  });
  document.body.replaceChildren(...row);
}

/** Clicks at a place; `count` is what the browser says of clicks that follow fast and close to each other. */
function click(x: number, count: number): void {
  const init = { clientX: x, clientY: 5, bubbles: true, cancelable: true };
  // Looked up anew for every click, as an earlier one may have changed what is there.
  const target = document.elementFromPoint(x, 5)!;
  target.dispatchEvent(new PointerEvent("pointerdown", init));
  target.dispatchEvent(new MouseEvent("click", { ...init, detail: count }));
}

it("drops the second click of a double click on a control that opens a list", () => {
  show("open", "beside");
  // 99 lies on "open" and 101, by the time of the second click, on "other entry". That click is
  // dropped though it is on a different element; the third gets through.
  click(99, 1);
  click(101, 2);
  expect(clicked).toEqual(["open"]);
  click(101, 3);
  expect(clicked).toEqual(["open", "other entry"]);
});

it("lets fast clicks on controls that stay through", () => {
  show("less", "more");
  // 95 and 105 lie on either side of the border at 100. Both buttons stay in the page, so the
  // second click is meant for "more".
  click(95, 1);
  click(105, 2);
  click(105, 3);
  click(95, 1);
  expect(clicked).toEqual(["less", "more", "more", "less"]);
});

it("lets fast clicks on a control that each screen brings anew through", () => {
  show("back");
  click(5, 1);
  click(5, 2);
  expect(clicked).toEqual(["back", "back"]);
});

it("lets a click on what has replaced a placeholder through", () => {
  show("placeholder");
  click(5, 1);
  // Here the test swaps the content, not a click handler, and the first click was on a div rather
  // than a button.
  show("entry");
  click(5, 2);
  expect(clicked).toEqual(["placeholder", "entry"]);
});

it("presses only the control that has the focus when Enter is pressed, however long it is held", async () => {
  show("back", "open");
  const [back, open] = document.querySelectorAll("button");
  open.onclick = () => {
    clicked.push("open");
    back.focus();
  };
  open.focus();
  // Holds Enter for three key presses. The first moves the focus to "back", which the repeated
  // ones must not press.
  await userEvent.keyboard("{Enter>3/}");
  expect(clicked).toEqual(["open"]);
  open.onclick = () => clicked.push("open");
  open.focus();
  // Now the focus stays on "open", so both presses count and make three notes with the earlier
  // one.
  await userEvent.keyboard("{Enter>2/}");
  expect(clicked).toEqual(["open", "open", "open"]);
});
