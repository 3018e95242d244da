// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the language has template strings of its own

import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ObjectNode } from "../../core/model/objectNode";
import { QeltTime } from "../../core/qeltTime";
import { DataSet, parseCSV } from "../dataSet";
import { EXPRESSION_ENTITY_TYPE, ExpressionEntity } from "../expressionEntity";
import { Range } from "../expressionValue";
import { Variable } from "../variable";
import type { EntityGetter } from "./entityFunctions";
import { type ExpressionContext, ExpressionNode, LiteralExpressionNode } from "./expressionNode";
import type { FunctionExpressionNode } from "./functionNodes";
import { ExpressionInterpreter } from "./interpreter";

/**
 * A scene object cut down to a name, children and a parent. GET reads its properties through
 * deriveValueForExpression, and the keys in derivationKeys are what an editor is offered for its
 * second argument.
 */
class SceneObject extends ObjectNode {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.OBJECT_3D;
  readonly derivationKeys = ["name", "index"];

  constructor(
    private readonly name: string,
    ...children: SceneObject[]
  ) {
    // The tree is linked in both directions: CHILDREN_OF('Car') has to give Wheel and Door, and
    // PARENT_OF('Wheel') has to lead back to Car.
    super();
    this.children = children;
    for (const child of children) child.setParent(this);
  }

  getName(): string {
    return this.name;
  }

  deriveValueForExpression(key: string): unknown {
    if (key === "name") return this.name;
    // GET catches this and puts it into its own message, so the error table expects this text
    // after "Error in accessing 'OBJECT_3D' property."
    throw new Error("Unknown property on '3D Object'");
  }
}

/** A material of a kind that expressions don't know. */
class LineMaterial extends SceneObject {
  /**
   * The cast lets a static field with a fixed type be overridden by undefined. GET('Line',
   * 'colour') then names the kind as 'null' in its error, and SELF() gives an entity whose kind is
   * null.
   */
  static override readonly entityType = undefined as never;
}

const wheel = new SceneObject("Wheel");
/**
 * Door is reachable only as a child of Car, since the getter for 3D objects returns just car and
 * wheel.
 */
const car = new SceneObject("Car", wheel, new SceneObject("Door"));
const line = new LineMaterial("Line");
/**
 * The name is itself an expression that evaluates the name of its owner, so evaluating it with
 * this object as self would go on forever without a limit.
 */
const self = new SceneObject("EVAL(SELF())");

const empty = new Variable({ name: "empty", input: "0" });
// Without a valid expression the variable has no value to read. A plain reference reports that it
// was not initialized, and with defaults allowed a template string shows "#Undefined" instead.
empty.expression.invalidate();

/**
 * The quotes keep "1,5" in one cell, and it stays a string while 12 and 40 become numbers. The
 * header counts as row 1, so 'B2:B4' gives [12, "1,5", 40].
 */
const prices = parseCSV('name,price\nchair,12\ntable,"1,5"\nlamp,40\n');
/**
 * The name "both" belongs to a variable and a data set, which shows which of the two wins in each
 * position. Data sets are given column by column: in "Data" the letters are column A and the
 * numbers column B, so 'B3' is 3 and row '3' is ["c", 3]. The variable "formula" holds text, which
 * EVAL(formula) evaluates to 1 + 1 = 2.
 */
const scene = {
  variables: [
    new Variable({ name: "a", input: "1" }),
    new Variable({ name: "list", input: "[10, 20, 30, 40]" }),
    new Variable({ name: "both", input: "'the variable'" }),
    empty,
    new Variable({ name: "formula", input: "'a + 1'" }),
  ],
  dataSets: [
    new DataSet(prices.columns, prices.rowCount, "prices"),
    new DataSet([["the data set"]], 1, "both"),
    new DataSet(
      [
        ["a", "b", "c"],
        [1, 2, 3],
      ],
      3,
      "Data",
    ),
  ],
};

const interpreter = new ExpressionInterpreter();

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // No getter is set for UI, so UI('Car') finds nothing and its list of proposals is empty.
  interpreter.setAllLosGetterCbMap(
    new Map<EXPRESSION_ENTITY_TYPE, EntityGetter>([
      [EXPRESSION_ENTITY_TYPE.OBJECT_3D, () => [car, wheel]],
      [EXPRESSION_ENTITY_TYPE.MATERIAL, () => [line]],
      [EXPRESSION_ENTITY_TYPE.VARIABLE, () => scene.variables],
      [EXPRESSION_ENTITY_TYPE.DATASET, () => scene.dataSets],
    ]),
  );
});

