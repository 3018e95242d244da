/*
 * Tests keyframe animation from single channels up to whole animations and the timeline's
 * selection. Channels are checked for blending, lookup and tangents; animations for editing, undo,
 * mirroring, cloning and pasting. Small helpers build keys from short tuples and turn an animation
 * into strings, so that expected states can be written as plain text.
 */
import { describe, expect, it } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import type { InterpolationType } from "../../core/math/interpolation";
import { UndoRedo } from "../../core/undoRedo";
import type { Plugin } from "../../scene/plugin/plugin";
import { TestObject } from "../../scene/testing/testObjects";
import { Animation } from "./animation";
import { AnimationSelection } from "./animationSelection";
import { Keyframe } from "./keyframe";
import { KeyframeChannel } from "./keyframeChannel";
import { collectKeyframeIds, pasteKeyframes, selectKeyframesByIds } from "./keyframesMap";

type Key = [time: number, value: number, interpolationType?: InterpolationType];

/**
 * These objects are shared between tests, while the keys belong to the animation that each test
 * creates.
 */
const [a, b, c] = ["a", "b", "c"].map((name) => new TestObject(name));
const path = "position_x";

function channelOf(...keys: Key[]): KeyframeChannel {
  const channel = new KeyframeChannel();
  for (const [time, value, interpolationType] of keys)
    channel.addKeyframe(null, new Keyframe({ time, value, interpolationType }));
  return channel;
}

/**
 * Returns the keys in the order given, so that a test can go on to change them. Without a history,
 * the edits can't be undone.
 */
function animate(
  animation: Animation,
  plugin: Plugin,
  keys: Key[],
  history: UndoRedo | null = null,
): Keyframe[] {
  return keys.map(([time, value, interpolationType]) =>
    animation.setKeyframe(history, { plugin, path, time, value, interpolationType }),
  );
}

/**
 * Gives one string per object, such as "a 0:1,1:2" for the value 1 at time 0 and 2 at time 1. The
 * order of the objects is part of what is compared.
 */
const describeKeys = (animation: Animation) =>
  [...animation.getKeyframes()].map(
    ([plugin, paths]) =>
      `${plugin.getName()} ${paths.get(path)?.map(({ time, value }) => `${time}:${value}`)}`,
  );

describe("a channel", () => {
  // The second number is the value at time 2, a quarter of the way from 1 to 5. As 64 is 4 cubed,
  // the cubic results are whole: easing in gives 64 / 64 = 1, easing out 64 - 27 = 37.
  it.each<[InterpolationType, number]>([
    ["CONSTANT", 0],
    ["LINEAR", 16],
    ["HERMITE_NORMALIZED", 10],
    ["EASE_IN_CUBIC", 1],
    ["EASE_OUT_CUBIC", 37],
    ["EASE_IN_OUT_CUBIC", 4],
  ])("blends by the left key's type, %s, and holds outside", (type, quarter) => {
    const channel = channelOf([1, 0, type], [5, 64, "CONSTANT"]);
    // Times 0 and 9 lie outside the keys and must give the first and the last value.
    expect([0, 2, 9].map((time) => channel.getValue(time))).toEqual([0, quarter, 64]);
  });

  it("finds the segment in any order of times, behind keys that share one", () => {
    const channel = channelOf(
      ...(
        [
          [1, 10],
          [2, 20],
          [2, 25],
          [3, 30],
          [4, 40],
          [5, 50],
        ] as Key[]
      ).map(([time, value]): Key => [time, value, "LINEAR"]),
    );
    // The times jump back and forth, so a result mustn't depend on the lookup before it. Of the
    // two keys at time 2, the first ends the left segment (15 at 1.5) and the second begins the
    // right one (27.5 at 2.5).
    expect([4.5, 1.5, 2, 3.5, 2.5, 1, 5].map((time) => channel.getValue(time))).toEqual([
      45, 15, 25, 35, 27.5, 10, 50,
    ]);
    // Among keys at the same time, the later one is found. A time between keys has no key, and an
    // empty channel has no value.
    expect([
      channel.getKeyframeByTime(2)?.value,
      channel.getKeyframeByTime(2.5),
      new KeyframeChannel().getValue(0),
    ]).toEqual([25, null, null]);
  });

  it("evaluates formulas and turns rotations", () => {
    const keys = (...values: (string | Quaternion)[]) =>
      new KeyframeChannel(
        values.map((value, time) => new Keyframe({ time, value, interpolationType: "LINEAR" })),
      );
    const turn = (angle: number) => new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), angle);
    // The formulas give 2 and 6, so the value half way is 4. For rotations, a quarter of a turn by
    // 2 radians is one by 0.5.
    expect(keys("1 + 1", "2 * 3").getValue(0.5)).toBe(4);
    expect((keys(turn(0), turn(2)).getValue(0.25) as Quaternion).angleTo(turn(0.5))).toBeCloseTo(0);
  });

  it("keeps smooth keys sorted and their tangents up to date", () => {
    const channel = channelOf([0, 0], [1, 1], [2, 2], [3, 3]);
    const keys = channel.getKeyframes();
    const tangents = () => channel.getKeyframes().map(({ tangentOut }) => tangentOut);
    // An inner tangent is the slope between its neighbours, here (2 - 0) / (2 - 0) = 1, and the
    // outer ones are 0.
    expect(tangents()).toEqual([0, 1, 1, 0]);
    channel.deleteKeyframe(null, keys[3]);
    expect(tangents()).toEqual([0, 1, 1]);
    keys[0].time = 4;
    // The first key now comes last, which makes the values 1, 2, 0. The middle key is a peak, so
    // its tangent must be flat. `keys` has to keep its old order for this comparison to mean the
    // moved key.
    expect([channel.getKeyframes().at(-1) === keys[0], tangents()]).toEqual([true, [0, 0, 0]]);
  });

  it("describes a key that wouldn't move the curve", () => {
    // Half way along a smooth curve from 0 to 8, the value is 4 and the slope 1.5 * 8 / 2 = 6.
    // Both tangents must take that slope to leave the curve as it is.
    expect(channelOf([0, 0], [2, 8]).getValuesForKeyframe(1)).toEqual({
      time: 1,
      value: 4,
      interpolationType: "HERMITE_NORMALIZED",
      tangentIn: 6,
      tangentOut: 6,
    });
    // Behind the last key the value is held, so the new key is constant whatever the type of the
    // key before it.
    expect(channelOf([0, 3, "EASE_IN_CUBIC"]).getValuesForKeyframe(5)).toEqual({
      time: 5,
      value: 3,
      interpolationType: "CONSTANT",
    });
  });
});

