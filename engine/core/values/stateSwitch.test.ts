/*
 * Runs the same chain for three actions: a fits both cases but reaches only the first, c is found
 * in the list, and d falls through.
 */
import { expect, it } from "vitest";
import { StateSwitch } from "./stateSwitch";

it.each([
  ["a", ["first 7 a"]],
  ["c", ["second 7 c"]],
  ["d", ["default d"]],
])("runs only the first case that matches %s", (action, expected) => {
  const calls: string[] = [];
  new StateSwitch({ action, data: 7 })
    .case("a", (data, matched) => calls.push(`first ${data} ${matched}`))
    .case(["a", "b", "c"], (data, matched) => calls.push(`second ${data} ${matched}`))
    .default((state) => calls.push(`default ${state.action}`));
  expect(calls).toEqual(expected);
});
