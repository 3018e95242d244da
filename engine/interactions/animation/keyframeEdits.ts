/*
 * Edits keys across all channels of an animation: one function reverses them in time, the other
 * deletes keys that moved keys have landed on. Both work on lists of keys gathered per channel,
 * and pass their changes to the undo recorder.
 */
import { InterpolationType } from "../../core/math/interpolation";
import { type Recorder, runEdit, type UndoRedo } from "../../core/undoRedo";
import type { Animation } from "./animation";
import type { Keyframe } from "./keyframe";

const { EASE_IN_CUBIC, EASE_OUT_CUBIC } = InterpolationType;
/**
 * Types missing here stay the same when mirrored.
 */
const MIRRORED: Partial<Record<InterpolationType, InterpolationType>> = {
  EASE_IN_CUBIC: EASE_OUT_CUBIC,
  EASE_OUT_CUBIC: EASE_IN_CUBIC,
};

/** The type that each key takes when its channel is mirrored: its segment is then the one that led to it. */
export function invertInterpolationTypes(keys: readonly Keyframe[]): InterpolationType[] {
  const types = keys.map(({ interpolationType }) => MIRRORED[interpolationType] ?? interpolationType);
  // Needs keys in order of time. EASE_IN_CUBIC, LINEAR, CONSTANT become CONSTANT, EASE_OUT_CUBIC,
  // LINEAR: the last key, now first, takes LINEAR from the segment that led to it.
  return [...types.slice(-1), ...types.slice(0, -1)];
}

export function invertKeyframes(animation: Animation, undoredo: UndoRedo, emitInvert: () => void): void {
  const channels = getKeyLists(animation);
  const keys = channels.flat();
  const { start, end } = animation;
  // The range moves so that keys after its end don't land before 0.
  const overhang = keys.reduce((last, { time }) => Math.max(last, time), -Infinity) - end;
  // With a range of 1 to 10 and a last key at 13, the overhang is 3 and the shift 2, so that key
  // lands on 10 + 2 + 1 - 13 = 0. Without keys the overhang is -Infinity and the shift 0.
  const shift = overhang > 0 && start < overhang ? overhang - start : 0;

  const writeKeys = (times: readonly number[], types: readonly InterpolationType[]) => () =>
    keys.forEach((key, i) => {
      key.time = times[i];
      key.interpolationType = types[i];
    });
  const writeRange = (offset: number) => () => {
    animation.start = start + offset;
    animation.end = end + offset;
  };
  // Saved because writing times makes the channels compute new tangents; the undo puts these back
  // last.
  const tangents = keys.map(({ tangentIn, tangentOut }) => ({ tangentIn, tangentOut }));
  const times = keys.map(({ time }) => time);
  const types = keys.map(({ interpolationType }) => interpolationType);
  const mirroredTimes = times.map((time) => end + shift + start - time);

  // Paired with the last edit: the callback runs after the other changes both when doing and when
  // undoing in reverse order.
  runEdit(undoredo, () => {}, emitInvert);
  runEdit(undoredo, writeKeys(mirroredTimes, channels.flatMap(invertInterpolationTypes)), () => {
    writeKeys(times, types)();
    keys.forEach((key, i) => void Object.assign(key, tangents[i]));
  });
  runEdit(undoredo, writeRange(shift), writeRange(0));
  runEdit(undoredo, emitInvert, () => {});
}

export function mergeKeyframes(
  animation: Animation,
  undoredo: Recorder,
  movedKeys: Iterable<Keyframe>,
): Set<string> {
  const moved = new Set(movedKeys);
  const covered = new Set<string>();
  for (const keys of getKeyLists(animation)) {
    for (const key of keys) {
      if (!moved.has(key) || covered.has(key.uuid)) continue;
      // Only exactly equal times in the same channel count. If two moved keys coincide, the first
      // in the list survives, since the covered one is skipped above.
      for (const other of keys) if (other !== key && other.time === key.time) covered.add(other.uuid);
    }
  }
  if (covered.size > 0) animation.deleteKeyframesByIds(undoredo, covered);
  return covered;
}

function getKeyLists(animation: Animation): Keyframe[][] {
  return [...animation.getKeyframes().values()].flatMap((paths) => [...paths.values()]);
}