describe("an animation", () => {
  it("undoes and redoes a history of edits step by step", () => {
    const animation = new Animation();
    const history = new UndoRedo();
    // Moves a new key from time 5 onto the one that b has at 1. After merging, the moved key
    // remains, with its value 9.
    const moveOnto = () => {
      const [key] = animate(animation, b, [[5, 9]], history);
      key.time = 1;
      animation.mergeKeyframes(history, [key]);
    };
    // Pairs each edit with the keys expected after it. An object added later is listed first, and
    // setting a key at a time already taken replaces its value.
    const steps: [() => unknown, string[]][] = [
      [
        () =>
          animate(
            animation,
            a,
            [
              [0, 1],
              [1, 2],
            ],
            history,
          ),
        ["a 0:1,1:2"],
      ],
      [() => animate(animation, b, [[1, 3]], history), ["b 1:3", "a 0:1,1:2"]],
      [() => animate(animation, a, [[1, 7]], history), ["b 1:3", "a 0:1,1:7"]],
      [moveOnto, ["b 1:9", "a 0:1,1:7"]],
      [() => animation.removePluginFromAnimation(b, history), ["a 0:1,1:7"]],
      [() => animation.deleteKeyframes(history, () => true), []],
    ];
    for (const [edit, keys] of steps) {
      edit();
      // Closing the block makes a single undo take back the whole step, even where it consists of
      // several edits.
      history.endBlock();
      expect(describeKeys(animation)).toEqual(keys);
    }
    // Checks the state before undoing the step that led to it, so the loop ends with an empty
    // animation.
    for (const [, keys] of steps.toReversed()) {
      expect(describeKeys(animation)).toEqual(keys);
      history.undo();
    }
    expect(animation.isEmpty()).toBe(true);
    for (const [, keys] of steps) {
      history.redo();
      expect(describeKeys(animation)).toEqual(keys);
    }
  });

  it("mirrors its keys and eases, moving the range when keys lie behind it", () => {
    const animation = new Animation();
    const keys = animate(animation, a, [
      [0, 0, "EASE_IN_CUBIC"],
      [1, 1, "LINEAR"],
      [3, 2, "CONSTANT"],
      [6, 3, "LINEAR"],
    ]);
    const before = animation.getValues(0.25).get(a)?.get(path);
    const history = new UndoRedo();
    animation.invertKeyframes(history);
    // The last key lies at 6, behind the end of the range at 4, so a time t becomes 6 - t. The
    // range follows and now ends at 6.
    expect([keys.map(({ time }) => time), animation.start, animation.end]).toEqual([[6, 5, 3, 0], 2, 6]);
    // Time 5.75 mirrors 0.25, so an equal value shows that the ease was mirrored together with the
    // times.
    expect(animation.getValues(5.75).get(a)?.get(path)).toBe(before);
    history.undo();
    expect([describeKeys(animation), keys[0].interpolationType, animation.end]).toEqual([
      ["a 0:0,1:1,3:2,6:3"],
      "EASE_IN_CUBIC",
      4,
    ]);
  });

  it("keeps the order of its objects when it is cloned or one is replaced, and pastes selected keys", () => {
    const animation = new Animation();
    animate(animation, a, [
      [0, 1],
      [1, 2],
    ]);
    animate(animation, b, [[2, 3]]);
    animation.changeKeyframesForPlugin(b, c);
    const clone = animation.clone(true);
    // The replacement c stands where b stood, ahead of a, and the clone keeps that order.
    expect(describeKeys(clone)).toEqual(["c 2:3", "a 0:1,1:2"]);
    expect(collectKeyframeIds(clone.getKeyframes(), [a, c])).toEqual(new Set([""]));

    // Just the keys of a are asked for, so the key of c must not appear in the new animation.
    const pasted = new Animation();
    pasteKeyframes(
      null,
      pasted,
      selectKeyframesByIds(animation, collectKeyframeIds(animation.getKeyframes(), [a]), true),
    );
    expect(describeKeys(pasted)).toEqual(["a 0:1,1:2"]);
  });
});

it("compares timeline selections by their objects, and deselects keys with the animation", () => {
  const selection = new AnimationSelection();
  selection.updateData(new Map([["row", a]]), new Set(["key"]));
  const clone = selection.clone();
  clone.objectRows = new Map([["other", a]]);
  // The row ids differ but point to the same object, which is enough for the selections to be
  // equal.
  expect([clone.equals(selection), clone.rows]).toEqual([true, new Set(["row"])]);
  clone.animation = new Animation();
  // Changing the animation clears the clone's keys but leaves the original's, so the two mustn't
  // share one set.
  expect([clone.keyframes.size, selection.keyframes.size, clone.isAnimationEmpty()]).toEqual([0, 1, false]);
});
