/*
 * Turns glTF animation channels into keys on whole frames and writes them as USD time samples.
 * `prepareAnimations` gathers the keys by record, with `readKeys` thinning them out and roots
 * being converted on the way. `writeAnimation` then takes a record with its keys and uses the
 * record's own value for whatever has none. It returns the names of the operations it wrote, in
 * the order in which they have to be applied.
 */
import { Quaternion, Vector3 } from "../../core/math";
import type { GltfAnimation } from "../../interactions/animation/animationExport";
import { type ExportObjectData, Z_UP_TO_Y_UP } from "../../scene/plugin/exportObjectData";
import { vectorToString } from "./usdText";
import type { USDWriter } from "./usdWriter";

/**
 * The main layer states this same number as its time codes per second; if the two differed,
 * animations would play at the wrong speed.
 */
export const FRAMES_PER_SECOND = 100;

export interface FrameKey<Value> {
  readonly frameIdx: number;
  readonly data: Value;
}

/**
 * A missing list means that this part isn't animated and the record's own value holds.
 */
export interface FrameAnimation {
  position?: FrameKey<Vector3>[];
  rotation?: FrameKey<Quaternion>[];
  scale?: FrameKey<Vector3>[];
}

export function timeToFrame(seconds: number): number {
  return Math.round(seconds * FRAMES_PER_SECOND);
}

/** USD writes the w of a quaternion first. */
export function valueToString(value: Vector3 | Quaternion): string {
  return vectorToString(value instanceof Quaternion ? [value.w, value.x, value.y, value.z] : value);
}

/** The keys of each animated record. Those of roots are converted to metres and to y up, as the roots are. */
export function prepareAnimations(
  { channels }: GltfAnimation,
  records: readonly ExportObjectData[],
  unitMeters: number,
): Map<ExportObjectData, FrameAnimation> {
  const animations = new Map<ExportObjectData, FrameAnimation>();
  for (const { targetNodeIdx, targetPath, time, values } of channels) {
    if (targetPath === "weights") continue;
    const record = records[targetNodeIdx];
    // Position, rotation and scale come in separate channels, so those of one record are merged
    // into one entry.
    const animation = animations.get(record) ?? {};
    animations.set(record, animation);
    const frames = time.map(timeToFrame);
    const isRoot = record.isRoot();
    const factor = isRoot ? unitMeters : 1;
    // A change of units leaves rotations alone, so they get no factor. Scales don't swap axes,
    // because they act before the rotation, which already carries the turn to y up.
    if (targetPath === "rotation")
      animation.rotation = rotationChannelToFrameRotation(frames, values, isRoot);
    else if (targetPath === "scale")
      animation.scale = channelDataToFrameData3(frames, values, { factor, absolute: true });
    else animation.position = channelDataToFrameData3(frames, values, { factor, switchUp: isRoot });
  }
  return animations;
}

export function rotationChannelToFrameRotation(
  frames: readonly number[],
  values: readonly number[],
  isRoot: boolean,
): FrameKey<Quaternion>[] {
  const keys = readKeys(frames, values, 4, (at) => new Quaternion().fromArray(values, at));
  // Multiplied from the left, so that the turn to y up comes after the key's own rotation.
  if (isRoot) for (const { data } of keys) data.premultiply(Z_UP_TO_Y_UP);
  return keys;
}

export function channelDataToFrameData3(
  frames: readonly number[],
  values: readonly number[],
  { factor = 1, switchUp = false, absolute = false },
): FrameKey<Vector3>[] {
  const keys = readKeys(frames, values, 3, (at) =>
    new Vector3().fromArray(values, at).multiplyScalar(factor),
  );
  for (const { data } of keys) {
    // The point (1, 2, 3) with z up becomes (1, 3, -2) with y up.
    if (switchUp) data.set(data.x, data.z, -data.y);
    if (absolute) data.fromArray(data.toArray().map(Math.abs));
  }
  return keys;
}

/** Skips tangents, keys that equal both of their neighbours, and all but the last key of a frame. */
function readKeys<Value extends Iterable<number>>(
  frames: readonly number[],
  values: readonly number[],
  size: number,
  read: (at: number) => Value,
): FrameKey<Value>[] {
  // Cubic keys hold an in-tangent, the value and an out-tangent: a stride of 9 for a size of 3
  // puts the value at 3. Otherwise the stride equals the size and the value is at 0.
  const stride = values.length / frames.length;
  // Times 0.101 and 0.104 both fall on frame 10, and the later one stays. The filter has to follow
  // the map directly, as its index also points into `frames`.
  const keys = frames
    .map((frameIdx, k) => ({ frameIdx, data: read(k * stride + (stride > size ? size : 0)) }))
    .filter(({ frameIdx }, k) => frameIdx !== frames[k + 1]);
  // Comparing the written text makes keys equal when they differ only beyond the rounding.
  const texts = keys.map(({ data }) => vectorToString(data));
  // The first and last keys stay, having no neighbour on one side. Of A, A, A, B the second is
  // dropped; the third must stay, or the change to B would start too early.
  return keys.filter((_, k) => texts[k] !== texts[k - 1] || texts[k] !== texts[k + 1]);
}

/** Writes the transform of an animated record and returns the names of its operations. */
export function writeAnimation(
  writer: USDWriter,
  record: ExportObjectData,
  animation: FrameAnimation,
): string[] {
  const { position, quaternion, scale } = record;
  const operations = [
    ["double3", "xformOp:translate", animation.position, position, position.equals(new Vector3())],
    ["quatd", "xformOp:orient", animation.rotation, quaternion, quaternion.equals(new Quaternion())],
    ["double3", "xformOp:scale", animation.scale, scale, scale.equals(new Vector3(1, 1, 1))],
  ] as const;
  const names: string[] = [];
  for (const [type, name, keys, value, isNeutral] of operations) {
    // An operation with keys is written even if the record's own value is neutral.
    if (!keys && isNeutral) continue;
    if (keys)
      writer.appendTimeSamples(
        `${type} ${name}`,
        keys.map(({ frameIdx, data }) => [frameIdx, valueToString(data)]),
      );
    else writer.appendLine(`${type} ${name} = ${valueToString(value)}`);
    names.push(name);
  }
  return names;
}
