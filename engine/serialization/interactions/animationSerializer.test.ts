/*
 * Checks that an animation survives being saved and loaded, and pins down the exact node and bytes
 * in between. One small animation serves in two forms, ONE_KEY as bytes and ONE_CHANNEL as the
 * node that points at them, so a case can save to them, load from them or spoil them. Other cases
 * cover animations edited after loading, keys stored inline in the node, and objects that can't be
 * found.
 */
import { expect, it, vi } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import { Animation } from "../../interactions/animation/animation";
import { Keyframe } from "../../interactions/animation/keyframe";
import { flattenKeyframesMap } from "../../interactions/animation/keyframesMap";
import { TestObject } from "../../scene/testing/testObjects";
import { type AnimationNode, AnimationSerializer } from "./animationSerializer";

const serializer = new AnimationSerializer();
const object = new TestObject();
/**
 * The object's id sits at index 0, which is what objectDependencyIdx 0 in ONE_CHANNEL refers to.
 */
const LISTS = { nodeDependencies: [object.databaseId], binaryDependencies: [], referenceDependencies: [] };
const ONE_CHANNEL: AnimationNode = {
  ...LISTS,
  objectChannels: [{ objectDependencyIdx: 0, channels: [{ type: "position_x", binaryDependencyIdx: 0 }] }],
};
/** One linear key with the value 2 at time 1. */
const ONE_KEY = "414300 01000000 12000000 414b00 03 00 01000000 0000803f 02 00000040";

/**
 * Spaces are removed before decoding, so the groups in the hex strings serve reading and the
 * replacements in the last test.
 */
const fromHex = (hex: string) => Uint8Array.from(Buffer.from(hex.replaceAll(" ", ""), "hex"));
/**
 * Takes the object out of each key, so a comparison covers path, time, value, interpolation and
 * slopes.
 */
const keysOf = (animation: Animation) =>
  flattenKeyframesMap(animation.getKeyframes()).map(({ plugin: _, ...key }) => key);

async function save(animation: Animation, objects?: TestObject[]) {
  const { node, binaryDependency } = serializer.serialize(animation, objects);
  return { node, bytes: new Uint8Array(await binaryDependency.arrayBuffer()) };
}

it("writes the node and the bytes of the format, and reads them", async () => {
  const animation = new Animation("Slide", "id", "instance");
  animation.setKeyframe(null, {
    plugin: object,
    path: "position_x",
    time: 1,
    value: "1 + 1",
    interpolationType: "LINEAR",
  });
  // The key was set with the formula "1 + 1", yet the bytes hold its result, the number 2.
  const { node, bytes } = await save(animation);
  expect(bytes).toEqual(fromHex(ONE_KEY));
  // Comparing text instead of objects also pins the order of the fields.
  expect(JSON.stringify(node)).toBe(
    JSON.stringify({
      name: "Slide",
      start: 0,
      end: 4,
      timelineScale: 1,
      playbackType: "SINGLE",
      objectChannels: ONE_CHANNEL.objectChannels,
      ...LISTS,
      instanceId: "instance",
    }),
  );
  // The node has no name or end, so the defaults of a new animation show up, and its timelineScale
  // of 0 is read as 1. Time 7 lies past the only key at 1, where the value stays 2.
  const loaded = serializer.deserialize(
    "id",
    { ...ONE_CHANNEL, timelineScale: 0 },
    [object],
    [fromHex(ONE_KEY)],
  );
  expect([
    loaded.getName(),
    loaded.end,
    loaded.timelineScale,
    loaded.getValues(7).get(object)?.get("position_x"),
  ]).toEqual(["Animation 1", 4, 1, 2]);
  // An empty list of objects keeps none, whereas leaving the argument out keeps all of them. What
  // remains is a file that counts 0 channels.
  expect((await save(animation, [])).bytes).toEqual(fromHex("414300 00000000"));
});

