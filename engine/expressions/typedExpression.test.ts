/*
 * Checks how TypedExpression keeps input text, cached value and interpreted result in step.
 * Setting a value caches it whole and writes rounded text; interpreting that text again replaces
 * the cache with the result. Listeners that call expect.unreachable fail a test when a change is
 * emitted where none may be.
 */
import { expect, it, vi } from "vitest";
import { TypedExpression, type TypedExpressionOptions } from "./typedExpression";

/**
 * Shown in degrees, held in radians: the input "180" gives the value Math.PI.
 */
const degrees: TypedExpressionOptions<number> = {
  type: "number",
  outConvertCb: (shown) => (shown * Math.PI) / 180,
  cacheConvertCb: (held) => (held * 180) / Math.PI,
};

function number(options: Partial<TypedExpressionOptions<number>> = {}): TypedExpression<number> {
  return new TypedExpression({ type: "number", ...options });
}

// Math.round takes halves upward, so -0.0000005 becomes -0, which String writes as "0".
it.each([
  [0.1 + 0.2, "0.3"],
  [0.0000005, "0.000001"],
  [-0.0000005, "0"],
  [1234567.0000004, "1234567"],
  [-2.5, "-2.5"],
])("writes the cached number %d as %s and keeps it whole", (value, input) => {
  const expression = number();
  const listener = vi.fn();
  expression.sigChange.connect(listener);
  expression.cachedValue = value;
  expect([expression.input, expression.value, expression.isCached()]).toEqual([input, value, true]);
  expect(listener.mock.calls).toEqual([[expression]]);
});

it("ignores what can't be cached", () => {
  const expression = number({ input: "1", cachedValue: 1 });
  expression.sigChange.connect(() => expect.unreachable());
  // 1 is cached already. 1e21 is finite, but String writes it as "1e+21", which counts as
  // poisoned.
  for (const value of [Number.NaN, Number.POSITIVE_INFINITY, null, undefined, 1, 1e21])
    expression.cachedValue = value;
  expect([expression.input, expression.getCachedValue()]).toEqual(["1", 1]);
});

it("converts between the shown and the held value", () => {
  const angle = number({ ...degrees, input: "180", fallbackValue: 0 });
  expect(angle.cachedValue).toBe(0);
  expect(angle.interpret()).toBe(Math.PI);
  angle.setCachedValue(Math.PI / 2);
  expect([angle.input, angle.value]).toEqual(["90", Math.PI / 2]);
  angle.input = "45 * 2";
  // The new input drops the cache, so cachedValue falls through to the converted result of 45 * 2
  // = 90 degrees.
  expect([angle.isCached(), angle.cachedValue]).toEqual([false, Math.PI / 2]);
});

it("replaces a result of zero", () => {
  const scale = number({ input: "1 - 1", replaceZeroWith: 0.001 });
  expect(scale.interpret()).toBe(0.001);
  scale.setCachedValue(0);
  // The cache and the input hold the 0; only the getter swaps it for 0.001.
  expect([scale.input, scale.value]).toEqual(["0", 0.001]);
  expect(number({ input: "-0", replaceZeroWith: 0.001 }).interpret()).toBe(0.001);
});

// At six decimals the first factor would become 0, so it gets six digits. 0.0254 is off by only
// 6e-10, within the relative limit of 5e-6, so the third keeps its decimals.
it.each([
  [0.00000036623329, "0.000000366233"],
  [-0.00123456789, "-0.00123457"],
  [0.0254000006, "0.0254"],
  [1 / 3, "0.333333"],
])("writes six digits of the factor %d, which could be lost to six decimals", (value, input) => {
  const scale = number({ replaceZeroWith: 0.001 });
  scale.cachedValue = value;
  // interpret() reads the written text, so the result is the rounded number and no longer the
  // cached one.
  expect([scale.input, scale.interpret()]).toEqual([input, Number(input)]);
});

// Validity compares typeof results: a color passes as an array because array, range and id all
// stand for "object". Without a type no value is valid.
it.each<[TypedExpressionOptions<never>["type"], string, boolean]>([
  ["number", "5 % 0", true],
  ["number", "'a'", false],
  ["string", "'a'", true],
  ["boolean", "!0", true],
  ["array", "#FF0000", true],
  ["id", "SELF()", true],
  ["range", "1:2", true],
  ["range", "1", false],
  [undefined, "1", false],
])("accepts as %s the value of %s: %s", (type, input, isValid) => {
  const expression = new TypedExpression({ type, input });
  expression.interpret();
  expect(expression.isValid()).toBe(isValid);
});

it("reports an unknown type", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const expression = new TypedExpression({ type: "vector" as "array", input: "1" });
  expression.input = "1";
  expect(expression.isValid()).toBe(false);
  expect(error).toHaveBeenCalledWith("Unknown type detected.");
});

it("keeps its value when a numeric input is what a damaged number looks like", () => {
  const expression = number({ input: "5", fallbackValue: 1 });
  expression.interpret();
  expression.sigChange.connect(() => expect.unreachable());
  for (const input of ["NaN", "1e21", "size < 100"]) expression.input = input;
  // A refused text is stored but not interpreted. interpret() then returns the fallback, which the
  // first run has moved from 1 to 5.
  expect([expression.input, expression.value, expression.interpret()]).toEqual(["size < 100", 5, 5]);
  expect(expression.getExpressionTree()?.context.originalInput).toBe("5");
});

it("copies values without interpreting them or emitting", () => {
  const source = number({ input: "2 * 3", fallbackValue: 1 });
  source.interpret();
  const target = number({ input: "1" });
  target.sigChange.connect(() => expect.unreachable());
  target.copy(source);
  // The source has no cache, only a result; the copy holds that result as its cached value.
  expect([target.input, target.value, target.isCached(), target.fallbackValue]).toEqual([
    "2 * 3",
    6,
    true,
    6,
  ]);
  // The held value is what gets copied: the fallback of 180 degrees arrives as Math.PI, though the
  // target has no conversion.
  target.copy(number({ ...degrees, input: "90 * u", fallbackValue: 180 }));
  expect([target.input, target.value]).toEqual(["90 * u", Math.PI]);
  const text = new TypedExpression<string>({ type: "string", input: "'old'" });
  text.interpret();
  // The source has no value, so copy() must invalidate the tree or 'old' would remain.
  expect(text.copy(new TypedExpression<string>({ type: "string" })).value).toBeNull();
  const angle = number({ ...degrees, cachedValue: Math.PI });
  expect(angle.clone().value).toBe(Math.PI);
  expect(number({ input: "u", fallbackValue: 4 }).clone().value).toBe(4);
});
