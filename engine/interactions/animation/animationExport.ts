import { Euler, Quaternion } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import {
  STATE_COMMON_PLUGIN_FIELDS as FIELDS,
  isMorphWeightField,
  isTransformationState,
  morphWeightField,
  morphWeightIndex,
} from "../../core/model/stateFields";
import type { Plugin } from "../../scene/plugin/plugin";
import { RotationType } from "../../scene/plugin/pluginTransform";
import type { Animation } from "./animation";
import { Keyframe, type KeyframeValue, type KeyframeValues } from "./keyframe";
import { KeyframeChannel } from "./keyframeChannel";

export type GltfInterpolation = "LINEAR" | "STEP" | "CUBICSPLINE";

interface Sampler {
  readonly interpolation: GltfInterpolation;
  /** In seconds, ascending from 0. */
  readonly time: readonly number[];
  /** With "CUBICSPLINE", each key has its incoming tangents, its values and its outgoing tangents. */
  readonly values: readonly number[];
}

export interface GltfAnimationChannel extends Sampler {
  /** The index of an export record. */
  readonly targetNodeIdx: number;
  readonly targetPath: "translation" | "rotation" | "scale" | "weights";
}

export interface GltfAnimation {
  readonly name: string;
  readonly channels: readonly GltfAnimationChannel[];
}

/** Returns the value that a state field has outside animations. */
export type BaseValueSource = (object: Plugin, field: string) => unknown;

type Keys = readonly KeyframeValues[];

const { CONSTANT, LINEAR, HERMITE_NORMALIZED } = InterpolationType;
const POSITION = [FIELDS.POSITION_X, FIELDS.POSITION_Y, FIELDS.POSITION_Z];
const SCALE = [FIELDS.SCALE_X, FIELDS.SCALE_Y, FIELDS.SCALE_Z];
const EULER: readonly string[] = [FIELDS.EULER_X, FIELDS.EULER_Y, FIELDS.EULER_Z];
const KEY_TYPES = { STEP: CONSTANT, LINEAR, CUBICSPLINE: HERMITE_NORMALIZED } as const;
/** Between two keys. A damaged angle would ask for more keys than there is memory. */
const MAX_QUARTER_TURNS = 2 ** 12;

/** The transforms and morph weights of an animation, for the records of an export; null when it moves none of them. */
export function buildGltfAnimation(
  animation: Animation,
  getBaseValue: BaseValueSource,
  records: readonly { readonly boundLoId: string }[],
): GltfAnimation | null {
  const { start, end } = animation;
  const sources = [...animation.channels].map(
    ([object, paths]) => [object, [...paths].filter(([path]) => isExported(object, path))] as const,
  );
  // All channels get keys at the same times.
  const times = new Set([start, end]);
  for (const [, paths] of sources)
    for (const [, channel] of paths) for (let i = 0; i < channel.length; i++) times.add(channel.timeAt(i));
  const sortedTimes = [...times].filter((time) => start <= time && time <= end).sort((a, b) => a - b);
  if (sortedTimes.length === 0) return null;

  const targets = new Map<string, number[]>();
  for (const [index, { boundLoId }] of records.entries())
    targets.set(boundLoId, [...(targets.get(boundLoId) ?? []), index]);

  const channels = sources.flatMap(([object, paths]) => {
    const indices = targets.get(object.getDatabaseId());
    if (!indices) return [];
    const keys = new Map(paths.map(([path, channel]) => [path, resample(channel, sortedTimes)]));
    const getBase = (field: string) => {
      const value = getBaseValue(object, field);
      // The base state holds a formula where the user typed one.
      return Number((typeof value === "string" ? object.getStateField(field, true) : value) ?? 0);
    };
    const samplers = buildSamplers(keys, getBase, start);
    return indices.flatMap((targetNodeIdx) => samplers.map((sampler) => ({ targetNodeIdx, ...sampler })));
  });
  return channels.length > 0 ? { name: animation.getName(), channels } : null;
}

export function getGltfInterpolation(keys: Keys): GltfInterpolation {
  if (keys.every(({ interpolationType }) => interpolationType === HERMITE_NORMALIZED)) return "CUBICSPLINE";
  return keys.some(({ interpolationType }) => interpolationType === CONSTANT) ? "STEP" : "LINEAR";
}

/** An object follows only one of the two forms of its rotation. */
function isExported(object: Plugin, path: string): boolean {
  const isEuler = object.getOrientationType() === RotationType.EULER;
  return (
    isTransformationState(path) !== null && !(isEuler ? path === FIELDS.QUATERNION : EULER.includes(path))
  );
}

/** The keys of a channel at the sorted times. */
function resample(source: KeyframeChannel, sortedTimes: readonly number[]): Keys {
  const keys = Array.from({ length: source.length }, (_, i) => source.keyAt(i));
  if (keys.length > 0 && getGltfInterpolation(keys) === "CUBICSPLINE") return splitCurve(keys, sortedTimes);
  let left = 0;
  return sortedTimes.map((time) => {
    while (keys[left + 1]?.time <= time) left++;
    return {
      time,
      value: source.getValue(time) ?? 0,
      interpolationType: keys[left]?.interpolationType ?? LINEAR,
    };
  });
}

