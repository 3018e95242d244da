/*
 * Checks that formulas resolve names in the scene their owner belongs to, and that picking a
 * suggestion edits the formula text correctly. The binding tests build two scenes that use the
 * same names with different values, so a formula bound to the wrong scene gives a wrong number.
 * The completion cases run typed text through the tokenizer, the scene's suggestions and the
 * output step, then compare both text and caret.
 */
import { describe, expect, it } from "vitest";
import { DataSet } from "../expressions/dataSet";
import { Expression } from "../expressions/expression";
import { ExpressionVector3 } from "../expressions/expressionVector3";
import { ExpressionInterpreter } from "../expressions/language/interpreter";
import { Variable } from "../expressions/variable";
import { TransformationState } from "../interactions/transitions/transformationState";
import { TextData } from "../ui/model/widgets/textData";
import { at, material, mesh, TestScene } from "./testing/testScene";

function openScene(): TestScene {
  // Two objects share the name "Door"; the lookups below expect the one at x = 7.
  const scene = new TestScene(at(7, mesh("Door", material("Oak"))), mesh("Door"));
  scene.variableLibrary.add(new Variable({ name: "width", input: "3" }));
  scene.dataSetLibrary.add(new DataSet([], 0, "Prices"));
  return scene;
}

describe("expression binding", () => {
  it("resolves names in the scene that the formula is in, as it is at that moment", () => {
    const [scene, other] = [openScene(), openScene()];
    const own = new Variable({ name: "own", input: "width" });
    scene.variableLibrary.add(own);
    // The same name now gives 3 in one scene and 9 in the other.
    Object.assign(other.variableLibrary.getAll()[0], { input: "9" });
    const evaluate = (input: string) => {
      own.input = input;
      return own.value;
    };
    expect(["width * 2", 'GET(OBJ("Door"), "position")', 'GET(MAT("Oak"), "name")'].map(evaluate)).toEqual([
      6,
      [7, 0, 0],
      "Oak",
    ]);
    // Added after the first evaluations, so a list of objects captured earlier would miss it.
    scene.add(at(2, mesh("Late")));
    expect(evaluate('GET(OBJ("Late"), "position")')).toEqual([2, 0, 0]);
    const moved = at(0, mesh("Moved"));
    scene.add(moved);
    // Set while the object is in the first scene, where width is 3. After the move it must read 9,
    // and the follower gets that 9 through the object's name.
    moved.position.x.input = "width";
    scene.remove(moved);
    other.add(moved);
    const follower = at(0, mesh("Follower"));
    follower.position.x.input = 'GET("Moved", "position")[0]';
    other.add(follower);
    expect([moved.getPosition().x, follower.getPosition().x]).toEqual([9, 9]);
  });

  it("gives each kind of owner the names of its scene, also where it makes its formulas later", () => {
    const scenes = [3, 4].map((width) => {
      const scene = new TestScene();
      const oak = material("Oak");
      const object = at(0, mesh("Door", oak));
      const text = new TextData();
      const state = new TransformationState();
      scene.add(object);
      scene.uiLibrary.add(text);
      scene.transformationStates.add(state);
      const action = scene.onClick("CAMERAS", { type: "CAMERA" });
      scene.variableLibrary.add(new Variable({ name: "width", input: String(width) }));
      return { scene, oak, object, text, state, action };
    });
    // All formulas in both scenes are set before any is read, so an interpreter shared between
    // scenes would show up in the results.
    for (const { object, oak, text, state, action, scene } of scenes) {
      object.position.x.input = "width";
      object.clone().position.x.interpret();
      oak.colorConfig.mapping.offsetXExp.input = "width";
      oak.globalMapping.offsetXExp.input = "width";
      text.settings.expression.input = "width + ''";
      // Without a duration this writes to a throwaway object, and the read below yields undefined,
      // which fails the comparison.
      Object.assign(action.additionalData.duration ?? {}, { input: "width" });
      // This vector is created after the state joined the scene, so binding at that moment can't
      // have reached it.
      state.setPosition(new ExpressionVector3({ inputs: ["width", "0", "0"] }));
      scene.rendererSettings.background.hdrOptions.intensityInput = "width";
    }
    // The intensity is expected to be a hundredth of its input: 3 reads as 0.03, and times 100
    // matches the other values.
    const read = ({ object, oak, text, state, action, scene }: (typeof scenes)[number]) => [
      object.getPosition().x,
      object.clone().position.x.interpret(),
      oak.colorConfig.mapping.offsetX,
      oak.globalMapping.offsetX,
      Number(text.settings.text),
      state.clone().eval().position.x,
      action.additionalData.duration?.interpret(),
      scene.rendererSettings.background.hdrOptions.intensity * 100,
    ];
    expect(scenes.map(read)).toEqual([new Array(8).fill(3), new Array(8).fill(4)]);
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
    // The last token starting before the caret: in "1 + wi| * 2" the caret is at 6 and "wi" starts
    // at 4. Empty input has none, hence 0.
    const startOffset = tokens.findLast(({ offset }) => offset < caretOffset)?.offset ?? 0;
    const data = openScene().expHelper.getLintData(new Expression({ input }), caretOffset);
    expect(data.refs.map(({ label }) => label)).toContain(activeItem);
    const { output, caretPos } = data.getOutput({ activeItem, tokens, caretOffset, startOffset });
    // Puts the marker back at the returned caret: "ROUND()" with caret 6 becomes "ROUND(|)".
    expect(`${output.slice(0, caretPos)}|${output.slice(caretPos)}`).toBe(expected);
  });
});
