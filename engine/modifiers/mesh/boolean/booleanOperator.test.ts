/*
 * Checks the boolean operator from its volumes and materials down to its handling of bad input and
 * of a module that fails or isn't loaded. Most tests wrap a few cubes whose overlaps are easy to
 * work out, collect tasks or bake meshes to trigger the evaluation, and compare the volume. The
 * last child is the base, and those before it are operands. The tests share one loaded module,
 * which some of them replace by spies.
 */
import { afterEach, beforeAll, expect, it, vi } from "vitest";
import { Vector3 } from "../../../core/math";
import { createCylinder } from "../../../geometry/builders/cylinder";
import { createSphere } from "../../../geometry/builders/sphere";
import { getBounds, getTriangles, getVolume } from "../../../geometry/testing/measures";
import { makeSquare } from "../../../geometry/testing/testGeometries";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { EmptyObject } from "../../../scene/groups/emptyObject";
import type { Plugin, PluginError } from "../../../scene/plugin/plugin";
import { recordChanges } from "../../../scene/testing/testObjects";
import { collectTasks } from "../../../scene/testing/testRenderScene";
import { bakeMeshes, cubeAt, getSolidVolume, meshAt, wrap } from "../../testing/testModifiers";
import { normalizeBooleanError } from "./booleanErrors";
import { WebAssemblyModuleBoolean } from "./booleanModule";
import { BooleanOperator } from "./booleanOperator";
import { BOOL_OPS } from "./boolOps";
import { validateBooleanInput } from "./validateBooleanInput";

// Collecting and baking are synchronous, so the module must be there before the first test. The
// `void` keeps the hook from returning it, as vitest takes a returned function for a teardown.
beforeAll(async () => void (await WebAssemblyModuleBoolean.get()));
// The spies sit on the shared module and its holder, so a leftover one would break the tests that
// follow.
afterEach(() => vi.restoreAllMocks());

const volumeOf = (object: Plugin) => bakeMeshes(object).reduce((sum, mesh) => sum + getVolume(mesh), 0);

function recordErrors(object: Plugin): PluginError[] {
  const errors: PluginError[] = [];
  object.sigError?.connect((error) => errors.push(error));
  return errors;
}

// The cubes of 8 and 64 overlap in a unit cube at one corner. The union is thus 64 + 8 - 1 = 71,
// and the differences are 64 - 1 and 8 - 1.
it.each([
  [BOOL_OPS.UNION, 64 + 8 - 1],
  [BOOL_OPS.INTERSECTION, 1],
  [BOOL_OPS.A_MINUS_B, 63],
  [BOOL_OPS.B_MINUS_A, 7],
])("%s of two cubes has a volume of %i, and normals that face out", async (operation, volume) => {
  const operand = cubeAt(2, [2, 2, 2]);
  // Mirrors the cube onto itself: it fills the same space, but the winding of its triangles is
  // reversed, which must not turn the result inside out.
  operand.setScale(new Vector3(-1, 1, 1));
  const operator = wrap(new BooleanOperator(), [operand, cubeAt(4)]);
  operator.operatorTypeMap.set(operand, operation);
  // Baking a clone also shows that the operation chosen for a child survives cloning.
  const [mesh] = bakeMeshes(operator.clone());
  expect(await getSolidVolume(mesh)).toBeCloseTo(volume, 4);
  // One entry per polygon. The union has 6 faces of each cube, whole or notched. A difference has
  // the 6 faces of the cube that is cut and 3 for the dent.
  expect(mesh.triangulations).toHaveLength(
    { UNION: 12, INTERSECTION: 6, A_MINUS_B: 9, B_MINUS_A: 9 }[operation],
  );
  getTriangles(mesh).forEach(([a, b, c], i) => {
    const normal = b.sub(a).cross(c.sub(a)).normalize();
    // There are 9 normal values per triangle, so this reads its first corner's normal and compares
    // it with the one that the winding gives.
    expect(normal.dot(new Vector3().fromArray(mesh.normals!, 9 * i))).toBeCloseTo(1);
  });
});

it("drills a sphere, whose ring has the volume of the formula", () => {
  const drill = createCylinder({
    radiusTop: 3,
    radiusBottom: 3,
    height: 30,
    radiusSegments: 128,
    closeEnds: true,
  });
  const sphere = createSphere({ radius: 5, widthSegments: 128, heightSegments: 64 });
  sphere.vertexIndices = sphere.getIndicesFromNgons(); // closed by its positions only
  // Centres the drill on the sphere along z, so that it sticks out at both ends.
  const centered = -drill.getBoundaryBox().getCenter(new Vector3()).z;
  const operator = wrap(new BooleanOperator(), [meshAt(drill, [0, 0, centered]), meshAt(sphere)]);
  // A hole of radius 3 through a sphere of radius 5 leaves a ring 2 * sqrt(25 - 9) = 8 high, with
  // the volume pi * 8^3 / 6. The meshes have flat facets, so only the ratio is compared, to within
  // 0.005.
  expect(volumeOf(operator) / ((Math.PI * 8 ** 3) / 6)).toBeCloseTo(1, 2);
});

