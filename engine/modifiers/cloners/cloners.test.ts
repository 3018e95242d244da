/*
 * Checks cloners and their settings through what a scene would draw: the helpers collect render
 * tasks and reduce their world matrices to rounded strings, so that a whole layout compares as a
 * list. Expected lists therefore depend on the drawing order too. Baked leaves are compared with
 * the drawn meshes where both must agree. The last tests push counts past the limits and spy on
 * `console.error` to count the messages.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { rounded } from "../../geometry/testing/measures";
import { makeCubeMesh } from "../../geometry/testing/testMeshes";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { EmptyObject } from "../../scene/groups/emptyObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { decomposeTransform } from "../decomposeTransform";
import { Twist } from "../deformers/twist";
import { Symmetry } from "../mesh/symmetry/symmetry";
import { bakeLeaves, cubeAt, getObjectBounds, meshAt, wrap } from "../testing/testModifiers";
import { MAX_CLONED_PIECES } from "./cloner";
import { getRotationFromDegrees } from "./getRotationFromDegrees";
import { GridCloner, GridClonerSettings } from "./gridCloner";
import { LinearCloner, LinearClonerSettings } from "./linearCloner";
import { ObjectCloner } from "./objectCloner";
import { RadialCloner, RadialClonerSettings } from "./radialCloner";
import { Randomize } from "./randomize";

const vec = (x: number, y: number, z: number) => new Vector3(x, y, z);
const getTransforms = (object: Plugin) =>
  collectTasks(object).map((task) => decomposeTransform(task.worldMatrix));
const getPlaces = (object: Plugin) =>
  getTransforms(object).map(({ position }) => rounded(position).join(" "));
/**
 * Only y is read, so these tests say nothing about uneven scales.
 */
const getScales = (object: Plugin) => getTransforms(object).map(({ scale }) => rounded([scale.y], 6)[0]);
/** Where an axis of each clone points. */
const getAxes = (object: Plugin, axis = vec(1, 0, 0)) =>
  getTransforms(object).map(({ orientation }) =>
    rounded(axis.clone().applyQuaternion(orientation)).join(" "),
  );
const getIds = (object: Plugin) => collectTasks(object).map(({ geometryInstanceId }) => geometryInstanceId);
const suffixed = (object: Plugin, ...suffixes: string[]) =>
  suffixes.map((suffix) => object.databaseId + suffix);

describe("a linear cloner", () => {
  const row = (settings: Partial<LinearClonerSettings>) =>
    wrap(new LinearCloner(), cubeAt(2, [10, 0, 0]), settings);

  // As steps, the offset 200 puts clones at 10, 210 and 410; as a total it is shared among 3 - 1
  // steps of 100. A turn of 90 degrees applies to the first offset already, so the row goes 200
  // along y and then 200 back along x. The loop runs while i < startOffset + count: a count of 1.5
  // gives two clones, and an offset of -1 leaves two of three, because i starts at 0.
  it.each<[Partial<LinearClonerSettings>, string[]]>([
    [{}, ["10 0 0", "210 0 0", "410 0 0"]],
    [{ parameterMode: "endPoint" }, ["10 0 0", "110 0 0", "210 0 0"]],
    [{ parameterMode: "endPoint", count: 1 }, ["10 0 0"]],
    [{ stepRotatePosition: vec(0, 0, 90) }, ["10 0 0", "10 200 0", "-190 200 0"]],
    [{ stepRotate: vec(0, 0, 90), count: 1.5 }, ["10 0 0", "210 0 0"]],
    [{ startOffset: 1 }, ["210 0 0", "410 0 0", "610 0 0"]],
    [{ startOffset: -1 }, ["10 0 0", "210 0 0"]],
    [{ count: -2 }, []],
  ])("places clones with %j", (settings, places) => {
    expect(getPlaces(row(settings))).toEqual(places);
  });

  // The child is turned about x first, which leaves its x axis in place, so the step's turn about
  // z shows directly. With the two rotations multiplied the other way round, the second axis would
  // be "0 0 1". Scales are 1 + i * (0.5 - 1), which gives 1, 0.5 and 0.
  it("turns clones about its own axes, and scales them by sums down to nothing", () => {
    const turned = row({ stepRotate: vec(0, 0, 90) });
    turned.children[0].setOrientation(getRotationFromDegrees(vec(90, 0, 0)));
    expect(getAxes(turned)).toEqual(["1 0 0", "0 1 0", "-1 0 0"]);
    const shrinking = row({ stepScale: vec(0.5, 0.5, 0.5) });
    expect(getScales(shrinking)).toEqual([1, 0.5, 0]);
    // A second cloner around the row must carry the zero scale through unchanged.
    expect(getScales(wrap(new LinearCloner(), shrinking, { count: 1 }))).toEqual([1, 0.5, 0]);
  });

  it("draws, lists and bakes the meshes of a group under the same ids", () => {
    const [a, b] = [cubeAt(2), cubeAt(2, [0, 5, 0])];
    const cloner = wrap(new LinearCloner(), wrap(new EmptyObject(), [a, b]), { count: 2, startOffset: 1 });
    const ids = new Set<string>();
    cloner.collectGeometryInstanceIds(ids);
    // Drawing lists all clones of `a` before those of `b`, while baking below goes clone by clone.
    // The suffixes count from 0 although the first clone is already one step away.
    expect(getIds(cloner)).toEqual([...suffixed(a, ":0", ":1"), ...suffixed(b, ":0", ":1")]);
    expect([...ids]).toEqual(getIds(cloner));
    expect(bakeLeaves(cloner).map(({ original }) => original.getGeometryInstanceId())).toEqual(
      [":0", ":1"].flatMap((suffix) => [a.databaseId + suffix, b.databaseId + suffix]),
    );
    // The clones stand at x = 200 and 400, and each cube reaches 1 to either side. In y, the cube
    // at 5 ends at 6.
    expect(getObjectBounds(cloner)).toEqual([199, -1, -1, 401, 6, 1]);
    // The second clone draws the child's own geometry object, not a copy.
    expect(collectTasks(cloner)[1].geometry).toBe(a.geometry);
  });
});