afterEach(() => {
  // Also undoes the spy on console.error that the token limit test sets up for itself.
  vi.restoreAllMocks();
});

/**
 * Interprets with car as the owner unless a context is given. The tree comes back evaluated and
 * its marks are freed, so calling eval() on it again computes everything anew.
 */
function interpret(
  text: string,
  allowDefaults = false,
  context: ExpressionContext = { self: car },
): ExpressionNode {
  const root = interpreter.interpret(text, allowDefaults, context);
  ExpressionNode.freeVisitedNodes();
  return root;
}

// Some rows need a second look. The end of a range is included and negative ends count from the
// back, so list[-3:1] runs from 4 - 3 = 1 to 1 and gives [20], while a single negative index finds
// nothing. Halves round up, so -2.5 becomes -2, and 1.005 becomes 1 because its stored value lies
// just below 1.005. Colours are channels from 0 to 1: the green of #FF8000 is 128 / 255, and half
// of that is 0.25098.
it.each<[string, unknown]>([
  // operators
  ["1 + 2", 3],
  ["'a' + 1", "a1"],
  ["true + 1", "true1"],
  ["1 + '2'", "12"],
  ["0.1 + 0.2 + ''", "0.30000000000000004"],
  ["[1, 2] + 1", [2, 3]],
  ["[1, 2] * [3, 4]", [3, 8]],
  ["'x' + [1, 2]", ["x1", "x2"]],
  ["[[1, 2], [3]] * 2", [[2, 4], [6]]],
  ["#FF8000 * 0.5", [0.5, 0.25098039215686274, 0]],
  ["5 % 0", Number.NaN],
  ["-7 % 3", -1],
  ["[1, 2] == [1, 2]", [true, true]],
  ["SELF() == SELF()", true],
  ["SELF() != OBJ('Wheel')", true],
  ["2:4", new Range(2, 4)],
  ["2:4 == 2:4", true],
  ["(2:4) + ''", "2:4"],
  ["-'5'", -5],
  ["-'abc'", Number.NaN],
  ["-true", -1],
  ["!0", true],
  ["![0, 1]", [true, false]],
  ["0 || 'x'", "x"],
  ["0 && 'x'", 0],
  ["1 ?? 2", 1],
  ["Data['A9'] ?? 2", 2],
  ["'b' < 'a'", false],
  ["'10' < 9", false],
  ["'abc' < 1", false],
  ["'abc' >= 1", false],
  ["SELF() < 'D'", true],
  ["`${[1, [2, 3]]} and ${true}`", "1,2,3 and true"],
  ["`${list[0.5]}`", "#Invalid"],
  ["list[1:2]", [20, 30]],
  ["list[-3:1]", [20]],
  ["list[0:-2]", [10, 20, 30]],
  ["list[4]", "#Undefined"],
  ["list[-1]", "#Undefined"],
  ["list[1.5]", undefined],
  ["list[Y]", 20],
  // functions
  ["ROUND(2.5, 0)", 3],
  ["ROUND(-2.5, 0)", -2],
  ["ROUND(1234.5678, 2)", 1234.57],
  ["ROUND(1250, -2)", 1300],
  ["ROUND(1.005, 2)", 1],
  ["ROUND([1.25, 2.75], 1)", [1.3, 2.8]],
  ["LEN('')", 0],
  ["LEN('😀')", 2],
  ["LEN([1, 2, 3])", 3],
  ["IF(0, 1, 2)", 2],
  ["IF([], 1, 2)", 1],
  ["IF('0', 1, 2)", 1],
  ["NUMBER(' 12 ')", 12],
  ["NUMBER('')", 0],
  ["NUMBER('0x1A')", 26],
  ["NUMBER('1e3')", 1000],
  ["NUMBER('1,5')", Number.NaN],
  ["NUMBER([7])", 7],
  ["NUMBER([1, 2])", Number.NaN],
  ["EVAL('1+1')", 2],
  ["EVAL(VAR('a'))", 1],
  ["EVAL(formula)", 2],
  ["EVAL('nothing')", "#VALUE?"],
  ["EVAL('(1 2)')", undefined],
  ["DOT([], [])", 0],
  ["DOT([1, 2], [3, 4])", 11],
  ["CROSS([1, 0], [0, 1])", 1],
  ["CROSS([1, 0, 0], [0, 1, 0])", [0, 0, 1]],
  ["MAGNITUDE([3, 4])", 5],
  ["NORMALIZE([0, 2])", [0, 1]],
  ["NORMALIZE([0, 0])", [Number.NaN, Number.NaN]],
  ["NORMALIZE([])", []],
  ["LERP(0, [10, 20], 0.5)", [5, 10]],
  ["LERP([10, 20], 0, 0.5)", [5, 10]],
  ["LERP(0, 10, 2)", 20],
  ["LERP(#FF0000, #0000FF, 0.25)", [0.75, 0, 0.25]],
  ["RGB(300, -5, 127.5)", [1, 0, 0.5]],
  ["HSL(0, 100, 50)", [1, 0, 0]],
  ["HSL(30, 100, 50)", [1, 0.5, 0]],
  ["HSL(400, 100, 50)", [1, 0, 0]],
  ["HSL(77, 0, 50)", [0.5, 0.5, 0.5]],
  ["HSB(210, 50, 80)", [0.4, 0.6, 0.8]],
  ["HSB(400, 100, 100)", [0, 0, 0]],
  // entities
  ["`${OBJ('Car')}`", "Car"],
  ["GET('Car', 'name')", "Car"],
  ["GET('Nothing', 'name')", undefined],
  ["GET(['Car', 'Wheel'], 'name')", ["Car", "Wheel"]],
  ["GET(PARENT_OF('Wheel'), 'name')", "Car"],
  ["GET(CHILDREN_OF('Car'), 'name')", ["Wheel", "Door"]],
  ["CHILDREN_OF('Wheel')", []],
  ["`${PARENT_OF('Car')}`", "#Unknown Entity#"],
  ["GET(VAR('a'), 'value')", 1],
  ["`${MAT('Line')}`", "Line"],
  // data sets
  ["both", "the variable"],
  ["both['A1']", "the data set"],
  ["Data['B3']", 3],
  ["Data['B']", [1, 2, 3]],
  ["Data['3']", ["c", 3]],
  ["Data['A1:B2']", ["a", "b", 1, 2]],
  ["Data['A1:']", "a"],
  ["Data[1]", [1, 2, 3]],
  ["Data['A0']", null],
  ["Data['AA1']", null],
  ["prices['B2:B4']", [12, "1,5", 40]],
  ["XLOOKUP(Data, 'b', 'A', 'B')", 2],
  ["XLOOKUP(Data, 'z', 'A', 'B')", "#VALUE?"],
  ["XLOOKUP(Data, 2, Data['B'], Data['A'])", "b"],
])("evaluates %s", (text, value) => {
  const root = interpret(text);
  // The value alone doesn't prove success: "#VALUE?" is also what EVAL('nothing') gives without an
  // error of its own, and what failed expressions give in the table below.
  expect(root.getErrors()).toEqual([]);
  // toEqual treats NaN as equal to NaN, which the rows with invalid numbers need.
  expect(root.value).toEqual(value);
});