it("takes the last visible child as the base, and the others from back to front", () => {
  const [a, b, c] = [cubeAt(1), cubeAt(2), cubeAt(4)];
  const operator = wrap(new BooleanOperator(), [a, b, c]);
  operator.refreshChildrenOperator(a.databaseId, "Union");
  operator.refreshChildrenOperator(b.databaseId, "Other");
  expect([a, b, operator].map(({ databaseId }) => operator.getOperatorOfChild(databaseId))).toEqual([
    "UNION",
    "A_MINUS_B",
    null,
  ]);
  // Each volume is taken before the next child is hidden. First 64 - 8 + 1 = 57, which needs b cut
  // before a is added: the other order would give 56. Without c the base is b, and a adds nothing
  // inside it. With nothing visible the former result, 1, stays.
  const volumes = [c, b, a, null].map((hidden) => {
    const volume = volumeOf(operator);
    hidden?.setVisible(false);
    return volume;
  });
  expect(volumes).toEqual([57, 8, 1, 1].map((volume) => expect.closeTo(volume)));
});

it("gives cut surfaces the material of what was cut or, separated, of what cut them", () => {
  const [left, right, cutter] = [cubeAt(2, [-2, 0, 0]), cubeAt(2, [2, 0, 0]), cubeAt(4, [0, 0, 2])];
  const operator = wrap(new BooleanOperator(), [cutter, wrap(new EmptyObject(), [left, right])]);
  const describeTasks = () =>
    collectTasks(operator).map((task) => [task.geometryInstanceId, task.facesMaterial?.databaseId]);
  const expected = [left, right, cutter].map((object, i) => [
    `${object.databaseId}:${i}`,
    object.getActiveMaterial()?.databaseId,
  ]);
  // The base group has two objects, hence two meshes in their own materials. Separating adds a
  // third, made of the surfaces that the cutter left.
  expect(describeTasks()).toEqual(expected.slice(0, 2));
  operator.settings.separateByMaterial = true;
  expect(describeTasks()).toEqual(expected);
  // The cutter takes 1 x 2 x 1 from each cube, which leaves 2 * (8 - 2).
  expect(volumeOf(operator)).toBeCloseTo(12);
});

it("keeps the former result for input that it can't combine", () => {
  const operator = wrap(new BooleanOperator(), [cubeAt(1), cubeAt(2)]);
  const [{ geometry }] = collectTasks(operator);
  // Has over 100,000 triangles, more than `validateBooleanInput` accepts.
  const huge = meshAt(createSphere({ radius: 1, widthSegments: 320, heightSegments: 160 }));
  for (const child of [new EmptyObject(), meshAt(new QeltBufferGeometry()), huge]) {
    operator.setChild(child, operator.children[0]);
    // The second frame shows that the former geometry also stays when nothing has changed since
    // the refusal.
    for (const _frame of [1, 2]) expect(collectTasks(operator)[0].geometry).toBe(geometry);
    operator.unsetChildren([child]);
  }
});

it("reports a failure of the module once, and keeps the former result", async () => {
  const operator = wrap(new BooleanOperator(), [cubeAt(1), cubeAt(2)]);
  const errors = recordErrors(operator);
  const [{ geometry }] = collectTasks(operator);
  vi.spyOn(await WebAssemblyModuleBoolean.get(), "evalBoolean").mockImplementation(() => {
    throw new WebAssembly.RuntimeError("unreachable");
  });
  operator.setChild(cubeAt(3));
  // The module throws at each call, so a retry in the second frame would record a second error.
  for (const _frame of [1, 2]) expect(collectTasks(operator)[0].geometry).toBe(geometry);
  expect(errors).toMatchObject([{ text: "Boolean was unable to generate a new object." }]);
});

