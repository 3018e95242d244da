/*
 * Checks that expression vectors keep their inputs, values and change signals in step, whether
 * numbers are cached, formulas interpreted or other vectors copied. `listen` records what a vector
 * emits and `inputs` reads the text of its components, so the tests can compare the text with the
 * values held. Formulas count only once they are interpreted; until then a component gives its
 * fallback.
 */
import { expect, it } from "vitest";
import { Color, Euler, Quaternion, Vector2, Vector3 } from "../core/math";
import type { ExpressionVector, ExpressionVectorChange, ExpressionVectorOptions } from "./expressionVector";
import { ExpressionVector2 } from "./expressionVector2";
import { ExpressionVector3, toExpVec3 } from "./expressionVector3";
import { readVariables } from "./testing/readVariables";
import { Variable } from "./variable";
import { VariableChangePass } from "./variableChangePass";

/**
 * Inputs show degrees while values are radians: 180 shown is held as π, and π / 2 held is shown as
 * 90. The two callbacks have to be inverses, or caching a value and reading it back would change
 * it.
 */
const ROTATION: ExpressionVectorOptions = {
  inputs: ["0", "0", "0"],
  outConvertCb: (shown) => (shown * Math.PI) / 180,
  cacheConvertCb: (held) => (held * 180) / Math.PI,
};

/**
 * The returned array keeps growing with later signals, so call this after any setup whose changes
 * shouldn't count.
 */
function listen(vector: ExpressionVector): ExpressionVectorChange[] {
  const changes: ExpressionVectorChange[] = [];
  vector.sigChange.connect((change) => changes.push(change));
  return changes;
}

const inputs = (vector: ExpressionVector) => vector.getAllComponents().map(({ input }) => input);

it("caches the numbers it is built from and leaves formulas for later", () => {
  const vector = new ExpressionVector3({ inputs: [1, "1e3", "2 * 3"], fallbackValue: 0 });
  expect([vector.value, inputs(vector), vector.isCached()]).toEqual([
    [1, 1000, 0],
    ["1", "1000", "2 * 3"],
    false,
  ]);
  const changes = listen(vector);
  expect(vector.interpret()).toEqual([1, 1000, 6]);
  // Each component emits by itself first, then the vector emits once for all three.
  expect(changes).toEqual([
    { indecies: [0], values: [1] },
    { indecies: [1], values: [1000] },
    { indecies: [2], values: [6] },
    { indecies: [0, 1, 2], values: [1, 1000, 6] },
  ]);
  // Null and an empty string count as the number 0, whereas the formula has no fallback and stays
  // null.
  expect(new ExpressionVector3({ inputs: ["1 + 1", null, ""] }).value).toEqual([null, 0, 0]);
});

it("emits only the components that change", () => {
  const vector = new ExpressionVector3().cache(1, 2, 3);
  const changes = listen(vector);
  // Only the second `cache` changes anything, from 2 to 5 at index 1. Equal values, the indices 7
  // and -1, and NaN are all passed over without a signal.
  vector.cache(1, 2, 3).cache(1, 5, 3).cacheComp(7, 1).setComponent(-1, "1").cacheComp(0, Number.NaN);
  vector.copy(new Vector3(1, 5, 3)).copy(vector.clone());
  expect(changes).toEqual([{ indecies: [1], values: [5] }]);
  vector.freeze().cache(4, 4, 4).interpret();
  expect([changes.length, vector.isFrozen(), vector.value]).toEqual([1, true, [4, 4, 4]]);
  // Unfreezing doesn't emit what changed meanwhile: the next change recorded is the new 5 at index
  // 2, not the three 4s.
  vector.unfreeze().setComponent(2, "2 + 3");
  expect(changes[1]).toEqual({ indecies: [2], values: [5] });
});

it("emits an expression's new value when a variable changes, and follows its name", () => {
  const width = new Variable({ name: "width", input: "120" });
  const inputs = ["width / 2 + 10", "0", "0"];
  const vector = readVariables([width])(new ExpressionVector3({ inputs, fallbackValue: 0 }));
  expect(vector.interpret()).toEqual([70, 0, 0]);
  const changes = listen(vector);
  width.input = "200";
  // The pass brings the new width to its readers: 200 / 2 + 10 = 110. Only x reads it, so only
  // index 0 is emitted.
  new VariableChangePass(() => [width]).run(width);
  expect(changes).toEqual([{ indecies: [0], values: [110] }]);
  width.setName("w2");
  vector.x.renameIdentifier("width", "w2");
  expect(vector.x.input).toBe("w2 / 2 + 10");
});

it("holds angles in radians and shows them in degrees", () => {
  const rotation = new ExpressionVector3(ROTATION).cacheEuler(new Euler(Math.PI / 2, 0, 0));
  expect([inputs(rotation), rotation.x.value]).toEqual([["90", "0", "0"], Math.PI / 2]);
  const turn = new Quaternion().setFromEuler(new Euler(0.1, 0.2, 0.3));
  expect(rotation.cacheQuaternion(turn).toQuaternion().angleTo(turn)).toBeCloseTo(0);
  const clone = rotation.clone();
  // The clone takes the conversions along, as "180" gives π, but its inputs are its own: the
  // original keeps its angles below.
  clone.set("180", 0, "1 - 1");
  expect(clone.toEuler("ZYX").toArray()).toEqual([Math.PI, 0, 0, "ZYX"]);
  // Inputs are rounded to six decimals: 0.1 radians are 5.7295779… degrees. The angle compared
  // above is therefore only close to 0.
  expect(inputs(rotation)).toEqual(["5.729578", "11.459156", "17.188734"]);
});

it("copies inputs and gives a clone its own context", () => {
  const source = new ExpressionVector3({ inputs: ["1 + 1", "2", "3"], fallbackValue: 0 });
  source.setContext({ originalInput: "" }).interpret();
  const target = new ExpressionVector3();
  const changes = listen(target);
  target.copy(source);
  expect([inputs(target), target.isCached()]).toEqual([["1 + 1", "2", "3"], false]);
  // Copying a formula emits as interpreting does, by component and then together.
  expect(changes.map(({ indecies }) => indecies)).toEqual([[0], [1], [2], [0, 1, 2]]);
  const clone = source.clone();
  expect([clone.value, clone.getContext()]).toEqual([[2, 2, 3], { originalInput: "" }]);
  expect(clone.getContext()).not.toBe(source.getContext());
  // The components share the context object of their vector, while a clone gets an equal but
  // separate one.
  expect(clone.y.context).toBe(clone.getContext());
});

it("takes over vectors, angles and colours, and measures itself", () => {
  expect(toExpVec3(new Vector3(1, 2, 3)).value).toEqual([1, 2, 3]);
  expect(toExpVec3(new Euler(1, 2, 3)).value).toEqual([1, 2, 3]);
  expect(toExpVec3(new Color(1, 0.5, 0)).value).toEqual([1, 0.5, 0]);
  // A colour name isn't parsed; a string gives the zero vector.
  expect(toExpVec3("red").value).toEqual([0, 0, 0]);
  expect(new ExpressionVector3().cache(2, 3, 6).length()).toBe(7);
  const size = new ExpressionVector2().copy(new Vector2(3, 4));
  expect([size.length(), size.toVector2(), size.equalsVec2(new Vector2(3, 4))]).toEqual([
    5,
    new Vector2(3, 4),
    true,
  ]);
  expect(new ExpressionVector2().copy(size).value).toEqual([3, 4]);
});