/**
 * The same message serves for too many arguments, as in OBJ('a', 'b') with 2 given and 1 expected.
 * The text has to match letter for letter.
 */
const tooFew = (name: string, given: number, expected: number) =>
  `${name}: Insufficient number of arguments! Recieved ${given} but ${expected} is expected.`;
/**
 * The count fills both ends of the range, so RAND(1) is told that it expects 0-0 arguments.
 */
const outOfRange = (name: string, count: number) =>
  `${name}: Insufficient number of arguments! This function expects ${count}-${count} arguments`;

// Each row is an expression followed by its errors in the order they are reported. Errors of
// arguments come before those of the function: RGB(1, u) first reports the unknown name, then the
// count. IF(1, 2, 1 / 0) shows that the branch not taken still reports its error.
it.each<[string, ...string[]]>([
  ["1 / 0", "Division by zero."],
  ["'a' / 0", "Division by zero.", "Operator '/' can only be used on numbers."],
  ["[1, 'x'] * 2", "Operator '*' can only be used on numbers."],
  ["[[1, 'x']] * 2", "Operator '*' can only be used on number only Arrays."],
  ["[1, 2] + [1]", "Operator '+' on arrays with different lengths."],
  ["[[1, 2]] + [[1]]", "Operator '+' on arrays with different lengths."],
  ["+5", "Unary Expression operator '+' not found!"],
  ["'abc'[0]", "Index can be only number or range."],
  ["list['a']", "Index can be only number or range."],
  ["Data['A9'][1]", 'Left side of Binary expression is "null"', "Index can be only number or range."],
  ["empty", 'Variable: "empty" was not initialized!'],
  ["speed * 2", "Undefined"],
  ["FOO(a)", "Undefined"],
  ["round(1.5)", "Undefined"],
  ["1 + )", ")"],
  ["[u, v, 1 / 0]", "Undefined", "Division by zero."],
  ["ROUND(5)", tooFew("ROUND", 1, 2)],
  ["IF(1, 2)", tooFew("IF", 2, 3)],
  ["IF(1, 2, 1 / 0)", "Division by zero."],
  ["OBJ('a', 'b')", tooFew("OBJ", 2, 1)],
  ["RAND(1)", outOfRange("RAND", 0)],
  ["EVAL(1, 2)", outOfRange("EVAL", 1)],
  ["GET('a')", outOfRange("GET", 2)],
  ["LEN()", "LEN: This function cannot be called without arguments."],
  [
    "ROUND(1, 'x')",
    'ROUND: No overload can be found with the specified types: ["number","string"]. Choose from the following: [["any","number"]]',
  ],
  ["RGB(1, 2, u)", "Undefined"],
  ["RGB(1, u)", "Undefined", tooFew("RGB", 2, 3)],
  ["ROUND('a', 1)", "ROUND: Argument in position 0 must be a number or an array of numbers!"],
  ["LEN(5)", "LEN: Argument in position 0 must be a string or an array!"],
  [
    "DOT(5, 'a')",
    "DOT: Argument in position 0 must be an array of numbers!",
    "DOT: Argument in position 1 must be an array of numbers!",
  ],
  ["DOT([1, 2], [1])", "DOT: Arrays must have same length!"],
  ["CROSS([1], [2])", "CROSS: Arrays must have length 2 or 3!"],
  ["MAGNITUDE(1)", "MAGNITUDE: Argument in position 0 must be an array of numbers!"],
  ["LERP([1, 2], [1], 0.5)", "LERP: Arrays must have same length!"],
  ["LERP('a', 1, 0.5)", "LERP: Argument in position 0 must be a number or an array of numbers!"],
  ["OBJ('car')", "No 3D Object found with the given Name or Id."],
  ["UI('Car')", "No UI found with the given Name or Id."],
  ["GET('Car', 'colour')", "Error in accessing 'OBJECT_3D' property. Error: Unknown property on '3D Object'"],
  ["GET('Line', 'colour')", "Error in accessing 'null' property. Error: Unknown property on '3D Object'"],
  ["PARENT_OF('Nothing')", "Error: The first argument of 'PARENT_OF' must be a valid 'Entity'."],
  [
    "CHILDREN_OF('Nothing')",
    "Error: The first argument of 'CHILDREN_OF' must be a valid 'ExpressionEntity'.",
  ],
  [
    "PARENT_OF(VAR('a'))",
    "Error: The specified entity does not support the 'PARENT_OF' method and cannot have a parent. Please provide an entity that supports parent-child relationships.",
  ],
  ["TRIGGER()", "No trigger found!"],
  ["Data['A:C']", "index has invalid format"],
  ["Data['1:3']", "index has invalid format"],
  ["Data['']", "index has invalid format"],
  ["Data['a1']", "index is invalid"],
  ["Data['1A']", "index is invalid"],
  ["Data[true]", "index must be string"],
  ["Data[Data['A9']]", 'index is "null"'],
  ["XLOOKUP(list, 'b', 'A', 'B')", "First argument is not a valid Dataset!"],
  ["XLOOKUP(Data, 'b', 'A', 'B1')", '"Target" did not resolve to a valid array.'],
  ["XLOOKUP(Data, 'b', 1:2, [1])", '"Lookup" must be an array or a string column reference.'],
  [
    "XLOOKUP(prices, 'lamp', 'A', 'B2:B4')",
    "XLOOKUP: Lookup range length (4) does not match target range length (3).",
  ],
])("reports the errors of %s", (text, ...errors) => {
  const root = interpret(text);
  // Arrays are compared in order and length, so an extra, missing or swapped message fails the
  // test.
  expect(root.getErrors()).toEqual(errors);
  expect(root.value).toBe("#VALUE?");
});

