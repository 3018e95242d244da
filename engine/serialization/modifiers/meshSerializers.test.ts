/*
 * Covers the mesh modifiers and the boolean operator, from single nodes up to whole projects that
 * are packed and opened again. The first group runs the same checks over a table of types. Where a
 * retired or unusual node is needed, a valid project is built and its node data is overwritten
 * while packing, so the rest of the archive stays consistent. Assertions mostly look at what is
 * written back, which shows reading and writing together.
 */
import { describe, expect, it } from "vitest";
import { TestProject } from "../../loading/testing/testProject";
import { Bevel } from "../../modifiers/bevel/bevel";
import { BooleanOperator } from "../../modifiers/mesh/boolean/booleanOperator";
import type { Symmetry } from "../../modifiers/mesh/symmetry/symmetry";
import type { Modifier } from "../../modifiers/modifier";
import { cubeAt, wrap } from "../../modifiers/testing/testModifiers";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { getSerializer, objectNode, readNode, writeNode } from "../testing/testNodes";

/**
 * Also what a newly made modifier writes, so it serves both as sample and as expected default.
 */
const meshCommon = { viewType: 3, smoothThreshold: 40 };
const read = <Kind extends Modifier>(type: string, settings: object) =>
  readNode<Kind>(objectNode(type, { settings }));

// The columns are the node type, the key of its nested record, the values of a new object, a
// changed set, and what an empty record reads as. The last differs from the defaults where a
// missing value means "off": "newImpl" is true on a new object but false when the key is absent. A
// missing number shows up as null.
describe.each([
  ["SUBDIVISION_SURFACE", "subdivisionSurfaceSettings", { level: 1 }, { level: 3 }, { level: null }],
  ["SMOOTH_NORMALS", "smoothNormalsSettings", { angle: 40 }, { angle: 25 }, { angle: null }],
  [
    "BEVEL",
    "bevelSettings",
    { amount: 1, segments: 1, selectionAngle: 100, limits: true },
    { amount: 2.5, segments: 30, selectionAngle: 170, limits: false },
    { amount: 1, segments: 1, selectionAngle: 100, limits: true },
  ],
  [
    "SYMMETRY",
    "symmetrySettings",
    { axis: "x", cutAndMerge: false },
    { axis: "z", cutAndMerge: true },
    { axis: "x", cutAndMerge: false },
  ],
  [
    "SIMPLIFY",
    "simplifySettings",
    { value: 0.5, weldPoints: false, newImpl: true },
    { value: 0.2, weldPoints: true, newImpl: false },
    { value: null, weldPoints: false, newImpl: false },
  ],
])("%s", (type, key, defaults, changed, missing) => {
  it("stores its settings, and reads what a node lacks", () => {
    const { settings } = writeNode(getSerializer(type).makeInstance("id")).node;
    // Compares entries instead of an object so that the order of keys counts. The slice drops what
    // may follow, such as the matrix of a symmetry.
    expect(Object.entries(settings).slice(0, 3)).toEqual([
      ["meshCommon", meshCommon],
      ["settingsId", expect.any(String)],
      [key, defaults],
    ]);
    const stored = { meshCommon, settingsId: "shared", [key]: changed };
    // The mesh record here has no "viewType", and its threshold of 5 is not kept: both values come
    // back as 3 and 40.
    expect(
      writeNode(read(type, { ...stored, meshCommon: { smoothThreshold: 5 } })).node.settings,
    ).toMatchObject(stored);
    // An empty nested record is accepted, while a node without the record is refused below.
    expect(writeNode(read(type, { [key]: {} })).node.settings[key]).toEqual(missing);
    expect(() => read(type, {})).toThrow(`Missing "${key}"`);
  });
});

it("limits a stored level, and reads a mirror plane with an unknown axis", () => {
  const surface = read("SUBDIVISION_SURFACE", { subdivisionSurfaceSettings: { level: 1e9 } });
  expect(surface.settings).toHaveProperty("level", 5);
  const helperMatrix = [400, 0, 0, 0, 0, 400, 0, 0, 0, 0, 400, 0, 1, 2, 3, 1];
  // The unknown axis "w" falls back to "x" without stopping the rest of the node: the matrix, with
  // its scale of 400 and position (1, 2, 3), must survive.
  const symmetry = read<Symmetry>("SYMMETRY", { symmetrySettings: { axis: "w" }, helperMatrix });
  expect(writeNode(symmetry).node.settings).toMatchObject({ symmetrySettings: { axis: "x" }, helperMatrix });
});