it("converts settings between steps and totals with one change", () => {
  const linear = Object.assign(new LinearClonerSettings(), { stepScale: vec(1.5, 1, 1) });
  const onChange = vi.fn();
  linear.sigChange.connect(onChange);
  linear.setParameterMode("endPoint");
  // Repeating the mode must do nothing, or the offset would be multiplied a second time.
  linear.setParameterMode("endPoint");
  // Over two steps the offset 200 becomes 400. For the scale only the part above 1 is multiplied:
  // 0.5 * 2 + 1 = 2.
  expect([linear.stepOffset.x, linear.stepScale.x, onChange.mock.calls.length]).toEqual([400, 2, 1]);
  linear.parameterMode = "endPoint";
  // The conversion works on a clone, so the settings keep their 400 and emit nothing for it. The
  // second change counted below comes from the plain assignment, which emits even though the mode
  // is the same.
  expect([linear.convertToPerStepSettings().stepOffset.x, linear.stepOffset.x]).toEqual([200, 400]);
  expect(onChange).toHaveBeenCalledTimes(2);

  const radial = Object.assign(new RadialClonerSettings(), { parameterMode: "perStep", angle: 120 });
  radial.setParameterMode("endPoint");
  expect([radial.angle, radial.convertToPerStepSettings().angle]).toEqual([240, 80]);

  const grid = new GridClonerSettings();
  grid.setParameterMode("endPoint");
  // Each axis has three layers, hence two steps of 200.
  expect(grid.stepOffset).toEqual(vec(400, 400, 400));
});