it("fills in for missing values where defaults are allowed", () => {
  expect(interpret("`${empty}`", true).value).toBe("#Undefined");
  // The same index is an error in the table above, where defaults are not allowed.
  expect(interpret("'abc'[0]", true).value).toBeUndefined();
  expect(interpret("'abc'[0]", true).getErrors()).toEqual([]);
});

it("finds things by id before name, and ids only exactly", () => {
  // The escaped backticks and the escaped dollar sign belong to the expression language, while the
  // id is filled in by TypeScript. The text interpreted is a template string around OBJ with the
  // id of wheel.
  expect(interpret(`\`\${OBJ('${wheel.databaseId}')}\``).value).toBe("Wheel");
  // Changing the case only makes a different id if the id contains a lower-case letter.
  expect(interpret(`OBJ('${wheel.databaseId.toUpperCase()}')`).hasErrors()).toBe(true);
});

it("names the owner, the trigger and the length of the frame", () => {
  // deltaTime is static, so it keeps this value after the test. A binary fraction such as 0.125 is
  // stored exactly and prints without rounding.
  QeltTime.deltaTime = 0.125;
  const context = { self: car, trigger: wheel };
  expect(interpret("`${SELF()} ${TRIGGER()} ${DELTA_TIME()}`", false, context).value).toBe("Car Wheel 0.125");
  // The trigger is found inside the evaluated text, so EVAL has to hand its own context on to that
  // text.
  expect(interpret("EVAL('GET(TRIGGER(), \"name\")')", false, context).value).toBe("Wheel");
  // With an empty context SELF() still gives an entity, but one that stands for nothing.
  expect(interpret("`${SELF()}`", false, {}).value).toBe("#Unknown Entity#");
  expect(interpret("SELF()", false, { self: line }).value).toEqual(new ExpressionEntity(line, null));
});

