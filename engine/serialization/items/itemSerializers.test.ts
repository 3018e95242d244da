/*
 * Checks the item serializers mainly by round trip: a stored node is read, the item is written
 * again, and the two are compared. Other cases cover what reading puts up with, such as older
 * layouts, dependencies that didn't load and indices that lead nowhere. The objects at the top
 * serve several cases as loaded dependencies, and source() wraps a node in the form that
 * deserialize takes.
 */
import { describe, expect, it } from "vitest";
import { computeHash } from "../../core/files/hash";
import { GamepadAxisAction, GamepadBindings } from "../../core/settings/gamepadBindings";
import { DataSet } from "../../expressions/dataSet";
import type { GeometryUV1Data } from "../../library/collections/geometryUV1Data";
import { MaterialPBR } from "../../materials/materialPbr";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { asStored, getBytes } from "../testing/testNodes";
import { DataSetSerializer } from "./dataSetSerializer";
import { GamepadBindingsSerializer } from "./gamepadBindingsSerializer";
import { GeometryUV1DataSerializer } from "./geometryUV1DataSerializer";
import { PluginSelectionSerializer } from "./pluginSelectionSerializer";
import { QeltEventSerializer } from "./qeltEventSerializer";
import { TransformationStateSerializer } from "./transformationStateSerializer";
import { VariableSerializer } from "./variableSerializer";

/**
 * Id and name are the same, so "chair" can turn up as a dependency id in a node and as a name in
 * the statistics.
 */
const [chair, table] = ["chair", "table"].map((id) => new EmptyObject(id, id));
const material = new MaterialPBR("material");
/**
 * Spread into a node where its serializer writes the three lists, because the comparison of JSON
 * strings depends on the order of keys.
 */
const lists = (...nodeDependencies: string[]) => ({
  nodeDependencies,
  referenceDependencies: [],
  binaryDependencies: [],
});
/**
 * The node itself lists ids, whereas nodeDependencies takes the loaded objects in the same order,
 * with null for one that didn't load.
 */
const source = (node: object, ...nodeDependencies: unknown[]) => ({
  id: "id",
  instanceId: "instance",
  node: asStored(node),
  nodeDependencies,
});
const instanceId = "instance";

/**
 * An input such as "0 * 5" has to come back as text; writing its value 0 would fail the
 * comparison.
 */
const STATE = {
  name: "Open",
  translation: ["0 * 5", "0", "0"],
  rotation: ["0", "90", "0"],
  scale: ["2", "2", "1"],
  affectTranslation: false,
  affectRotation: true,
  affectScale: false,
  target: { type: "model", nodeDependencyIdx: 0 },
  ...lists("chair"),
  instanceId,
};

// Parameters of type never let serializers of different items share one table.
it.each<[string, { serializer(item: never): unknown; deserialize(source: never): unknown }, object]>([
  ["an event", new QeltEventSerializer(), { name: "opened", ...lists(), instanceId }],
  ["a variable", new VariableSerializer(), { name: "price", input: " 2 *  3", instanceId, ...lists() }],
  [
    "a selection",
    new PluginSelectionSerializer(),
    { name: "Set", selectionDependencyIndices: [0, 1], ...lists("chair", "table"), instanceId },
  ],
  ["a transformation state", new TransformationStateSerializer(), STATE],
])("writes %s as it was read", (_, serializer, node) => {
  // Each row gets both objects, also when its node names fewer. The surplus doesn't reach the
  // written node, whose lists are built from the item.
  const item = serializer.deserialize(source(node, chair, table) as never);
  // Comparing strings checks the order of keys too, which toEqual would ignore.
  expect(JSON.stringify(serializer.serializer(item as never))).toBe(JSON.stringify(node));
});

it("leaves out the members of a selection that are no objects", () => {
  // The loaded list is [material, null, table]. Index 2 finds the table, 0 a material, 1 nothing,
  // and -1 and 7 lie outside the list, so one member is left.
  const node = { name: "Set", selectionDependencyIndices: [2, 0, 1, -1, 7] };
  expect(
    new PluginSelectionSerializer().deserialize(source(node, material, null, table)).getObjects(),
  ).toEqual([table]);
});

it.each([
  ["self", "Object"],
  ["model", "Object"],
  ["world", "World"],
  ["trigger", "Trigger"],
  ["pointer", "Pointer"],
])("reads an old transformation state that targets %s", (type, target) => {
  // Index 0 leads to a material here, so "model" finds no Plugin and falls back to "Object", as
  // the unknown "self" does.
  const node = {
    ...STATE,
    rotation: [0, 180, 0],
    affectScale: undefined,
    target: { type, nodeDependencyIdx: 0 },
  };
  // The plain number 180 is taken as degrees, hence a value of Math.PI, and the switch without a
  // value reads as true.
  const state = new TransformationStateSerializer().deserialize(source(node, material));
  expect([state.getTarget(), state.getOrientation().y.value, state.getAffectScale()]).toEqual([
    target,
    Math.PI,
    true,
  ]);
});