describe("a radial cloner", () => {
  const ring = (settings: Partial<RadialClonerSettings>) =>
    wrap(new RadialCloner(), cubeAt(2, [10, 0, 5]), settings);

  // Three clones over the full turn are 120 degrees apart: 10 * cos 120° = -5 and 10 * sin 120° =
  // 8.66. Without `keepPositions` the child's own place is ignored and the radius is 100. The
  // start offset moves the clones only in that case: 45 changes nothing in the first row, while 90
  // puts the single clone at "0 100 0". In YZ the ring starts on y and goes towards z, in XZ it
  // starts on z and goes towards x.
  it.each<[Partial<RadialClonerSettings>, string[]]>([
    [{ startOffset: 45 }, ["10 0 5", "-5 8.66 5", "-5 -8.66 5"]],
    [{ keepPositions: false }, ["100 0 0", "-50 86.603 0", "-50 -86.603 0"]],
    [{ keepPositions: false, plane: "YZ", count: 2, angle: 180 }, ["0 100 0", "0 0 100"]],
    [{ keepPositions: false, plane: "XZ", count: 2, angle: 180 }, ["0 0 100", "100 0 0"]],
    [{ keepPositions: false, startOffset: 90, count: 1 }, ["0 100 0"]],
    [{ parameterMode: "perStep", angle: 90, count: 1.5 }, ["10 0 5", "0 10 5"]],
    [{ count: 0 }, []],
  ])("places clones with %j", (settings, places) => {
    expect(getPlaces(ring(settings))).toEqual(places);
  });

  it("turns clones only when it aligns them", () => {
    expect(getAxes(ring({ count: 2 }))).toEqual(["1 0 0", "-1 0 0"]);
    expect(getAxes(ring({ count: 2, align: false }))).toEqual(["1 0 0", "1 0 0"]);
  });

  it("follows its handle, and so does its clone", () => {
    const cloner = ring({ keepPositions: false, count: 2, angle: 180 });
    // Drawing once first makes sure that moving the handle replaces a result that was already
    // computed.
    collectTasks(cloner);
    cloner.setHelperLocalMatrix(
      new Matrix4()
        .makeRotationX(Math.PI / 2)
        .scale(vec(3, 3, 3))
        .setPosition(1, 2, 3),
    );
    // The handle's scale of 3 has no effect, as the radius stays 100. Its turn about x takes the
    // second clone from y to z, and its position is then added: 100 + 3 = 103.
    for (const object of [cloner, cloner.clone()]) expect(getPlaces(object)).toEqual(["101 2 3", "1 2 103"]);
    cloner.resetHelper();
    expect(getPlaces(cloner)).toEqual(["100 0 0", "0 100 0"]);
  });

  it.each([
    ["XY", "0 0 125"],
    ["YZ", "125 0 0"],
    ["XZ", "0 125 0"],
  ] as const)("draws the axis of %s while it is selected", (plane, tip) => {
    // With no clones, the axis is the only thing that can be drawn.
    const cloner = ring({ plane, count: 0 });
    const selection = new Selection();
    // Being the active object isn't enough to show the axis when the selection is empty.
    expect(collectTasks(cloner, { selection, activeObject: cloner })).toEqual([]);
    const [{ geometry, worldMatrix, selectionSubindex }] = collectTasks(cloner, null);
    // The far end of the geometry along its own z axis must land 125 along the normal of the
    // plane.
    expect(rounded(vec(0, 0, geometry.getBBox().max.z).applyMatrix4(worldMatrix)).join(" ")).toBe(tip);
    // The index drawn with the axis must lead back to the handle.
    expect(cloner.getSelectableByIndex(selectionSubindex)).toBe(cloner.helperObject);
  });
});

it.each<[Partial<GridClonerSettings>, number, string[]]>([
  [{}, 27, ["0 0 0", "0 0 200", "0 0 400", "0 200 0"]],
  [{ count: vec(2.5, 1, 1), stepOffset: vec(-100, 0, 0) }, 3, ["0 0 0", "-100 0 0", "-200 0 0"]],
  [{ count: vec(3, 3, 1), parameterMode: "endPoint" }, 9, ["0 0 0", "0 100 0", "0 200 0", "100 0 0"]],
  [{ count: vec(1e9, 1e9, 0) }, 0, []],
])("lays a grid along the cloner's axes with %j", (settings, count, first) => {
  const child = cubeAt(2);
  // The steps follow the cloner's axes, so the child's own turn must not slant the grid.
  child.setOrientation(getRotationFromDegrees(vec(0, 0, 45)));
  const places = getPlaces(wrap(new GridCloner(), child, settings));
  expect([places.length, places.slice(0, 4)]).toEqual([count, first]);
});

