/*
 * Runs the expression tracker against a test project and checks what formulas give after
 * variables, data sets and objects change. Each test builds its scene through the two helpers,
 * which go through the library so that the change signals reach the tracker, and then reads the
 * resulting value or the rewritten input. The project and its connections are shared through
 * module variables: a new project is bound before each test, and afterwards all connections are
 * dropped, so no tracker outlives its test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Listeners } from "../../core/listeners";
import { DataSet } from "../../expressions/dataSet";
import { Variable } from "../../expressions/variable";
import { QeltImportType } from "../../loading/load/importType";
import { TestProject } from "../../loading/testing/testProject";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { bindExpressionTracker } from "./bindExpressionTracker";

/**
 * Outlives the single project, since one test binds two projects in turn and both must be let go
 * at the end.
 */
const connections = new Listeners();
let project: TestProject;

function createProject(): TestProject {
  const created = new TestProject();
  bindExpressionTracker({ ...created, defaultChangesTracker: created.changes, connections });
  return created;
}

function addVariable(name: string, input: string): Variable {
  const variable = new Variable({ name, input });
  project.library.variableLibrary.add(variable);
  return variable;
}

/** The formula is typed after the object has joined the scene. */
function addFormula(input: string) {
  const { x } = project.add(new EmptyObject(), "Box").position;
  x.input = input;
  return x;
}

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  project = createProject();
});
afterEach(() => {
  connections.removeAll();
  vi.restoreAllMocks();
});

// With speed 3, double is 6 and x is 9; with 5 it is 5 + 10. After the renaming, 1 + 2 gives 3,
// which needs the formula of double to be rewritten too, not just that of x.
it("follows a variable from before it exists, through other variables and a new name", () => {
  const x = addFormula("speed + double");
  const speed = addVariable("speed", "3");
  addVariable("double", "speed * 2");
  expect(x.value).toBe(9);
  speed.input = "5";
  expect(x.value).toBe(15);
  speed.setName("pace");
  speed.input = "1";
  expect([x.input, x.value]).toEqual(["pace + double", 3]);
});

// A total that is set from itself, directly, through GET or through next, is a single step: 10 + 2
// gives 12, then 14. If the formula stayed live, each new total would set off another addition.
it.each(["total + quantity", "GET(VAR('total'), 'value') + quantity", "next"])(
  "counts once when an action sets the total to %s",
  (input) => {
    const { library, loader } = project;
    const quantity = addVariable("quantity", "2");
    const total = addVariable("total", "10");
    addVariable("next", "total + quantity");
    const x = addFormula("total");
    for (const sum of [12, 14]) {
      total.assign(input);
      expect([total.value, x.value]).toEqual([sum, sum]);
    }
    // The total stays at 14, as its input has become that number and no longer mentions the
    // quantity. The later "amount * 2" doesn't read the total, so it does stay live and falls from
    // 10 to 2.
    quantity.input = "5";
    loader.sigLoaded.emit();
    quantity.setName("amount");
    library.generateBaseStateMap();
    library.resetToBaseState();
    expect([total.input, total.value, x.value]).toEqual(["14", 14, 14]);
    total.assign("amount * 2");
    quantity.input = "1";
    expect(x.value).toBe(2);
  },
);

// Tax is 5 when the action runs, so the total becomes 15. Tax then follows to 7.5 without being
// added a second time.
it("counts once where another variable follows the total", () => {
  const total = addVariable("total", "10");
  const tax = addVariable("tax", "total * 0.5");
  total.assign("total + tax");
  expect([total.value, tax.value]).toEqual([15, 7.5]);
});

// With size 1 the action picks chosen itself, which is the Box. Raising size to 5 must not run the
// choice again, or the length would be 4 for "Lamp" instead of 3.
it("keeps the object that an action has chosen", () => {
  for (const name of ["Box", "Lamp"]) project.add(new EmptyObject(), name);
  const size = addVariable("size", "1");
  const chosen = addVariable("chosen", "OBJ('Box')");
  const x = addFormula("LEN(GET(chosen, 'name'))");
  chosen.assign("IF(size > 3, OBJ('Lamp'), chosen)");
  size.input = "5";
  expect(x.value).toBe(3);
});

