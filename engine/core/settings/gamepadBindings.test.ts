/*
 * Checks the default bindings by passing axis values and button states to their configurations,
 * then clears the bindings and restores them.
 */
import { expect, it } from "vitest";
import { GamepadAxisConfig, GamepadVirtualAxis } from "./gamepadAxis";
import { GamepadAxisAction, GamepadBindings } from "./gamepadBindings";

const A = GamepadAxisAction;

/** Buttons of which those given are pressed. */
const pressed = (...indices: number[]) =>
  Array.from({ length: 16 }, (_, index) => ({ pressed: indices.includes(index), touched: false }));

// For an input of 0.54, (0.54 - 0.08) / 0.92 is 0.5; curve 4 makes it 0.0625, and sensitivity 400
// makes that 25. Holding button 7 as well as 6 selects scaling, so `TranslateX` gives 0.
it.each([
  [A.OrbitAzimuth, [0.5], [], -(((0.5 - 0.08) / 0.92) ** 2)],
  [A.OrbitAzimuth, [0.05], [], 0],
  [A.OrbitAzimuth, [1], [], -1],
  [A.TranslateX, [0, 0, -1], [6], -400],
  [A.TranslateX, [0, 0, 0.54], [6], 25],
  [A.TranslateX, [0, 0, -1], [6, 7], 0],
  [A.TranslateX, [0, 0, -1], [], 0],
  [A.ScaleX, [0, 0, 1], [6, 7], 1],
])("returns action %i for the axes %o and buttons %o", (action, axes, buttons, expected) => {
  const value = new GamepadBindings().axis.get(action)?.value(axes, [], pressed(...buttons));
  expect(value).toBeCloseTo(expected, 10);
});

it("reads virtual axes, the last of a number", () => {
  const dolly = new GamepadBindings().axis.get(A.Dolly);
  // Both virtual axes have the number 103, and the later one, at 0.5, must win.
  const axes = [1, 0.5].map((value) => Object.assign(new GamepadVirtualAxis(103, 8, 9, 0.5), { value }));
  expect(dolly?.value([0, 0], axes, [])).toBeCloseTo(-(((0.5 - 0.08) / 0.92) ** 2), 10);
  expect(dolly?.value([0, 0], [], [])).toBe(0);
  // The curve of 0.5 is raised to 1, so the result is 0.5 * 2.
  expect(new GamepadAxisConfig(0, 2, 0.5, 0).value([0.5], [], [])).toBe(1);
});

it("clears all bindings and brings them back", () => {
  const bindings = new GamepadBindings();
  bindings.clearAll();
  expect(
    [...bindings.axis.values()].every(
      ({ axis, requiredButtons }) => axis === -1 && requiredButtons.length === 0,
    ),
  ).toBe(true);
  expect([new Set(bindings.button.values()), bindings.virtualAxis.length]).toEqual([new Set([-1]), 6]);
  bindings.resetToDefault();
  expect(bindings).toEqual(new GamepadBindings());
});