describe("an object cloner", () => {
  const UP = vec(0, 0, 1);

  it("stands clones on vertices, then on faces, without the child's own position", () => {
    const [base, child] = [cubeAt(2, [10, 0, 0]), cubeAt(1, [7, 7, 7])];
    const cloner = wrap(new ObjectCloner(), [base, child], { faces: true, size: 2 });
    // The base is drawn too and comes first. Only the second child is repeated.
    expect(getIds(cloner).slice(0, 3)).toEqual([...suffixed(base, ":0"), ...suffixed(child, ":0", ":1")]);
    cloner.settings.baseObjectVisible = false;
    const transforms = getTransforms(cloner);
    const outward = transforms.map(({ position }) => position.sub(vec(10, 0, 0)));
    // From the centre of a cube with edge 2, a vertex has the squared distance 1 + 1 + 1 = 3 and
    // the middle of a face 1. So the eight vertices come before the six faces, and the child's 7 7
    // 7 plays no part.
    expect(rounded(outward.map((offset) => offset.lengthSq()))).toEqual([
      ...Array(8).fill(3),
      ...Array(6).fill(1),
    ]);
    expect(getAxes(cloner, UP)).toEqual(outward.map((offset) => rounded(offset.normalize()).join(" ")));
    // Up and straight down are opposite, so no single shortest turn joins them. This pins the one
    // in use, a half turn about y.
    expect(getAxes(cloner)[getAxes(cloner, UP).indexOf("0 0 -1")]).toBe("-1 0 0");
    expect(new Set(getScales(cloner))).toEqual(new Set([2]));
    // A size of 0 counts as 1 and doesn't make the clones vanish.
    cloner.settings.size = 0;
    expect([getScales(cloner)[0], bakeLeaves(cloner).length]).toEqual([1, 14]);
  });

  it("takes whichever child is first as its base", () => {
    const [a, b, c] = [meshAt(makeCubeMesh()), cubeAt(2), cubeAt(4)];
    const cloner = wrap(new ObjectCloner(), [a, b]);
    const count = (object: Plugin) => getIds(cloner).filter((id) => id.startsWith(object.databaseId)).length;
    expect([a, b].map(count)).toEqual([1, 8]);
    // `c` goes in before `a` and takes over as the base, so `a` is now repeated on its eight
    // vertices like `b`.
    cloner.setChild(c, a);
    expect([a, b, c].map(count)).toEqual([8, 8, 1]);
    cloner.unsetChildren([c]);
    expect([a, b, c].map(count)).toEqual([1, 8, 0]);
    // A hidden base takes the clones with it; the next child doesn't step in.
    a.setVisible(false);
    expect(getIds(cloner)).toEqual([]);
  });
});

describe("randomize", () => {
  it("draws seven numbers per mesh, in the order of the children", () => {
    const [first, second] = [cubeAt(2), cubeAt(2)];
    const randomize = wrap(new Randomize(), [first, second]);
    expect(getPlaces(randomize)).toEqual(["30.718 -58.896 -76.999", "-27.84 74.495 69.998"]);
    expect(getScales(randomize)).toEqual([0.964383, 0.688479]);
    const turn = getRotationFromDegrees(vec(19.868933, 81.050917, -88.15351));
    expect(getTransforms(randomize)[0].orientation.angleTo(turn)).toBeCloseTo(0, 5);
    expect(getIds(randomize)).toEqual([first.databaseId, second.databaseId]);
    // The numbers belong to a place in the order and not to a mesh: once `first` is gone, `second`
    // gets the numbers that `first` had.
    randomize.unsetChildren([first]);
    expect(getPlaces(randomize)).toEqual(["30.718 -58.896 -76.999"]);
    randomize.setChild(first, second);
    // After the return both places are those of the start, but listed the other way round.
    expect(getPlaces(randomize)).toEqual(["-27.84 74.495 69.998", "30.718 -58.896 -76.999"]);
  });

  it("shifts a mesh in the space of its group, here by gaussian amounts", () => {
    const group = wrap(new EmptyObject(), cubeAt(2));
    // The offset and the uneven scale make a shift inside the group end elsewhere than the same
    // shift outside it.
    group.setPositionOrientationScale(vec(0, 0, 100), new Quaternion(), vec(2, 1, 1));
    expect(getPlaces(wrap(new Randomize(), group, { distributionType: "gaussian" }))).toEqual([
      "25.44 44.324 20.034",
    ]);
  });
});