// Unlike an action's formula, one typed as the variable's own input stays live although it reads
// itself, and so keeps the largest size seen. Loading the stored state brings 9 back to 7, after
// which 4 changes nothing and 8 wins.
it("follows others in the project's own formula that reads its variable, also from a stored value on", () => {
  const { library, loader } = project;
  const size = addVariable("size", "1");
  const best = addVariable("best", "0");
  best.input = "IF(size > best, size, best)";
  const sizes = (...inputs: number[]) =>
    inputs.map((input) => {
      size.input = input;
      return best.value;
    });
  expect(sizes(5, 2, 7, 3)).toEqual([5, 5, 7, 7]);
  const stored = { projectStates: [], ...library.getAdditionalInteractionConfigData() };
  library.generateBaseStateMap();
  sizes(9);
  library.loadSceneConfiguration(stored);
  loader.sigLoaded.emit();
  expect([best.value, ...sizes(4, 8)]).toEqual([7, 7, 8]);
});

// The inserted text must parse to the same value: a negative number gets brackets, a tiny one is
// written without an exponent, and a string that holds a double quote is put in backquotes.
it.each([
  ["3", "speed*2", "3*2", 6],
  ["-3", "10-speed", "10-(-3)", 13],
  ["1/10000000", "speed*10000000", "0.0000001*10000000", 1],
  ["[4, 5]", "LEN(speed)", "LEN([4, 5])", 2],
  [`'6" pipe'`, "LEN(speed)", 'LEN(`6" pipe`)', 7],
])("puts the value of a removed variable, %s, in its place", (value, formula, input, result) => {
  const speed = addVariable("speed", value);
  const x = addFormula(formula);
  // A move also takes the variable out of its place, but it will return, so formulas must keep its
  // name.
  project.library.variableLibrary.move(speed, null);
  expect(x.input).toBe(formula);
  project.library.variableLibrary.remove(speed);
  expect([x.input, x.value]).toEqual([input, expect.closeTo(result)]);
});

// The best price starts at 5 from the data set and rises to 9 when the cell is replaced.
it("follows a data set in a formula that reads its own variable", () => {
  const prices = new DataSet([[5]], 1, "prices");
  project.library.dataSetLibrary.add(prices);
  const best = addVariable("best", "0");
  best.input = "IF(prices['A1'] > best, prices['A1'], best)";
  prices.setData([[9]], 1);
  expect(best.value).toBe(9);
});

it("follows a data set's name", () => {
  const prices = new DataSet([["7"]], 1, "prices");
  const x = addFormula("prices[A1]");
  project.library.dataSetLibrary.add(prices);
  prices.setName("costs");
  expect(x.input).toBe("costs[A1]");
});

// The plain object must not gain expressions merely by being followed. The removed Box keeps its
// 0, where a formula still followed would become 6 once the variable exists.
it("creates no values, and lets go of removed objects", () => {
  const plain = project.add(new EmptyObject());
  const x = addFormula("late + 1");
  expect(plain.getExpressions()).toEqual([]);
  project.library.remove(project.get("Box"));
  addVariable("late", "5");
  expect(x.value).toBe(0);
});

// The loaded size of 4 plus the three letters of "Box" gives 7. Had the formula taken the size
// that was already there, it would be 103.
it("gives loaded formulas their owner, and the new names of variables that clash", async () => {
  addVariable("size", "4");
  addFormula("size + LEN(GET(SELF(), 'name'))");
  const archive = await project.pack();
  project = createProject();
  addVariable("size", "100");
  await project.import(archive, QeltImportType.WITH_ADDING_TO_LIBRARY);
  expect(project.get("Box").getPosition().x).toBe(7);
});

// The background's owners join the tracker only when loading has finished, so a project is
// imported first.
it("follows the formulas that place a background image", async () => {
  await project.import(await project.pack(), QeltImportType.WITH_ADDING_TO_LIBRARY);
  const shift = addVariable("shift", "1");
  const { offsetXExp } = project.library.rendererSettings.background.imageOptions.mapping;
  offsetXExp.input = "shift / 2";
  shift.input = "4";
  expect(offsetXExp.value).toBe(2);
});