it("returns an unevaluated error for input that can't be parsed", () => {
  // The inputs fail at different stages: "1(2)" parses and is rejected when its tree is
  // transformed, while "(1 2)" is already rejected by the parser, which is why parse gives null
  // for it below.
  for (const text of ["1(2)", "", "(1 2)"]) {
    const root = interpret(text);
    // The value is undefined rather than "#VALUE?" because this node is returned without being
    // evaluated.
    expect([root.start, root.end, root.value, root.getErrors()]).toEqual([
      0,
      0,
      undefined,
      ["invalid Expression"],
    ]);
  }
  expect(console.warn).toHaveBeenCalledWith('Error: Unexpected function callee: NUMBER_LITERAL in "1(2)"');
  expect(ExpressionInterpreter.parse("(1 2)")).toBeNull();
});

it("stops evaluating strings that refer to themselves", { timeout: 30_000 }, () => {
  expect(interpret("EVAL(SELF())", false, { self }).value).toBe("#VALUE?");
  // Tries the two ways to run away. The first name is an array of 1001 calls that each evaluate
  // the whole array again, so the work would multiply by 1001 at each level. The second has one
  // call in a long sum, so it grows in depth instead and would strain the call stack.
  const many = new SceneObject(`[${"EVAL(SELF()),".repeat(1000)}EVAL(SELF())]`);
  const deep = new SceneObject(`EVAL(SELF())${"+1".repeat(450)}`);
  for (const owner of [many, deep]) {
    expect(() => interpret(owner.getName(), false, { self: owner })).not.toThrow();
  }
  // An ordinary EVAL must still work afterwards, so whatever the runaway texts used up must not
  // count against later interpretations.
  expect(interpret("EVAL('1+1')").value).toBe(2);
});

it("evaluates long formulas and strings, but not those that no person has written", () => {
  // Adds up as many ones as asked for: sum(3) is 1 + 1 + 1. Two texts of 400 terms therefore give
  // 800.
  const sum = (length: number) => `1${" + 1".repeat(length - 1)}`;
  expect(interpret(`EVAL("${sum(400)}") + EVAL("${sum(400)}")`).value).toBe(800);
  // 4999 equal rows and a different last one make 5000, so index 4999 proves that the end of the
  // table was reached.
  const table = `[${"['Oak, oiled', 129.95],".repeat(4999)}['Pine', 79]]`;
  expect(interpret(`EVAL("${table}")[4999]`).value).toEqual(["Pine", 79]);
  expect(interpret(`LEN(EVAL("'${"a".repeat(120_000)}'"))`).value).toBe(120_000);
  // A million terms are almost four million characters. Inside EVAL the length has a message of
  // its own, while the same text given directly ends as an expression that can't be parsed.
  const endless = interpret(`EVAL("${sum(1e6)}")`);
  expect(endless.getErrors()).toEqual(["EVAL: The text is too long or leads to too many further texts!"]);
  expect(interpret(sum(1e6)).getErrors()).toEqual(["invalid Expression"]);
});