it("projects UVs onto each clone where it is, and leaves the child's alone", () => {
  const child = cubeAt(2);
  // Spreading copies the values, so `own` can't change along with the child's geometry.
  const getUVs = (geometry: unknown) => [
    ...((geometry as QeltBufferGeometry).uvs.get(UV_TYPE.TEXCOORD0) ?? []),
  ];
  const own = getUVs(child.geometry);
  const cloner = wrap(new LinearCloner(), child, { stepScale: vec(0.5, 0.5, 0.5) });
  cloner.setPosition(vec(0, 0, 7));
  cloner.setUV0Projection({ type: "plane", align: "z" });
  const drawn = collectTasks(cloner).map(({ geometry }) => geometry as QeltBufferGeometry);
  // The first suffix is the clone's index, the second its place among all projected meshes. With
  // one mesh per clone the two are equal.
  expect(getIds(cloner)).toEqual(suffixed(child, ":0:0", ":1:1", ":2:2"));
  expect(getPlaces(cloner)).toEqual(["0 0 7", "200 0 7", "400 0 7"]);
  expect(getUVs(drawn[0])).not.toEqual(getUVs(drawn[1]));
  // The third clone has the scale 0, and its vertices must still be finite numbers.
  expect(drawn[2].vertices.every(Number.isFinite)).toBe(true);
  expect(bakeLeaves(cloner).map(({ original }) => getUVs(original.vGeometry))).toEqual(drawn.map(getUVs));
  expect(getUVs(child.geometry)).toEqual(own);
});

it("bakes randomized meshes with the UVs that they are drawn with", () => {
  const child = cubeAt(2);
  const randomize = wrap(new Randomize(), child);
  randomize.setUV0Projection({ type: "plane", align: "z" });
  const [drawn, baked] = [collectTasks(randomize)[0].geometry, bakeLeaves(randomize)[0].original.vGeometry];
  // The bake must hand out the projected geometry that was drawn, and not make another.
  expect([baked === drawn, baked === child.geometry]).toEqual([true, false]);
});

it("limits what nested mirrors and a deformer over many clones make", () => {
  // The spy keeps the expected messages off the console and counts them.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  let mirrors: Plugin = cubeAt(2);
  // If each level doubles the meshes, forty make 2^40, about a trillion. Nothing is drawn then.
  for (let level = 0; level < 40; level++) mirrors = wrap(new Symmetry(), mirrors);
  expect(collectTasks(mirrors)).toEqual([]);

  const cube = cubeAt(2);
  const twist = wrap(new Twist(), wrap(new LinearCloner(), cube, { count: 60_000 }));
  twist.updateResult();
  // Over so many clones the twist leaves the shared geometry as it is, even in the last piece.
  expect(twist.pieces.at(-1)?.geometry).toBe(cube.geometry);
  expect(log).toHaveBeenCalledTimes(2);
  log.mockRestore();
});

it("limits what endless counts make, also when nested, and says so once", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // The start offset is capped at `MAX_CLONED_PIECES`, or the loop would count through 1e15 steps
  // before its first clone.
  const inner = wrap(new LinearCloner(), cubeAt(2), { count: 1000, startOffset: 1e15 });
  const outer = wrap(new GridCloner(), inner, { count: vec(1e9, 1e9, 1e9) });
  outer.updateResult();
  // The limit is shared by the leaves: with 1000 from the inner cloner, the outer one stops at a
  // thousandth of it. The total equals the limit exactly only if 1000 divides it.
  expect(outer.pieces.length).toBe(MAX_CLONED_PIECES);
  outer.settings.stepOffset = vec(1, 1, 1);
  // The second run hits the limit again but must not repeat the message.
  outer.updateResult();
  expect(log).toHaveBeenCalledTimes(1);

  const heavy = cubeAt(2);
  // The faked face count makes three small cubes look too heavy to copy, without building such a
  // mesh.
  heavy.geometry.getStats = () => ({ vertexCount: 0, edgeCount: 0, faceCount: 4e6 });
  const twist = wrap(new Twist(), wrap(new LinearCloner(), heavy));
  twist.setUV0Projection({ type: "plane", align: "z" });
  expect(collectTasks(twist).map(({ geometry }) => geometry === heavy.geometry)).toEqual([true, true, true]);
  // An unchanged revision shows that neither the twist nor the projection wrote to the geometry
  // that the clones share.
  expect([log.mock.calls.length, heavy.geometry.getRevision()]).toEqual([
    2,
    cubeAt(2).geometry.getRevision(),
  ]);
  log.mockRestore();
});