it("keeps a modifier and its clone on one settings object", async () => {
  const project = new TestProject();
  project.add(project.add(wrap(new Bevel(), cubeAt(10)), "First").clone(), "Second");
  const opened = await TestProject.open(await project.pack());
  // toBe asks for the very same object; two equal copies would fail.
  expect(opened.get("First").settings).toBe(opened.get("Second").settings);
});

it("reads a retired line object that was subdivided as a subdivision surface around its mesh", async () => {
  const project = new TestProject();
  const { databaseId } = project.add(cubeAt(2));
  const archive = await project.pack(({ nodes }) => {
    const { data } = nodes.find(({ id }) => id === databaseId)!;
    // Turns the saved cube's node into the retired type while its mesh data stays in the archive.
    Object.assign(data, { type: "LINE_OBJECT", settings: { isSubdivided: true } });
  });
  const [surface] = (await TestProject.open(archive)).library.getAll();
  // The surface takes over the stored id, and the mesh becomes its child.
  expect([surface.type, surface.databaseId, surface.children[0].type]).toEqual([
    "SUBDIVISION_SURFACE",
    databaseId,
    "BUFFER_OBJECT",
  ]);
  expect(surface.getStats()[2]).toBe(48);
});

describe("booleans", () => {
  // Saves a real operator with children A, B and C, then replaces the type and settings in its
  // node. With dropChild, the child indices become [0, 2], which leaves out B.
  async function open(type: string, settings: object, dropChild = false): Promise<BooleanOperator> {
    const project = new TestProject();
    const operator = project.add(new BooleanOperator(), "Operator");
    for (const name of ["A", "B", "C"]) project.add(cubeAt(1), name, operator);
    const archive = await project.pack(({ nodes }) => {
      Object.assign(nodes.find(({ id }) => id === operator.databaseId)!.data, { type, settings });
      if (dropChild)
        Object.assign(nodes.find(({ id }) => id === operator.databaseId)!.data, {
          childrenDependencyIndices: [0, 2],
        });
    });
    return (await TestProject.open(archive)).get("Operator");
  }

  // Gives the type, the child names in order as one string, and the written settings.
  const describeOperator = (operator: BooleanOperator) => {
    const { type, settings } = writeNode(operator).node;
    return [type, operator.children.map(({ name }) => name).join(""), settings];
  };

  // The third column is the order of the children after loading and the fourth the numbers written
  // back. Unknown entries such as 7 and null become 0, and children past the end of a short list
  // become 2. Nodes without a version, or with version 0, come back reversed and with one
  // operation for all.
  it.each([
    [
      "BOOLEAN_OPERATOR",
      { version: 1, booleanOperators: [3, 7, null], separateByMaterial: true },
      "ABC",
      [3, 0, 0],
    ],
    ["BOOLEAN_OPERATOR", { version: 1, booleanOperators: [1] }, "ABC", [1, 2, 2]],
    ["BOOLEAN_OPERATOR", {}, "CBA", [2, 2, 2]],
    ["BOOLEAN_UNION", {}, "CBA", [0, 0, 0]],
    ["BOOLEAN_INTERSECT", { version: 0 }, "CBA", [1, 1, 1]],
    ["BOOLEAN_SUBTRACT", {}, "CBA", [2, 2, 2]],
  ])("reads a %s with %j", async (type, settings, order, booleanOperators) => {
    // Only the first row has this key, with the value true; the others must read as false.
    const separateByMaterial = "separateByMaterial" in settings;
    expect(describeOperator(await open(type, settings))).toEqual([
      "BOOLEAN_OPERATOR",
      order,
      { meshCommon, version: 1, booleanOperators, separateByMaterial },
    ]);
  });

  it("stops waiting for a child that never comes", async () => {
    const operator = await open("BOOLEAN_UNION", {}, true);
    await operator.waitTillReady();
    operator.setChild(cubeAt(1));
    // The two children that did load have the type's default, while the cube added afterwards gets
    // A_MINUS_B: the default is for reading only.
    expect([operator.children[0].name, ...operator.operatorTypeMap.values()]).toEqual([
      "C",
      "UNION",
      "UNION",
      "A_MINUS_B",
    ]);
  });

  it("writes the operations of the children that a partial save lists", async () => {
    const operator = await open("BOOLEAN_OPERATOR", { version: 1, booleanOperators: [0, 1, 3] });
    // Lists B and C alone, so the operation 0 of A must not appear.
    const listed = operator.children.slice(1).map(({ databaseId }) => databaseId);
    const { node } = getSerializer(operator.type).serialize(
      new FileStatisticsTracker(),
      operator,
      false,
      undefined,
      listed,
    );
    expect(node.settings).toHaveProperty("booleanOperators", [1, 3]);
  });
});