it("stores a second UV set as bare floats", async () => {
  const [serializer, tracker] = [new GeometryUV1DataSerializer(), new FileStatisticsTracker()];
  // The binary is listed under the id of the UV data itself, which is the "id" that source()
  // gives.
  const node = {
    materialIdx: 0,
    pluginIdx: 1,
    uvsIdx: 0,
    instanceIdExtension: ":2",
    ...lists("material", "chair"),
    binaryDependencies: ["id"],
    instanceId,
  };
  // Cutting off the first byte makes the floats start at offset 1 of their buffer, where a
  // Float32Array can't be laid over them directly. The eight bytes left are the two floats
  // expected below.
  const unaligned = new Uint8Array([9, 0, 0, 0x80, 0x3f, 0, 0, 0, 0x3f]).subarray(1);
  const data = serializer.deserialize({
    ...source(node, material, chair),
    binaryDependencies: [unaligned],
  }) as GeometryUV1Data;
  expect(data.getUVs()).toEqual(new Float32Array([1, 0.5]));

  const saved = serializer.serialize(tracker, data);
  // slice() copies the eight bytes into a buffer of their own; the buffer behind the subarray
  // would still include the byte that was cut off.
  expect([JSON.stringify(saved.node), await getBytes(saved), tracker.uv1s]).toEqual([
    JSON.stringify(node),
    [unaligned.slice().buffer],
    [["chair :2", 8]],
  ]);
  // No binaries are needed here, since the missing plugin makes the reader return before it gets
  // to them.
  expect(serializer.deserialize(source(node, material, null))).toBeNull();
});

describe("data sets", () => {
  const serializer = new DataSetSerializer();

  it("come back with the same cells", async () => {
    // Five columns of one cell each. The string "12" must stay a string, and quotes and line
    // breaks inside a cell must survive.
    const columns = [["12"], ['He said "hi"'], ["a\nb"], [true], [-0.5]];
    const saved = serializer.serialize(new FileStatisticsTracker(), new DataSet(columns, 1));
    const binaryDependencies = await getBytes(saved);
    // Pins the exact bytes, so a change of the written format fails here even if it can still be
    // read back.
    expect(await computeHash(binaryDependencies[0] as ArrayBuffer)).toBe(
      "7f12a53c1be798884999919e2c3cc94db2e45767",
    );
    expect(serializer.deserialize({ ...source(saved.node), binaryDependencies })?.getData()).toEqual(columns);
  });

  it("read plain CSV too", () => {
    const node = { name: "Prices", dataSetIdx: 0, binaryDependencies: ["hash"] };
    // Lines are rows but the result is listed by column. The doubled quotes stand for single ones,
    // and 1 and 2 become numbers.
    const binaryDependencies = [new TextEncoder().encode('oak,1\r\n"a ""b""",2')];
    expect(serializer.deserialize({ ...source(node), binaryDependencies })?.getData()).toEqual([
      ["oak", 'a "b"'],
      [1, 2],
    ]);
  });

  it("store only their link when they have one", () => {
    const saved = serializer.serialize(
      new FileStatisticsTracker(),
      new DataSet([[1]], 1, "Data", "https://example.org/a.csv"),
    );
    // Only the listed keys are compared, but the empty lists have to be empty: the cell with 1
    // must not be stored next to the link.
    expect(saved).toMatchObject({
      node: { dataSetIdx: 0, binaryDependencies: [], link: "https://example.org/a.csv" },
      binaryDependencies: [],
    });
  });
});

describe("gamepad bindings", () => {
  const serializer = new GamepadBindingsSerializer();
  // Reads stored bindings into new ones and writes the result. Without an argument it shows how
  // the defaults are written.
  const rewrite = (gamepadBindings?: object) => {
    const bindings = new GamepadBindings();
    serializer.deserialize({ settings: { gamepadBindings } }, bindings);
    return serializer.serialize(bindings);
  };

  it("keep what a project doesn't list, except virtual axes", () => {
    const defaults = rewrite();
    const dolly = { action: GamepadAxisAction.Dolly, config: { axis: 2, sensitivity: 5 } };
    // The stored axis has just an axis and a sensitivity; the rest is filled in on reading.
    const config = { ...dolly.config, curve: 1, deadzone: 0.08, invert: false, requiredButtons: [] };
    expect(defaults.virtualAxis?.[0]).toEqual({
      axis: 100,
      buttonNegative: 14,
      buttonPositive: 15,
      timeToFull: 0.25,
    });
    // The stored axis takes the place of the fifth default and the others stay. The virtual axes,
    // which aren't listed either, end up empty.
    expect(rewrite({ axis: [dolly], translateAxisMappingLocal: 1 })).toEqual({
      ...defaults,
      axis: defaults.axis?.with(4, { ...dolly, config }),
      virtualAxis: [],
    });
  });

  it("are written as they were read", () => {
    const stored = asStored({ ...rewrite(), translateAxisMappingLocal: 1 });
    // Both changes depart from the defaults, so a reader that ignored them would fail the
    // comparison.
    stored.button[0].index = 9;
    stored.axis[1].config.requiredButtons = [{ index: 3, state: 4 }];
    expect(rewrite(stored)).toEqual(stored);
  });
});