/** Adds keys without changing the curve, as adding them to a channel would by easing the others anew. */
function splitCurve(keys: Keys, sortedTimes: readonly number[]): Keys {
  // The value is held beyond the ends, whatever tangents point there.
  const own = keys.map(({ time, value, interpolationType, tangentIn, tangentOut }, i) => ({
    ...{ time, value, interpolationType },
    tangentIn: i > 0 ? tangentIn : undefined,
    tangentOut: i < keys.length - 1 ? tangentOut : undefined,
  }));
  const curve = toChannel(own);
  const byTime = new Map(own.map((key) => [key.time, key]));
  return sortedTimes.flatMap((time) => byTime.get(time) ?? curve.getValuesForKeyframe(time) ?? []);
}

function toChannel(keys: Keys): KeyframeChannel {
  return new KeyframeChannel({ length: keys.length, timeAt: (i) => keys[i].time, keyAt: (i) => keys[i] });
}

function buildSamplers(keys: ReadonlyMap<string, Keys>, getBase: (field: string) => number, start: number) {
  const weightCount = Math.max(-1, ...[...keys.keys()].filter(isMorphWeightField).map(morphWeightIndex)) + 1;
  const weights = Array.from({ length: weightCount }, (_, i) => morphWeightField(i));
  const getColumns = (fields: readonly string[]) => fields.map((field) => keys.get(field) ?? getBase(field));
  const rotation = keys.get(FIELDS.QUATERNION) ?? eulerToQuaternionKeys(getColumns(EULER));
  const columnsByPath = [
    ["translation", getColumns(POSITION)],
    ["scale", getColumns(SCALE)],
    ["rotation", rotation ? [rotation] : []],
    ["weights", getColumns(weights)],
  ] as const;
  return columnsByPath.flatMap(([targetPath, columns]) =>
    columns.some(isAnimated) ? { targetPath, ...buildSampler(columns, start) } : [],
  );
}

/** One component of a target: its keys, or the value that it keeps. */
type Column = Keys | number;

const isAnimated = (column: Column) => typeof column !== "number";

/** The animated columns have their keys at the same times. */
function buildSampler(columns: readonly Column[], start: number): Sampler {
  const animated = columns.filter(isAnimated);
  const interpolation = getGltfInterpolation(animated.flat());
  const parts =
    interpolation === "CUBICSPLINE" ? (["tangentIn", "value", "tangentOut"] as const) : (["value"] as const);
  const allTimes = animated[0].map((key) => key.time - start);
  const time: number[] = [];
  const values: number[] = [];
  for (const [i, keyTime] of allTimes.entries()) {
    // Files hold 32-bit times, which must rise strictly.
    if (Math.fround(keyTime) === Math.fround(allTimes[i + 1])) continue;
    time.push(keyTime);
    for (const part of parts) {
      for (const column of columns) {
        if (!isAnimated(column)) values.push(part === "value" ? column : 0);
        else values.push(...toNumbers(column[i][part], column[i].value));
      }
    }
  }
  return { interpolation, time, values };
}

/** A missing tangent is as many zeros as the key's value has components. */
function toNumbers(part: KeyframeValue | undefined, value: KeyframeValue): number[] {
  if (typeof value === "number") return [typeof part === "number" ? part : 0];
  return part instanceof Quaternion ? part.toArray() : [0, 0, 0, 0];
}

/** Quaternions take the short way, so there are keys in between where an angle changes by more than a quarter turn. */
function eulerToQuaternionKeys(axes: readonly Column[]): Keys | null {
  const animated = axes.filter(isAnimated);
  if (animated.length === 0) return null;
  const interpolation = getGltfInterpolation(animated.flat());
  const isCubicInPart = interpolation === "CUBICSPLINE" && animated.length < axes.length;
  const interpolationType = isCubicInPart ? LINEAR : KEY_TYPES[interpolation];

  const curves = axes.map((keys) => (isAnimated(keys) ? toChannel(keys) : keys));
  const getAngles = (time: number) =>
    curves.map((curve) => (typeof curve === "number" ? curve : Number(curve.getValue(time))));
  const result = new KeyframeChannel();
  const add = (time: number) => {
    const [x, y, z] = getAngles(time);
    const value = new Quaternion().setFromEuler(new Euler(x, y, z));
    result.atomicAdd(new Keyframe({ time, value, interpolationType }));
  };
  for (const [i, { time }] of animated[0].entries()) {
    add(time);
    const nextTime = animated[0][i + 1]?.time;
    if (nextTime === undefined || interpolationType === CONSTANT) continue;
    const [from, to] = [getAngles(time), getAngles(nextTime)];
    const turn = Math.max(...from.map((angle, axis) => Math.abs(to[axis] - angle)));
    const pieces = Math.min(Math.ceil((2 * turn) / Math.PI), MAX_QUARTER_TURNS);
    for (let k = 1; k < pieces; k++) add(time + (k * (nextTime - time)) / pieces);
  }
  return result.getKeyframes();
}