it("brings back every kind of value, plays it the same, and saves the same bytes until it is edited", async () => {
  const animation = Object.assign(new Animation(), { playbackType: "REVERSE", start: 1, end: 2 });
  animation.addKeyframesForPlugin(
    object,
    new Map([
      [
        "quaternion",
        [
          new Keyframe({ value: new Quaternion(), tangentOut: new Quaternion(1, 0, 0, 0) }),
          new Keyframe({ time: 1, value: new Quaternion(0, 1, 0, 0) }),
        ],
      ],
      [
        "size",
        [
          new Keyframe({ value: new Vector3(1, 2, 3), interpolationType: "EASE_IN_CUBIC" }),
          new Keyframe({ time: 2, value: new Vector3() }),
        ],
      ],
      ["scale_x", [0, 1].map((time) => new Keyframe({ time, value: time, tangentIn: 0, tangentOut: 0 }))],
    ]),
  );
  const { node, bytes } = await save(animation);
  const loaded = serializer.deserialize("id", node, [object], [bytes]);
  // 7 bytes for the file, 13 for each of the three channels, and two keys in each channel: 7 + 39
  // + 174 = 220.
  expect(bytes).toHaveLength(7 + 3 * 13 + 2 * (53 + 17 + 17));
  expect([...loaded.getValues(0.25).values()]).toEqual([...animation.getValues(0.25).values()]);
  expect([loaded.start, loaded.end, loaded.speed]).toEqual([1, 2, -1]);
  // Slopes of 0 come back as missing.
  expect(keysOf(loaded)).toEqual(
    keysOf(animation).map((key) => ({
      ...key,
      tangentIn: key.tangentIn || undefined,
      tangentOut: key.tangentOut || undefined,
    })),
  );
  expect((await save(loaded)).bytes).toEqual(bytes);

  // The edited key is the last one of the last channel, hence at(-1) below. The old node still
  // fits the new bytes, because the edit adds no channel and so moves no block index.
  loaded.setKeyframe(null, { plugin: object, path: "scale_x", time: 1, value: 5 });
  expect(
    keysOf(serializer.deserialize("id", node, [object], [(await save(loaded)).bytes])).at(-1)?.value,
  ).toBe(5);
});

it("reads inline keys, and skips those of missing objects", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // No file is passed, so block 5 doesn't exist and euler_z loads only because inline keys go
  // first. Its null slope must come back as missing, and the empty list of scale_x adds no key.
  const channels = [
    {
      type: "euler_z",
      binaryDependencyIdx: 5,
      keyframes: [{ time: 1, value: 3, tangentIn: null, tangentOut: 2 }],
    },
    {
      type: "quaternion",
      keyframes: [{ time: 0, value: [0, 0, 1, 0], interpolationType: "LINEAR" as const }],
    },
    { type: "scale_x", keyframes: [] },
  ];
  // The missing object comes first, which shows that skipping it doesn't end the loop.
  const objectChannels = [1, 0].map((objectDependencyIdx) => ({ objectDependencyIdx, channels }));
  expect(keysOf(serializer.deserialize("id", { ...LISTS, objectChannels }, [object, undefined], []))).toEqual(
    [
      { path: "euler_z", time: 1, value: 3, interpolationType: "HERMITE_NORMALIZED", tangentOut: 2 },
      { path: "quaternion", time: 0, value: new Quaternion(0, 0, 1, 0), interpolationType: "LINEAR" },
    ],
  );
  expect(warn.mock.calls).toEqual([["Serializer couldn't find animated object, skipping these keyframes"]]);

  // Both entries share this array of channels, but those of a missing object are not read, so the
  // error comes from the entry with index 0.
  Object.assign(channels[0].keyframes[0], { interpolationType: "WOBBLE" });
  expect(() => serializer.deserialize("id", { ...LISTS, objectChannels }, [object], [])).toThrow(
    "unknown interpolation type",
  );
});

// Each row swaps the first match in ONE_KEY. The spaces and neighbouring bytes in a pattern pick
// the right place, as 01000000 occurs twice. The last row declares 0 channels, so the file itself
// can be read and it is the channel's lookup of block 0 that fails.
it.each([
  ["414300", "414400", "arraybuffer not from animation"],
  ["414b00", "414c00", "binary is not animation"],
  [" 03 ", " 04 ", "Unable to read this keyframe type"],
  [" 02 ", " 07 ", "unknown interpolation type"],
  ["414300 01000000", "414300 ffffffff", "incomplete"],
  ["12000000", "ffffffff", "incomplete"],
  ["00 01000000 0000803f", "00 ffffffff 0000803f", "incomplete"],
  [" 00000040", "", "incomplete"],
  ["414300 01000000", "414300 00000000", "keyframes are missing"],
])("refuses a file with %j changed to %j", (good, bad, message) => {
  expect(() =>
    serializer.deserialize("id", ONE_CHANNEL, [object], [fromHex(ONE_KEY.replace(good, bad))]),
  ).toThrow(message);
});