it("evaluates a node once until the marks are freed", () => {
  // Calls the interpreter itself, because the helper above would free the marks at once and hide
  // what is tested here.
  const root = interpreter.interpret("RAND()", false, {});
  const first = root.value;
  // Does nothing, since root is still marked as visited. Without the mark RAND() would draw a new
  // number.
  root.eval();
  expect(root.value).toBe(first);
  ExpressionNode.freeVisitedNodes();
  root.eval();
  expect(root.value).not.toBe(first);
  // The marks are shared by all trees, so they are freed before the next test starts.
  ExpressionNode.freeVisitedNodes();
});

it("compares, copies and clones trees", () => {
  // Brings many kinds of node into one tree, so that a kind that compares or copies wrongly shows
  // up.
  const text = "[a, -list[0], `x${LEN('b')}`, Data['A1'], #FF0000] + 1";
  const root = interpret(text);
  expect(root.equals(interpret(text))).toBe(true);
  expect(root.equals(interpret(text.replace("#FF0000", "#FF0001")))).toBe(false);
  // A name that resolves to nothing is an error node, and two of these don't count as equal even
  // for the same text.
  expect(interpret("u").equals(interpret("u"))).toBe(false);
  const clone = root.clone();
  expect(clone.equals(root)).toBe(true);
  // The clone has to compute its own value from its own children to match.
  clone.eval();
  expect(clone.value).toEqual(root.value);
  // Takes an unrelated tree and overwrites it with root, so nothing of [1] + 2 may remain in the
  // result.
  const copy = interpret("[1] + 2").copy(root);
  // clone.eval() left marks behind, and freeing them makes sure that the next eval() really runs.
  ExpressionNode.freeVisitedNodes();
  copy.eval();
  expect(copy.value).toEqual(root.value);
  ExpressionNode.freeVisitedNodes();
  // Literals compare like ===, for which -0 and 0 are equal, and not like Object.is, which tells
  // them apart.
  expect(new LiteralExpressionNode(0, 1, -0, {}).equals(new LiteralExpressionNode(0, 1, 0, {}))).toBe(true);
});

it("proposes arguments to editors", () => {
  // The cast holds because each text below is a single call of a known function, whose node is
  // then the root.
  const propose = (text: string, index: number) =>
    (interpret(text) as FunctionExpressionNode<unknown>).getLintForArgIdx(index);
  // null means that the function has nothing to propose, in contrast to the empty list of a
  // function that looked and found nothing.
  expect(propose("LEN('a')", 0)).toBeNull();
  expect(propose("OBJ('')", 0)).toEqual(['"Car"', '"Wheel"']);
  expect(propose("UI('')", 0)).toEqual([]);
  expect(propose("GET('Car', '')", 0)).toEqual(["OBJ", "UI", "MAT", "VAR", "PARENT_OF", "CHILDREN_OF"]);
  // The proposals for the second argument depend on the value of the first. A list of names works
  // like a single name, and an unknown name leaves nothing to propose.
  expect(propose("GET(['Car'], '')", 1)).toEqual(['"name"', '"index"']);
  expect(propose("GET('Nothing', '')", 1)).toEqual([]);
});

it("renames variables and data sets, but not functions, strings or parts of names", () => {
  const rename = (text: string, from: string, to: string) =>
    ExpressionInterpreter.renameIdentifier(text, from, to);
  // The comment is gone from the result, but the spaces on both sides of it remain.
  expect(rename("a + /*c*/ ab + 'a'", "a", "b")).toBe("b +  ab + 'a'");
  // The first LEN counts as a function despite the space before its parenthesis, while the last
  // one is a plain name.
  expect(rename("LEN (x) + LEN", "LEN", "n")).toBe("LEN (x) + n");
  expect(rename("`a ${a}` + X", "a", "b")).toBe("`a ${b}` + X");
});

it("limits the tokens of an editor", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  // White space makes no tokens here, so each "1 " counts once.
  expect(ExpressionInterpreter.tokenize("1 ".repeat(7999))).toHaveLength(7999);
  expect(error).not.toHaveBeenCalled();
  const text = "1 ".repeat(8000);
  // At 8000 tokens the whole input comes back as one token, so the editor still has all of the
  // text.
  expect(ExpressionInterpreter.tokenize(text)).toEqual([{ type: "IDENTIFIER", value: text, offset: 0 }]);
  expect(String(error.mock.calls[0][0])).toContain("limits the tokenization to 8000 tokens");
});
