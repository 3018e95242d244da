// biome-ignore-all lint/suspicious/noTemplateCurlyInString: formulas in the text of a 3D text

import { describe, expect, it, vi } from "vitest";
import { SCENE_LIMITS } from "../../core/limits/sceneBudget";
import { Box3, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { hasSampleFiles, readSampleFile } from "../../core/testing/sampleFiles";
import { Variable } from "../../expressions/variable";
import { countOpenEdges, getVolume, isFinitePerCorner } from "../../geometry/testing/measures";
import { TestScene } from "../../library/testing/testScene";
import { TestProject } from "../../loading/testing/testProject";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { QeltFont } from "../../ui/model/qeltFont";
import { createTestFont } from "./testing/testFont";
import { Text3D } from "./text3D";
import { type StoredTextSettings, Text3DSettings } from "./text3DSettings";

/**
 * Shared by the tests, so that the font is created once.
 */
const inter = createTestFont();

/**
 * The fixed id makes the instance ids below predictable. Stored settings that a test leaves out
 * keep their defaults.
 */
async function build(input: string, stored: StoredTextSettings = {}, font = inter): Promise<Text3D> {
  const text = new Text3D(new Text3DSettings().applySettings(stored, font), input, "id");
  await text.waitTillReady();
  return text;
}

/**
 * Reads the letters back from the first bake, whose children are the visible letters; blanks have
 * none. The pen is the letter's origin, and the box is measured with the letter's matrix applied.
 */
function getLetters(text: Text3D) {
  return text
    .createBakedGeometries({})[0]
    .children.map(({ name, vGeometry, matrix, instanceIdExtension }) => ({
      letter: name.slice(-1),
      id: instanceIdExtension,
      geometry: vGeometry!,
      pen: new Vector3().setFromMatrixPosition(matrix),
      box: vGeometry!.getBoundaryBox(new Box3(), matrix),
    }));
}

const spell = (text: Text3D) =>
  getLetters(text)
    .map(({ letter }) => letter)
    .join("");

it("evaluates formulas and stacks the lines from the last one up", async () => {
  const text = await build("A${1+1}\nB", { distanceY: 10, textAlign: "LEFT" });
  // The lower line comes first, so B precedes the letters of the line above it.
  const [b, a, two] = getLetters(text);
  const font = await inter.getPromiseFont();
  // Ids hold the line and the place in it. With the default font size of 50, a distance of 10 puts
  // the upper line at 60.
  expect([b, a, two].map(({ letter, id, pen }) => [letter, id, pen.z])).toEqual([
    ["B", "id:1;0", 0],
    ["A", "id:0;0", 60],
    ["2", "id:0;1", 60],
  ]);
  // 45 is the font size of 50 times the advance factor of 0.9.
  expect(two.pen.x - a.pen.x).toBeCloseTo((font.charToGlyph("A").advanceWidth! / font.unitsPerEm) * 45);
  // The default depth of 15 runs along -y, from 0 to -15.
  for (const { box } of [a, b])
    expect([box.min.x, box.min.y, box.max.y]).toEqual([0, -15, 0].map((value) => expect.closeTo(value)));
  // Render tasks come in the order of the bakes, with the object's id "id" in front of each
  // letter's id.
  expect(collectTasks(text).map((task) => task.geometryInstanceId)).toEqual([
    "idid:1;0",
    "idid:0;0",
    "idid:0;1",
  ]);
});

// Each measure is 0 when the text is aligned: the left edge, the sum of both edges, or the right
// edge.
it.each([
  ["LEFT", ({ min }: Box3) => min.x],
  ["CENTER", ({ min, max }: Box3) => min.x + max.x],
  ["RIGHT", ({ max }: Box3) => max.x],
] as const)("aligns %s, counting blanks", async (textAlign, measure) => {
  expect(measure((await build("AB", { textAlign })).getBBox(new Box3()))).toBeCloseTo(0);
  const padded = (await build("  AB  ", { textAlign })).getBBox(new Box3());
  // Blanks on both sides push the letters away from the edge they are aligned to, but cancel out
  // around the centre.
  expect(Math.abs(measure(padded)) > 20).toBe(textAlign !== "CENTER");
});

it("justifies a short line by widening its spaces", async () => {
  // The long lower line takes indices 0 to 7, and the three letters of the short line are 8 to 10.
  const letters = getLetters(await build("H H H\nHHHHHHHH", { textAlign: "JUSTIFY" })).map(({ box }) => box);
  expect(letters[8].min.x).toBeCloseTo(letters[0].min.x);
  expect(letters[10].max.x).toBeCloseTo(letters[7].max.x);
  // Both spaces grow by the same amount, so the middle letter stays halfway.
  expect(letters[9].min.x).toBeCloseTo((letters[8].min.x + letters[10].min.x) / 2);
});

// The expected letters start with the last line and lack blanks, so "hello" comes last in the
// third row. A formula that can't be read is replaced by an error text.
it.each([
  ["", 0, ""],
  ["\n\n", 0, ""],
  ["hello\nWORLD aB", 1, "worldAbHello"],
  ["aB", 2, "AB"],
  ["aB", 3, "ab"],
  ["${nothing(}", 0, "#InvalidExpression"],
])("spells %j in case %i", async (input, textHeight, letters) => {
  expect(spell(await build(input, { textHeight }))).toBe(letters);
});

// Inter is always tested, the other fonts only where the sample files are present. Fonts come from
// functions, so a skipped test reads no file.
describe.each<readonly [string, boolean, () => Promise<QeltFont>]>([
  ["Inter", true, async () => inter],
  ...["SedgwickAveDisplay-Regular.ttf", "EBGaramond12-Regular.otf"].map(
    (name) =>
      [name, hasSampleFiles, async () => new QeltFont(await readSampleFile(`fonts/${name}`))] as const,
  ),
])("letters of %s", (_, isAvailable, getFont) => {
  it
    .runIf(isAvailable)
    .each([
      { amount: 15 },
      { amount: -4 },
      { amount: 2, contourOffset: 0.6 },
      { amount: 2, contourOffset: -0.3 },
    ])("are closed solids with %j", async (stored) => {
    const font = await getFont();
    const input = "contourOffset" in stored ? "Bge8ü" : "ABDQRaegn48;&@%#éÅçñßø中";
    // At a depth of 1 the volume of a letter equals the area of its outline, which serves as the
    // measure for the solids.
    const [solids, plain] = [
      getLetters(await build(input, stored, font)),
      getLetters(await build(input, { amount: 1 }, font)),
    ];
    expect(solids.length).toBeGreaterThanOrEqual(input.length - 1);
    for (const [i, { letter, geometry }] of solids.entries()) {
      // A straight extrusion gives 1 at any depth: with an amount of -4, the volume is 4 times the
      // area and is divided by 4 again. A result above 0 also shows that the faces point outwards
      // when the amount is negative.
      const growth = getVolume(geometry) / Math.abs(stored.amount) / getVolume(plain[i].geometry);
      expect([letter, countOpenEdges(geometry), isFinitePerCorner(geometry), growth > 0]).toEqual([
        letter,
        0,
        true,
        true,
      ]);
      // Rounding to whole percents hides small errors: 1.004 counts as no growth. Adding 0 turns
      // -0 into 0, which toEqual would tell apart. A positive offset must grow the letter, and a
      // negative one must shrink it.
      expect([letter, Math.sign(Math.round(100 * (growth - 1))) + 0]).toEqual([
        letter,
        Math.sign(stored.contourOffset ?? 0),
      ]);
    }
  });
});

// Of the 8 million letters, the first 10,000 are kept.
it("cuts off a text of millions of letters", { timeout: 20_000 }, async () => {
  expect(getLetters(await build("ab".repeat(4e6)))).toHaveLength(10_000);
});

it("shares the letters that a scene may have among its texts", async () => {
  const scene = new TestScene();
  // Leaves room for 7 letters: the first text takes 4, so the second gets 3 of its 4.
  scene.letters.hold({}, SCENE_LIMITS.letters - 7);
  const [first, second] = [await build("aaaa"), await build("bbbb")];
  for (const text of [first, second]) scene.add(text);
  await second.waitTillReady();
  expect([spell(first), spell(second)]).toEqual(["aaaa", "bbb"]);
  scene.remove(first);
  first.settings.expressionInput = "aaaaa"; // takes no room from the scene that it has left
  // The removed text has given back its 4 places, so 7 of these 8 letters fit.
  second.settings.expressionInput = "cccccccc";
  await second.waitTillReady();
  expect(spell(second)).toBe("ccccccc");
});

it("draws the missing glyph for each whole character that the font lacks", async () => {
  // The selector, the joiners and the combining cedilla belong to the character before them. The
  // two emoji joined in the second line therefore count as one missing character.
  const text = await build("A\u{1F33F}\uFE0F\u2060 B\nC\u{1F468}\u200D\u{1F680}e\u0327");
  // No font maps U+FFFF to a character, so it yields the missing glyph, which is then recognised
  // by its number of faces.
  const missingGlyph = getLetters(await build("\uFFFF"))[0].geometry.getFacesLength();
  const isMissing = getLetters(text).map(({ geometry }) => geometry.getFacesLength() === missingGlyph);
  // The first three values belong to the second line, the last three to the first.
  expect(isMissing).toEqual([false, true, false, false, true, false]);
});

it("builds a long text with the finest curves in time", async () => {
  const start = performance.now();
  // createLetterGeometry caps the segments at 100. Uncapped, the time would grow with the square
  // of the points.
  await build("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789&@", { curveSegments: 10_000 });
  expect(performance.now() - start).toBeLessThan(60_000);
});

it("builds a letter again only when its mesh would differ", async () => {
  const text = await build("AAB");
  const [first, second] = getLetters(text);
  // Equal letters share one geometry object.
  expect(second.geometry).toBe(first.geometry);
  text.settings.expressionInput = "AC";
  // Neither the text nor the letter distance is part of LetterStyle, so the mesh of A can stay.
  text.settings.fontSettings.distanceX = 3;
  await text.waitTillReady();
  expect([spell(text), getLetters(text)[0].geometry === first.geometry]).toEqual(["AC", true]);

  text.settings.fontSettings.fontSize = 75;
  // Lets the change to 75 take effect first, so that the change to 100 meets a rebuild under way.
  // The result must be that of the last size, twice the default of 50.
  await Promise.resolve();
  text.settings.fontSettings.fontSize = 100;
  await text.waitTillReady();
  expect(getLetters(text)[0].box.max.z).toBeCloseTo(2 * first.box.max.z);
});

it("projects UVs onto copies of the letters", async () => {
  const text = await build("AA");
  const transform = {
    position: new Vector3(),
    orientation: new Quaternion(),
    scale: new Vector3(100, 100, 100),
  };
  // The projected UVs depend on where a letter stands, so the two can no longer share a mesh.
  text.setUV0Projection({ type: "box", align: "z", transform });
  await text.waitTillReady();
  const [first, second] = getLetters(text).map(({ geometry }) => [...geometry.uvs.values()][0]);
  expect(first).not.toEqual(second);
});

it("copies no more letters for a UV projection than the scene has room for", async () => {
  const [scene, text] = [new TestScene(), await build("AAA")];
  // Uses up the whole budget for copied faces. The letters must then stay visible and go on
  // sharing one mesh.
  scene.copiedFaces.hold({}, SCENE_LIMITS["copied faces"]);
  scene.add(text);
  text.setUV0Projection({ type: "box", align: "z" });
  await text.waitTillReady();
  const meshes = getLetters(text).map(({ geometry }) => geometry);
  expect([spell(text), new Set(meshes).size]).toEqual(["AAA", 1]);
});

it("keeps the front and back of a bevelled letter flat", async () => {
  const [{ geometry, box }] = getLetters(
    await build("o", { bevelSettings: { size: 1, segments: 3, thickness: 2 } }),
  );
  // The bevel adds its thickness of 2 at both ends of the default depth of 15, hence -17 to 2.
  expect([box.min.y, box.max.y, countOpenEdges(geometry)]).toEqual([
    expect.closeTo(-17),
    expect.closeTo(2),
    0,
  ]);
  // Picks the y components of the normals at the front, where y is about -17. All of them must be
  // exactly -1, which smoothing across the bevel would spoil.
  const front = geometry.normals!.filter((_, i) => i % 3 === 1 && geometry.vertices[i] < -16.9999);
  expect(new Set(front)).toEqual(new Set([-1]));
});

it("shows nothing with a damaged font, and only the font that was set last", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const text = new Text3D(new Text3DSettings().applySettings({}, inter));
  // Replaces the font before the text was first awaited, so letters of the earlier font must not
  // show up.
  text.settings.font = new QeltFont(new Blob(["\0\x01\0\0 no font"]));
  await text.waitTillReady();
  // The second argument of the first warning is the error itself.
  expect([collectTasks(text), String(warn.mock.calls[0][1])]).toEqual([
    [],
    "Error: Could not read font data",
  ]);
  warn.mockRestore();
  text.settings.font = inter;
  await text.waitTillReady();
  // No input was passed, so this is the default text.
  expect(spell(text)).toBe("Example");
});

