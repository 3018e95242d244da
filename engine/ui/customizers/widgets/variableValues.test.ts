/*
 * Checks both directions between a variable and its widget: what a field or colour panel shows,
 * and which expression is stored for a reported value. The variables are built from expression
 * text, so the cases pass through parsing as well.
 */
import { expect, it } from "vitest";
import { ColorMode } from "../../../core/enums";
import { Variable } from "../../../expressions/variable";
import { InputFieldData, type InputFieldDataSettings } from "../../model/widgets/inputFieldData";
import { SliderData } from "../../model/widgets/sliderData";
import { getFieldValue, getPanelColor, getVariableInput } from "./variableValues";

type Kind = Partial<InputFieldDataSettings>;
const HEX: Kind = { inputType: "color", colorType: ColorMode.HEX };
const RGB: Kind = { inputType: "color", colorType: ColorMode.RGB };

/**
 * Lays the given settings over the defaults, so `{}` stands for a field with the default settings.
 */
function field(kind: Kind): InputFieldData {
  const element = new InputFieldData();
  Object.assign(element.settings, kind);
  return element;
}

const variable = (input: string) => new Variable({ name: "v", input });

// Hex digits come out in upper case except for a variable written as RGB. The quoted "#ff" is too
// short for a colour and is shown as plain text.
it.each<[Kind, string, string]>([
  [HEX, "#ff00aa", "#FF00AA"],
  [RGB, "#1d0033", "RGB(29, 0, 51)"],
  [HEX, "RGB(255, 0, 170)", "#ff00aa"],
  [HEX, "HSB(240, 100, 100)", "#0000FF"],
  [HEX, '"#ff"', "#ff"],
  [{}, '"#ff00aa"', "#ff00aa"],
])("shows in a field of %o the variable %s", (kind, input, shown) => {
  expect(getFieldValue(variable(input), field(kind).settings)).toBe(shown);
});

// An empty number counts as 0. The word "red" isn't six hex digits, so it is stored as a quoted
// text.
it.each<[Kind, unknown, string]>([
  [{ inputType: "number" }, "", "0"],
  [{ inputType: "number" }, 2.5, "2.5"],
  [{ inputType: "number" }, "1e3", "1000"],
  [HEX, "ff0000", "#ff0000"],
  [HEX, "red", '"red"'],
  [RGB, "255 0 29", "RGB(255, 0, 29)"],
])("stores from a field of %o the text %s", (kind, data, input) => {
  expect(getVariableInput(field(kind), data)).toBe(input);
});

it("stores typed text as it is, never as a formula", () => {
  const text = '6" pipe" + `a`';
  expect(variable(getVariableInput(field({}), text) ?? "").value).toBe(text);
});

// 0.1 * 3 is 0.30000000000000004 in floating point, and 5e-7 has to be written without an
// exponent.
it("stores a slider's value without rounding noise", () => {
  const slider = new SliderData();
  slider.settings.max = 3;
  expect(getVariableInput(slider, 0.1)).toBe("0.3");
  slider.settings.max = 1e-5;
  expect(getVariableInput(slider, 0.05)).toBe("0.0000005");
});

// One colour in three notations: 128 / 255 is 50.2 percent, which rounds to the brightness 50.
it.each(["#008080", "RGB(0, 128, 128)", "HSB(180, 100, 50)"])("shows %s in a colour panel", (input) => {
  expect(Object.values(getPanelColor(variable(input)) ?? {}).map(Math.round)).toEqual([180, 100, 50]);
});
