/*
 * Plays animations through the library frame by frame and reads the object's x after each frame.
 * Because x is keyed to equal the time, the positions listed in the tests are also playhead times.
 * The tests cover the playback types, pausing, stopping and restarting, previewing, replacing an
 * object and moving it to a state.
 */
import { expect, it } from "vitest";
import { UndoRedo } from "../../core/undoRedo";
import { State } from "../../scene/plugin/state";
import { objectAt } from "../testing/testParts";
import { Animation } from "./animation";
import { AnimationLibrary } from "./animationLibrary";
import type { AnimationPlaybackType } from "./playback";

/** An animation that sets x to the time, from 0 to 10. */
function setUp(playbackType: AnimationPlaybackType, start = 1, end = 3) {
  // The keys lie outside the default window of 1 to 3, so x tells a clamped or wrapped time apart
  // from a value held at a key.
  const object = objectAt();
  const animation = Object.assign(new Animation(), { playbackType, start, end });
  for (const time of [0, 10])
    animation.setKeyframe(null, {
      plugin: object,
      path: "position_x",
      time,
      value: time,
      interpolationType: "LINEAR",
    });
  const library = new AnimationLibrary();
  library.add(animation);
  const run = (frames: number, deltaTime = 750) =>
    Array.from({ length: frames }, () => {
      // The step is in milliseconds: the default 750 moves x by 0.75.
      library.applyAnimations(deltaTime);
      return Math.round(object.getPosition().x * 100) / 100;
    });
  return { object, animation, library, run };
}

// After 2.5 the next step would reach 3.25. SINGLE and PINGPONG stop at 3, and PINGPONG turns back
// on the following frame, while REPEAT carries the extra 0.25 over to 1.25.
it.each<[AnimationPlaybackType, number[], boolean]>([
  ["SINGLE", [1.75, 2.5, 3, 3, 3, 3, 3], false],
  ["REVERSE", [2.25, 1.5, 1, 1, 1, 1, 1], false],
  ["REPEAT", [1.75, 2.5, 1.25, 2, 2.75, 1.5, 2.25], true],
  ["PINGPONG", [1.75, 2.5, 3, 2.25, 1.5, 1, 1.75], true],
])("plays %s", (type, positions, keepsPlaying) => {
  const { library, run } = setUp(type);
  library.playAnimations();
  expect(run(1, 0)).toEqual([type === "REVERSE" ? 3 : 1]);
  expect(run(7)).toEqual(positions);
  expect([library.hasPlayingAnimation(), library.getPausedAnimations().size]).toEqual([keepsPlaying, 0]);
});

it.each<[AnimationPlaybackType, number[]]>([
  ["SINGLE", [1, 1.75]],
  ["REVERSE", [3, 2.25]],
])("starts a finished %s play over", (type, positions) => {
  // Four frames make 3 seconds, enough to finish the 2-second window. The first frame after the
  // restart shows the starting position itself.
  const { library, animation, run } = setUp(type);
  library.playAnimationFromTime(animation, null, null, false);
  run(4);
  library.playAnimationFromTime(animation);
  expect(run(2)).toEqual(positions);
});

it("repeats an empty range without leaving it", () => {
  const { library, run } = setUp("REPEAT", 2, 2);
  library.playAnimations();
  expect(run(2)).toEqual([2, 2]);
});

it("resumes in the direction in which it was paused, and returns what a stop should reset", () => {
  // Four frames give 1.75, 2.5, 3 and 2.25, so the pause falls on the way back; resuming at 2.75
  // must then go down to 2. The end signal reports the time reached at both the pause and the
  // stop.
  const { library, animation, object, run } = setUp("PINGPONG");
  const ends: number[] = [];
  library.sigAnimationEnd.connect(({ t }) => ends.push(t));
  library.playAnimations();
  run(4);
  library.pauseAndPlayAnimation(animation);
  expect(run(2)).toEqual([2.25, 2.25]);
  library.playAnimationFromTime(animation, 2.75);
  expect(run(1)).toEqual([2]);
  expect([...(library.stopAnimations().get(object) ?? [])]).toEqual(["position_x"]);
  expect(ends).toEqual([2.25, 2]);
});

it("writes only to previewed objects, and to an object's replacement", () => {
  // The time runs on while the first object isn't written to, so after two frames the replacement
  // gets 1 + 2 × 0.75 = 2.5.
  const { library, object, run } = setUp("REPEAT");
  const other = objectAt();
  const history = new UndoRedo();
  library.playAnimations();
  library.setPreviewableData([other]);
  expect(run(1)).toEqual([0]);
  library.replacePluginFromAll(object, other, history);
  run(1);
  expect(other.getPosition().x).toBe(2.5);
  history.undo();
  expect(library.getAllAnimatedPlugins()[0]).toBe(object);
});

it("moves an object to a state in two seconds", () => {
  const { library, object, run } = setUp("SINGLE");
  library.createAndPlayAnimationFromState(
    object,
    new State([
      ["position_x", 8],
      ["visibility", false],
    ]),
  );
  // x goes from 0 to 8, passing 4 after one second. Visibility stays as it was, and only the
  // animation from the setup remains in the library.
  expect(run(4, 1000)).toEqual([4, 8, 8, 8]);
  expect([object.isVisible(), library.hasPlayingAnimation(), library.getAll().length]).toEqual([
    true,
    false,
    1,
  ]);
});
