import { Quaternion } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { STATE_COMMON_PLUGIN_FIELDS as FIELDS, morphWeightField } from "../../core/model/stateFields";
import type { KeyframeValues } from "../../interactions/animation/keyframe";
import type { PackedKeyframes } from "../../interactions/animation/keyframeChannel";

/**
 * Files hide objects by a scale of 0, which can't be inverted. The 0.01 that scene objects take instead may be the full
 * size of one whose mesh is in centimetres.
 */
export const LEAST_SCALE = 1e-9;

export type ImportPath = "position" | "rotation" | "scale" | "weights";

/** The keys of one property, in arrays: captured motion has millions. */
export interface ImportKeyframes {
  /** In seconds. */
  readonly times: ArrayLike<number>;
  /** `size` numbers per key; with tangents three times as many: incoming tangent, value, outgoing tangent. */
  readonly values: ArrayLike<number>;
  readonly size: number;
  readonly hasTangents?: boolean;
  /** Linear by default. */
  readonly interpolation?: InterpolationType;
}

export class ImportAnimation {
  /** By the index of the animated node. */
  readonly channels = new Map<number, Map<ImportPath, ImportKeyframes>>();
  start = Number.POSITIVE_INFINITY;
  end = 0;

  constructor(readonly name = "Animation") {}

  /** Replaces earlier keys of that property. */
  setChannel(node: number, path: ImportPath, keyframes: ImportKeyframes): void {
    this.channels.set(node, (this.channels.get(node) ?? new Map()).set(path, keyframes));
    this.includeTimes(keyframes.times);
  }

  includeTimes(times: ArrayLike<number>): void {
    for (let i = 0; i < times.length; i++) {
      if (times[i] < this.start) this.start = times[i];
      if (times[i] > this.end) this.end = times[i];
    }
  }
}

/** One component of imported keys, or all four as a quaternion, in the form that an animation plays. */
class ChannelView implements PackedKeyframes {
  readonly length: number;

  constructor(
    private readonly keys: ImportKeyframes,
    private readonly order: readonly number[] | null,
    private readonly component: number | "quaternion",
    /** Takes the place of zeros. */
    private readonly zero = 0,
  ) {
    this.length = (order ?? keys.times).length;
  }

  timeAt(index: number): number {
    return this.keys.times[this.order?.[index] ?? index];
  }

  keyAt(index: number): KeyframeValues {
    const { times, hasTangents, interpolation: interpolationType = InterpolationType.LINEAR } = this.keys;
    const key = this.order?.[index] ?? index;
    const time = times[key];
    if (!hasTangents) return { time, value: this.read(key) || this.zero, interpolationType };
    const [tangentIn, value, tangentOut] = [
      this.read(3 * key),
      this.read(3 * key + 1) || this.zero,
      this.read(3 * key + 2),
    ];
    return { time, value, interpolationType, tangentIn, tangentOut };
  }

  private read(item: number): number | Quaternion {
    const { values, size } = this.keys;
    const { component } = this;
    return component === "quaternion"
      ? new Quaternion().fromArray(values, item * size)
      : values[item * size + component];
  }
}

/** The keys by ascending time, of equal times the last; null when they are in that order already. */
function findKeyOrder(times: ArrayLike<number>): number[] | null {
  let i = 1;
  while (i < times.length && times[i - 1] < times[i]) i++;
  if (i >= times.length) return null;
  const keyByTime = new Map<number, number>();
  for (let key = 0; key < times.length; key++) keyByTime.set(times[key], key);
  return [...keyByTime.values()].sort((a, b) => times[a] - times[b]);
}

const VECTOR_FIELDS = {
  position: [FIELDS.POSITION_X, FIELDS.POSITION_Y, FIELDS.POSITION_Z],
  scale: [FIELDS.SCALE_X, FIELDS.SCALE_Y, FIELDS.SCALE_Z],
};

/** Splits imported keys into the engine's channels. The file's tangents are kept. */
export function importedToQeltChannel(
  path: ImportPath,
  keyframes: ImportKeyframes,
): [path: string, PackedKeyframes][] {
  const order = findKeyOrder(keyframes.times);
  if (path === "rotation") return [[FIELDS.QUATERNION, new ChannelView(keyframes, order, "quaternion")]];
  const fields =
    path === "weights"
      ? Array.from({ length: keyframes.size }, (_, i) => morphWeightField(i))
      : VECTOR_FIELDS[path];
  const zero = path === "scale" ? LEAST_SCALE : 0;
  return fields.map((field, component) => [field, new ChannelView(keyframes, order, component, zero)]);
}