it("keeps a baked scale through a rebuild, and clones with shared settings", async () => {
  const text = await build("H");
  const height = text.getBBox(new Box3()).max.z;
  text.applyMatrixOnSubObjects(new Matrix4().makeScale(2, 2, 2));
  const clone = text.clone();
  // The clone builds its own letters, and the scale must reach them through the copied additional
  // matrix.
  await clone.waitTillReady();
  expect(clone.settings).toBe(text.settings);
  for (const object of [text, clone]) expect(object.getBBox(new Box3()).max.z).toBeCloseTo(2 * height);
});

it("follows a variable after saving and loading", async () => {
  const project = new TestProject();
  project.library.variableLibrary.add(new Variable({ name: "count", input: "7" }));
  project.add(new Text3D(new Text3DSettings().applySettings({}, inter), "n${count}"), "Label");
  // Saves and reopens the project, so that the text has to find its variable in the loaded
  // library.
  const loaded = await TestProject.open(await project.pack());
  const text = loaded.get<Text3D>("Label");
  await text.waitTillReady();
  // The formula itself is stored, not its result, so the text can still follow the variable.
  expect([text.settings.expressionInput, spell(text)]).toEqual(["n${count}", "n7"]);
  loaded.library.variableLibrary.getAll()[0].input = "42";
  // Evaluates the formula again with the new value before the rebuild is awaited.
  text.settings.expression.interpret();
  await text.waitTillReady();
  expect(spell(text)).toBe("n42");
});