// The last two columns are the volume of the closed meshes and the number of sheets left in the
// result. A sheet stays if it belongs to the base or is to be added, and vanishes as a cutter. In
// the third case the cubes overlap in a unit cube, so 8 - 1 = 7 remains.
it.each<[string, BOOL_OPS, (sheet: Plugin, cube: Plugin) => Plugin[], number, number]>([
  ["an open base", BOOL_OPS.A_MINUS_B, (sheet) => [cubeAt(1), sheet], 0, 1],
  ["a cube to add to an open base", BOOL_OPS.UNION, (sheet, cube) => [cube, sheet], 8, 1],
  [
    "a sheet beside a cube in the base",
    BOOL_OPS.A_MINUS_B,
    (sheet, cube) => [cubeAt(2, [1, 1, 1]), wrap(new EmptyObject(), [sheet, cube])],
    7,
    1,
  ],
  ["a sheet to subtract", BOOL_OPS.A_MINUS_B, (sheet, cube) => [sheet, cube], 8, 0],
  ["a sheet to intersect with", BOOL_OPS.INTERSECTION, (sheet, cube) => [sheet, cube], 8, 0],
  ["a sheet to add", BOOL_OPS.UNION, (sheet, cube) => [sheet, cube], 8, 1],
])("combines what is closed, and says what isn't: %s", (_name, operation, arrange, volume, sheets) => {
  const logged = vi.spyOn(console, "warn").mockReturnValue();
  const sheet = meshAt(makeSquare(), [5, 0, 0]);
  sheet.setName("Sheet");
  const operator = wrap(new BooleanOperator(), arrange(sheet, cubeAt(2)));
  operator.refreshChildrenOperator(
    operator.children[0].databaseId,
    { UNION: "Union", INTERSECTION: "Intersection" }[operation as string] ?? "Subtract",
  );
  const meshes = bakeMeshes(operator);
  // The square has two triangles and a cube has more, which tells the sheet from the solids.
  const open = meshes.filter((mesh) => mesh.getFacesLength() === 2);
  expect(open.map(getBounds)).toEqual(Array(sheets).fill([5, 0, 0, 6, 1, 0]));
  const closed = meshes.filter((mesh) => !open.includes(mesh));
  expect(closed.reduce((sum, mesh) => sum + getVolume(mesh), 0)).toBeCloseTo(volume);
  // Hiding a child forces a second evaluation. Where the sheet is still visible it is met again,
  // yet the log must hold a single warning.
  operator.children[0].setVisible(false);
  expect(bakeMeshes(operator).length).toBeGreaterThan(0);
  expect(logged.mock.calls).toEqual([
    ["Boolean:", 'The mesh "Sheet" isn\'t closed: it neither cuts nor is cut.'],
  ]);
});

// The limit applies to base and operands together: 60,000 + 40,000 pass, and one more doesn't. The
// stubs carry only the vertices, 9 values per triangle. A leaf without triangles, an empty list
// and a missing list are separate faults.
it("accepts exactly 100,000 triangles", () => {
  const leaves = (triangles: number) => {
    const vGeometry = Object.assign(new QeltBufferGeometry(), { vertices: new Float32Array(9 * triangles) });
    return [{ original: { vGeometry } }] as never;
  };
  const faults = [leaves(40_000), leaves(40_001), leaves(0), [], undefined].map((geometries) =>
    validateBooleanInput(leaves(60_000), [{ geometries }]),
  );
  expect(faults).toEqual([null, "too-large", "zero-triangles", "empty-geometry", "missing-geometry"]);
});

it("asks for the module once, and after a failure again with the next change", async () => {
  const module = await WebAssemblyModuleBoolean.get();
  // These three spies make the loaded module look absent, and its loading fail.
  const getSync = vi.spyOn(WebAssemblyModuleBoolean, "getSync").mockReturnValue(null);
  vi.spyOn(WebAssemblyModuleBoolean, "isReady").mockReturnValue(false);
  const get = vi.spyOn(WebAssemblyModuleBoolean, "get").mockRejectedValue(new Error("offline"));
  const operator = wrap(new BooleanOperator(), cubeAt(2));
  const [errors, changes] = [recordErrors(operator), recordChanges(operator)];
  for (const _frame of [1, 2]) expect(collectTasks(operator)).toEqual([]);
  await operator.waitTillReady();
  // Two frames led to one request and one error, and the failure emitted no change, which could
  // have started another attempt.
  expect([get.mock.calls.length, errors.length, changes()]).toEqual([1, 1, []]);

  get.mockResolvedValue(module);
  // The new cube comes last and so becomes the base. The cube of 2 is subtracted by default: 64 -
  // 8 = 56.
  operator.setChild(cubeAt(4));
  collectTasks(operator);
  // Comes after the collecting, which therefore still finds no module and has to ask for it. The
  // result then appears only once that promise has settled, hence the poll.
  getSync.mockReturnValue(module);
  await expect.poll(() => volumeOf(operator)).toBeCloseTo(56);
});

// The columns after the thrown value are name, message and type. A trap without a message counts
// as unreachable. A `RangeError` is a crash only if it is about the call stack or says nothing,
// and other errors pass through without a type, even if their text contains "unreachable".
it.each([
  [new Error(" Unreachable "), "RuntimeError", "RuntimeError: unreachable", "WasmUnreachable"],
  [new WebAssembly.RuntimeError(""), "RuntimeError", "RuntimeError: unreachable", "WasmUnreachable"],
  [new WebAssembly.RuntimeError("out of bounds"), "RuntimeError", "out of bounds", "BooleanCsgFail"],
  [new RangeError(""), "RangeError", "Boolean CSG failed", "BooleanCsgFail"],
  [new RangeError("Invalid length"), "RangeError", "Invalid length", undefined],
  [new TypeError("unreachable host"), "TypeError", "unreachable host", undefined],
  [42, "Error", "42", undefined],
])("normalizes the error %s", (thrown, ...expected) => {
  const { name, message, type } = normalizeBooleanError(thrown);
  expect([name, message, type]).toEqual(expected);
});
