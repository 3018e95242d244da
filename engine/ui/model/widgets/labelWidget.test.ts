// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the language has template strings of its own
import { expect, it, vi } from "vitest";
import { toTextLiteral } from "../../../expressions/expressionText";
import { readVariables } from "../../../expressions/testing/readVariables";
import { Variable, VariableChangeType } from "../../../expressions/variable";
import { VariableChangePass } from "../../../expressions/variableChangePass";
import { QeltFont } from "../qeltFont";
import { recordElementChanges } from "../testing/testElements";
import { ButtonData } from "./buttonData";
import { SliderData } from "./sliderData";
import { TextData } from "./textData";

it.each([
  [TextData, "Text"],
  [ButtonData, "Button"],
])("%o show a text with expressions in it", (Widget, initialText) => {
  const widget = new Widget();
  const { settings } = widget;
  // Plain text is stored as a template string: the input Text becomes the same word between
  // backticks.
  expect([settings.text, settings.expressionInput, settings.expression.input]).toEqual([
    initialText,
    initialText,
    `\`${initialText}\``,
  ]);
  const takeChanges = recordElementChanges(widget);
  settings.expressionInput = initialText;
  expect(takeChanges()).toEqual([]);
  settings.expressionInput = '${1 + 1} pieces of ${GET(SELF(), "name")}';
  // The new value is reported before the change of the input itself.
  expect(takeChanges()).toEqual([["SETTINGS", "EXPRESSION_VALUE"], "SETTINGS"]);
  // 1 + 1 gives 2, and the name read through `SELF()` equals the initial text, as both widgets are
  // named like it by default.
  expect(settings.text).toBe(`2 pieces of ${initialText}`);

  const copy = widget.getSettings();
  expect([copy.text, copy.equals(settings as never)]).toEqual([settings.text, true]);
  widget.setSettings(copy as never);
  copy.expressionInput = "new";
  widget.setSettings(copy as never);
  // The equal copy adds nothing. The one with new input reports the copy first and then the value,
  // since the label interprets its expression only in answer to the copy.
  expect(takeChanges()).toEqual([
    ["SETTINGS", ""],
    ["SETTINGS", "EXPRESSION_VALUE"],
  ]);
  copy.font = new QeltFont("a.woff");
  widget.setSettings(copy as never);
  // A different font turns the first entry into a binary change. The value is reported again
  // although the text is still "new", because every copy is interpreted afresh.
  expect(takeChanges()).toEqual([
    ["SETTINGS_BINARY", "binary"],
    ["SETTINGS", "EXPRESSION_VALUE"],
  ]);
  expect(widget.clone().settings.text).toBe("new");
});

it("reports a label that can't be evaluated and never could", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { settings } = new TextData();
  expect(settings.text).toBe("Text");
  settings.expressionInput = "${1 +}";
  // An expression that fails leaves the last good value in place.
  expect(settings.text).toBe("Text");
  // Fresh default settings have no earlier value to fall back on, so the message appears instead.
  expect(settings.getDefault().text).toBe("# Invalid Expression #");
  settings.expression.input = "`open";
  // An unclosed template string can't be unwrapped into plain text, so the input comes back with
  // its backtick.
  expect(settings.expressionInput).toBe("`open");
});

it("follows the variables that it names, as people change them in other widgets", () => {
  const price = new Variable({ name: "price", input: "10" });
  const pass = new VariableChangePass(() => [price]);
  // Stands in for the scene: each new value of the variable starts a pass that updates what
  // depends on it.
  price.sigChange.connect(({ type }) => type === VariableChangeType.VALUE_CHANGE && pass.run(price));
  const text = new TextData();
  const slider = new SliderData();
  slider.setReferenceObject(price);
  // Comes before the input that names `price`, so that the expression can find the variable.
  readVariables([price])(text.settings.expression);
  text.settings.expressionInput = "Price: ${price * 2} EUR";
  expect(text.settings.text).toBe("Price: 20 EUR");
  const clone = text.clone();
  const [takeTextChanges, takeSliderChanges] = [text, slider].map(recordElementChanges);
  price.input = "100";
  // 100 * 2 gives 200 in the label and in its clone, and the label reports this once.
  expect([text.settings.text, clone.settings.text, takeTextChanges()]).toEqual([
    "Price: 200 EUR",
    "Price: 200 EUR",
    [["SETTINGS", "EXPRESSION_VALUE"]],
  ]);
  expect(takeSliderChanges()).toContain("SETTINGS");
  text.settings.expressionInput = "They ${price}";
  // The variable's input is an expression too, so text with quotes must first become a literal.
  price.input = toTextLiteral('say "hi"');
  expect(text.settings.text).toBe('They say "hi"');
});
