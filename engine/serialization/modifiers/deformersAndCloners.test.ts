/*
 * Checks the stored form of the deformers, cloners and randomize against one sample record for
 * each type. The samples are read into modifiers and written again, which must give the same text;
 * other cases overlay changes on a sample to imitate older, damaged or incomplete nodes. One case
 * goes on to the resulting geometry, to show that the values take effect and are not merely
 * carried along.
 */
import { expect, it } from "vitest";
import { rounded } from "../../geometry/testing/measures";
import type { Modifier } from "../../modifiers/modifier";
import { cubeAt, getObjectBounds, wrap } from "../../modifiers/testing/testModifiers";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { objectNode, readNode, writeNode } from "../testing/testNodes";

const COMMON = { meshCommon: { viewType: 3, smoothThreshold: 40 }, settingsId: "shared" };
/**
 * Column by column: a scale of 100, 100 and 200, then a shift of 100 along z.
 */
const helperMatrix = [100, 0, 0, 0, 0, 100, 0, 0, 0, 0, 200, 0, 0, 0, 100, 1];
const deformer = (simpleDeformSettings: object) => ({ ...COMMON, simpleDeformSettings, helperMatrix });
const xyz = (x: number, y: number, z: number) => ({ x, y, z });

/** With the keys in their written order, and no value at its default. */
const STORED = {
  TWIST: deformer({ limits: "limited", angle: 90, axis: "-z" }),
  BEND: deformer({ limits: "withinBox", angle: 45, direction: 30, axis: "y" }),
  TAPER: deformer({ strength: 0.2, curvature: 1, axis: "x", fillet: false, limits: "withinBox" }),
  SKEW: deformer({ strength: 2, direction: 5, limits: "limited", axis: "-y", curvature: 0.5, fillet: false }),
  STRETCH: deformer({ limits: "limited", axis: "-x", factor: 0.4 }),
  SPHERIFY: deformer({ limits: "withinBox", strength: 0.3 }),
  NOISE: deformer({ limits: "unlimited", amount: xyz(1, 2, 3), scale: xyz(4, 5, 6), levels: 3, curve: 2 }),
  RANDOMIZE: {
    ...COMMON,
    randomizeSettings: {
      rotationIntervals: [1, 2, 3],
      scaleIntervals: [4, 5, 6],
      positionIntervals: [7, 8, 9],
      seed: 5,
      distributionType: "gaussian",
    },
  },
  LINEAR_ARRAY: {
    ...COMMON,
    count: 5,
    parameterMode: "endPoint",
    stepOffset: [400, 0, 0],
    stepScale: [1, 1, 2],
    stepRotate: [0, 0, 90],
    stepRotatePosition: [90, 0, 0],
    startOffset: -1,
  },
  RADIAL_ARRAY: {
    version: 1,
    meshCommon: COMMON.meshCommon,
    count: 4,
    settingsId: COMMON.settingsId,
    parameterMode: "perStep",
    angle: 15,
    align: false,
    keepPositions: false,
    radius: 7,
    startOffset: 10,
    plane: "XZ",
    helperMatrix,
  },
  GRID_ARRAY: { ...COMMON, count: [2, 3, 1], parameterMode: "endPoint", stepOffset: [1, 2, 3] },
  OBJECT_ARRAY: { ...COMMON, vertices: false, faces: true, size: 2, baseObjectVisible: false },
};
type Type = keyof typeof STORED;

/**
 * Changes replace whole top-level keys and are not merged deeper: passing { axis: "x" } as
 * "simpleDeformSettings" drops the sample's angle and limits. A key set to undefined stands for a
 * missing one.
 */
const read = (type: Type, changes: object = {}) =>
  readNode<Modifier>(objectNode(type, { settings: { ...STORED[type], ...changes } }));

it.each(Object.keys(STORED) as Type[])("writes a stored %s as it was", (type) => {
  // Compares text because toEqual ignores the order of keys, which is part of what is checked.
  expect(JSON.stringify(writeNode(read(type)).node.settings)).toBe(JSON.stringify(STORED[type]));
});

it("shows what was stored", () => {
  const tasks = collectTasks(wrap(read("LINEAR_ARRAY"), cubeAt(2, [10, 0, 0])));
  // The offset of 400 spans the whole row, so five clones have four steps of 100 between them. The
  // start offset of -1 leaves four of them showing.
  expect(rounded(tasks.map(({ worldMatrix }) => worldMatrix.elements[12]))).toEqual([10, 110, 210, 310]);
  // The turn of 90 degrees is spread over the same four steps, 22.5 each. Two steps give 45
  // degrees, whose sine is this element.
  expect(tasks[2].worldMatrix.elements[1]).toBeCloseTo(Math.SQRT1_2);
  const twist = wrap(read("TWIST"), cubeAt(2, [50, 0, -10]));
  // The cube's centre goes from (50, 0, -10) to (0, -50, -10), a full quarter turn about z, and
  // its size stays 2.
  expect(getObjectBounds(twist)).toEqual([-1, -51, -11, 1, -49, -9]);
});

// The last column lists only the values of interest, since toMatchObject ignores the rest.
it.each<[Type, object, object]>([
  ["RADIAL_ARRAY", { keepPositions: undefined, helperMatrix: undefined }, { keepPositions: false }],
  ["OBJECT_ARRAY", { baseObjectVisible: undefined }, { baseObjectVisible: true }],
  ["LINEAR_ARRAY", { count: undefined, parameterMode: undefined }, { count: NaN, parameterMode: "endPoint" }],
  ["TWIST", { simpleDeformSettings: { axis: "x" } }, { angle: 20, axis: "x" }],
  [
    "RANDOMIZE",
    {
      randomizeSettings: {
        ...STORED.RANDOMIZE.randomizeSettings,
        seed: undefined,
        distributionType: undefined,
      },
    },
    { seed: 0, distributionType: "gaussian" },
  ],
])("reads a %s with missing keys", (type, changes, settings) => {
  expect(read(type, changes).settings).toMatchObject(settings);
});

it("keeps a count that is more than a cloner shows", () => {
  // 60 * 60 * 60 is 216,000 pieces, which must still be under the limit for damaged counts.
  const { settings } = read("GRID_ARRAY", { count: [60, 60, 60] });
  expect(settings).toMatchObject({ count: { x: 60, y: 60, z: 60 } });
});

it("reads the settings of randomize out of an array", () => {
  const randomize = readNode<Modifier>(objectNode("RANDOMIZE", { settings: [STORED.RANDOMIZE] }));
  // Both sides come from the same sample, so only the array around it could make them differ.
  expect(randomize.settings.equals(read("RANDOMIZE").settings)).toBe(true);
});

// Without a third element, the named top-level key is removed. "amount" lies inside the nested
// record, so that row empties the record instead.
it.each<[Type, string, object?]>([
  ["BEND", "simpleDeformSettings"],
  ["BEND", "helperMatrix"],
  ["NOISE", "amount", { simpleDeformSettings: {} }],
  ["RANDOMIZE", "randomizeSettings"],
  ["LINEAR_ARRAY", "stepRotate"],
  ["GRID_ARRAY", "count"],
])("refuses a %s without %s", (type, key, changes = { [key]: undefined }) => {
  expect(() => read(type, changes)).toThrow(key);
});
