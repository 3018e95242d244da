/*
 * Checks how expressions find named things in a scene and how a completion rewrites the typed
 * text. Each test builds its own scene through one helper, and making a scene also rebinds
 * evaluation to it, so the order in which scenes are made decides the results.
 */
import { describe, expect, it } from "vitest";
import { DataSet } from "../../expressions/dataSet";
import { Expression } from "../../expressions/expression";
import { ExpressionInterpreter } from "../../expressions/language/interpreter";
import { Variable } from "../../expressions/variable";
import { at, material, mesh, TestScene } from "../testing/testScene";

function openScene(): TestScene {
  // Two objects share the name "Door". The position expected below is that of the first, [7, 0,
  // 0], so their order here matters.
  const scene = new TestScene(at(7, mesh("Door", material("Oak"))), mesh("Door"));
  scene.variableLibrary.add(new Variable({ name: "width", input: "3" }));
  scene.dataSetLibrary.add(new DataSet([], 0, "Prices"));
  return scene;
}

describe("expression binding", () => {
  it("resolves names against the library that was made last, as it is at that moment", () => {
    const evaluate = (input: string) => new Expression({ input }).interpret();
    const scene = openScene();
    expect(["width * 2", 'GET(OBJ("Door"), "position")', 'GET(MAT("Oak"), "name")'].map(evaluate)).toEqual([
      6,
      [7, 0, 0],
      "Oak",
    ]);
    scene.add(at(2, mesh("Late")));
    expect(evaluate('GET(OBJ("Late"), "position")')).toEqual([2, 0, 0]);
    // This scene is never named again; making it is enough to move the binding, so "width" gives 9
    // and no longer 3.
    new TestScene().variableLibrary.add(new Variable({ name: "width", input: "9" }));
    expect(evaluate("width")).toBe(9);
  });

  // "|" is the caret.
  it.each([
    ["wi|", "width", "width|"],
    ["1 + wi| * 2", "width", "1 + width| * 2"],
    ["|", "prices", 'prices["|"]'],
    ["RO|", "ROUND", "ROUND(|)"],
    ["RO|(1, 2)", "ROUND", "ROUND|(1, 2)"],
    ['OBJ("D|")', '"Door"', 'OBJ("Door")|'],
    ['GET(OBJ("|"))', '"Door"', 'GET(OBJ("Door"),|)'],
  ])("completes %s with %s to %s", (typed, activeItem, expected) => {
    const [caretOffset, input] = [typed.indexOf("|"), typed.replace("|", "")];
    const tokens = ExpressionInterpreter.tokenize(input, { allowWhiteSpace: true });
    // The token being completed is the last one that begins before the caret. In "1 + wi| * 2" the
    // caret is at 6 and "wi" begins at 4, so 4 is passed on. Empty input has no tokens and gives
    // 0.
    const startOffset = tokens.findLast(({ offset }) => offset < caretOffset)?.offset ?? 0;
    const data = openScene().expHelper.getLintData(new Expression({ input }), caretOffset);
    expect(data.refs.map(({ label }) => label)).toContain(activeItem);
    const { output, caretPos } = data.getOutput({ activeItem, tokens, caretOffset, startOffset });
    expect(`${output.slice(0, caretPos)}|${output.slice(caretPos)}`).toBe(expected);
  });
});
