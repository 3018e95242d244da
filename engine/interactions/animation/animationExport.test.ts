/*
 * Runs small animations of one object through the export and checks the channels that come out. A
 * helper keys the tracks it is given, exports the object's own records and returns their channels,
 * so each test states only tracks, a time window and expected output. The tests cover cutting to
 * the window, interpolation, rotations, morph weights and the key times that channels share.
 */
import { expect, test } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import type { InterpolationType } from "../../core/math/interpolation";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { RotationType } from "../../scene/plugin/pluginTransform";
import { Animation } from "./animation";
import { Keyframe, type KeyframeValue } from "./keyframe";
import { KeyframeChannel } from "./keyframeChannel";

type Track = readonly [path: string, type: InterpolationType, keys: Readonly<Record<number, KeyframeValue>>];

/**
 * Components without a track keep the base position 7, 8, 9, so expected translations show which
 * numbers come from keys. Returns undefined when the export is null.
 */
function exportTracks(
  tracks: readonly Track[],
  { start = 0, end = 2, rotationType = RotationType.EULER as RotationType } = {},
) {
  const plugin = new BufferObject();
  plugin.setPosition(new Vector3(7, 8, 9));
  plugin.setOrientationType(rotationType);
  const animation = Object.assign(new Animation(), { start, end });
  for (const [path, interpolationType, keys] of tracks)
    for (const [time, value] of Object.entries(keys))
      animation.setKeyframe(null, { plugin, path, time: Number(time), value, interpolationType });
  // Shows that a missing export channel was left out by the export, not by keying: a track without
  // keys would create no channel here.
  expect(tracks.every(([path]) => animation.hasChannel(plugin, path))).toBe(true);
  // As in a viewer, the base state holds formulas.
  const getBaseValue = (_: unknown, field: string) => plugin.getStateField(field, false);
  return animation.getExportData(getBaseValue, plugin.getExportObjects({ getUV1Data: () => null }))?.channels;
}

test.for<[string, Track[], object, object]>([
  [
    "is cut to its window and begins at 0",
    [["position_x", "LINEAR", { 0: 0, 4: 4 }]],
    { start: 1, end: 3 },
    { targetPath: "translation", interpolation: "LINEAR", time: [0, 2], values: [1, 8, 9, 3, 8, 9] },
  ],
  ["has no negative times", [["scale_x", "LINEAR", { 0: 1, 2: 3 }]], { start: -1 }, { time: [0, 1, 3] }],
  [
    "doesn't jump when eased keys end early",
    [["position_z", "EASE_IN_OUT_CUBIC", { 0: 0, 2: 10 }]],
    { end: 4 },
    { interpolation: "LINEAR", time: [0, 2, 4] },
  ],
  [
    "keeps steps",
    [["position_z", "CONSTANT", { 0: 0, 1: 10 }]],
    {},
    { interpolation: "STEP", time: [0, 1, 2] },
  ],
  [
    "has tangents around each smooth value",
    [["position_y", "HERMITE_NORMALIZED", { 0: 0, 2: 4 }]],
    {},
    { interpolation: "CUBICSPLINE", values: [0, 0, 0, 7, 0, 9, 0, 0, 0, 0, 0, 0, 7, 4, 9, 0, 0, 0] },
  ],
  [
    "splits a half turn",
    [["euler_z", "LINEAR", { 0: 0, 2: Math.PI }]],
    {},
    { targetPath: "rotation", time: [0, 1, 2] },
  ],
  ["leaves a quarter turn whole", [["euler_z", "LINEAR", { 0: 0, 2: Math.PI / 2 }]], {}, { time: [0, 2] }],
  ["leaves a stepped turn whole", [["euler_z", "CONSTANT", { 0: 0, 2: Math.PI }]], {}, { time: [0, 2] }],
  [
    "takes the form of rotation that the object follows",
    [
      ["euler_x", "LINEAR", { 1: 1 }],
      ["quaternion", "LINEAR", { 0: new Quaternion(0, 0, 1, 0) }],
    ],
    { rotationType: RotationType.QUATERNION },
    { time: [0, 2], values: [0, 0, 1, 0, 0, 0, 1, 0] },
  ],
  [
    "has all weights up to the last animated one",
    [["morph_weight_2", "LINEAR", { 0: 0.5, 2: 1 }]],
    {},
    { targetPath: "weights", values: [0, 0, 0.5, 0, 0, 1] },
  ],
])("an exported channel %s", ([, tracks, options, channel]) => {
  // The array must hold exactly one channel, but only the fields named in the case are compared.
  // In the rotation case this also shows that the ignored euler key at 1 adds no time.
  expect(exportTracks(tracks, options)).toMatchObject([channel]);
});

test.for<InterpolationType>(["HERMITE_NORMALIZED", "EASE_IN_OUT_CUBIC"])(
  "a channel with %s keeps its curve when another has more keys",
  (type) => {
    // These three times are among the 41 of the other track (0, 0.05 up to 2), so the exported
    // position needs 38 keys that its channel lacks.
    const wave = { 0: 0, 1: 10, 2: 0 };
    const often = Object.fromEntries(Array.from({ length: 41 }, (_, i) => [i / 20, i]));
    const [{ time, values, interpolation }] = exportTracks([
      ["position_x", type, wave],
      ["scale_x", "LINEAR", often],
    ])!;
    // The same keys in a channel of their own give the reference curve, untouched by the other
    // track.
    const alone = new KeyframeChannel();
    for (const [at, value] of Object.entries(wave))
      alone.atomicAdd(new Keyframe({ time: Number(at), value, interpolationType: type }));
    // Numbers per key: 3 for a plain position, 9 for a cubic one, where x follows the three
    // incoming tangents and so sits at offset 3.
    const width = values.length / time.length;
    const xAt = (key: number) => values[key * width + (interpolation === "CUBICSPLINE" ? 3 : 0)];
    expect(time.map((_, key) => xAt(key))).toEqual(
      time.map((at) => expect.closeTo(Number(alone.getValue(at)), 5)),
    );
    expect(time).toHaveLength(41);
  },
);

test("all channels get the same times, and other fields give none", () => {
  const visibility: Track = ["visibility", "CONSTANT", { 1.5: 1 }];
  const channels = exportTracks([
    ["position_x", "LINEAR", { 0.5: 1 }],
    ["scale_x", "EASE_IN_CUBIC", { 1: 2 }],
    visibility,
  ]);
  // The times are the window's ends plus the keys at 0.5 and 1. The visibility key at 1.5 isn't
  // exported and must not appear.
  expect(channels?.map(({ time }) => time.join())).toEqual(["0,0.5,1,2", "0,0.5,1,2"]);
  expect(exportTracks([visibility])).toBeUndefined();
});

test("a damaged angle doesn't add keys without end", () => {
  // The turn is capped at 4,096 pieces, which gives about 4,097 keys; uncapped, 1e30 radians would
  // ask for some 6e29.
  const channels = exportTracks([["euler_z", "LINEAR", { 0: 0, 2: 1e30 }]]);
  expect(channels?.[0].time.length).toBeLessThan(20_000);
});
