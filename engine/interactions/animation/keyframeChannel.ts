import {
  getInterpolatedKeyframeValues,
  getInterpolatedValue,
  InterpolationType,
} from "../../core/math/interpolation";
import type { ChangeRecord } from "../../core/model/changeRecord";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { recalculateAutoEase } from "./autoEaseTangents";
import {
  Keyframe,
  type KeyframeChange,
  KeyframeChangeType,
  type KeyframeValue,
  type KeyframeValues,
} from "./keyframe";

/** Keys in a compact, read-only form, such as the bytes of a file. */
export interface PackedKeyframes {
  readonly length: number;
  timeAt(index: number): number;
  keyAt(index: number): KeyframeValues;
}

export type KeyframeSource = readonly Keyframe[] | PackedKeyframes;

/** `data` is the keyframe concerned. */
export type KeyframeChannelChange = ChangeRecord<KeyframeChannel, KeyframeChangeType>;

const { CONSTANT, LINEAR, HERMITE_NORMALIZED } = InterpolationType;

/**
 * The keys of one property of one object, in order of time. Packed keys are played and saved as they are; `Keyframe`
 * objects are created lazily.
 */
export class KeyframeChannel implements PackedKeyframes {
  readonly sigChange = new Signal<KeyframeChannelChange>();
  private packed: PackedKeyframes | null = null;
  private ownKeys: Keyframe[] = [];
  private unchanged: PackedKeyframes | null = null;
  /** The left key of the segment found last: playing rarely moves further than one segment per frame. */
  private lastIndex = 0;

  /** Takes the keys as they are: no sorting, no new tangents. */
  constructor(keyframes: KeyframeSource = []) {
    if ("timeAt" in keyframes) {
      this.packed = keyframes;
      this.unchanged = keyframes;
    } else {
      this.adopt([...keyframes]);
    }
  }

  /** The packed keys that the channel was made of, until a key is edited. */
  getUnchangedSource(): PackedKeyframes | null {
    return this.unchanged;
  }

  get length(): number {
    return (this.packed ?? this.ownKeys).length;
  }

  timeAt(index: number): number {
    return this.packed ? this.packed.timeAt(index) : this.ownKeys[index].time;
  }

  keyAt(index: number): KeyframeValues {
    return this.packed ? this.packed.keyAt(index) : this.ownKeys[index];
  }

  isEmpty(): boolean {
    return this.length === 0;
  }

  getKeyframes(): Keyframe[] {
    return [...this.keys];
  }

  /** The last key at exactly this time. */
  getKeyframeByTime(time: number): Keyframe | null {
    const key = this.keys[this.countUpTo(time) - 1];
    return key?.time === time ? key : null;
  }

  getPreviousAndNextKeyframe(time: number): { p: Keyframe | null; n: Keyframe | null } {
    const index = this.findSegment(time);
    return { p: this.keys[index] ?? null, n: this.keys[index + 1] ?? null };
  }

  /** Outside the keyed range the value is held. Null for an empty channel. */
  getValue(time: number): KeyframeValue | null {
    if (this.length === 0) return null;
    const index = this.findSegment(time);
    if (index < 0 || index === this.length - 1) return this.keyAt(Math.max(index, 0)).value;
    const left = this.keyAt(index);
    const right = this.keyAt(index + 1);
    const deltaTime = right.time - left.time;
    return getInterpolatedValue({
      interpolationType: left.interpolationType,
      deltaTime,
      time: (time - left.time) / deltaTime,
      prevPoint: left.value,
      prevTangent: left.tangentOut,
      nextPoint: right.value,
      nextTangent: right.tangentIn,
    });
  }

  /** A key that could be inserted at this time without moving the curve there. */
  getValuesForKeyframe(time: number): KeyframeValues | null {
    const { p: left, n: right } = this.getPreviousAndNextKeyframe(time);
    if (left && right) {
      const length = right.time - left.time;
      const fraction = (time - left.time) / length;
      const { p, t, i } = getInterpolatedKeyframeValues(
        left.interpolationType,
        length,
        fraction,
        left.value,
        left.tangentOut,
        right.value,
        right.tangentIn,
      );
      return { time, value: p, interpolationType: i, tangentIn: t, tangentOut: t };
    }
    const nearest = left ?? right;
    if (nearest === null) return null;
    const { value, interpolationType } = nearest;
    if (interpolationType !== HERMITE_NORMALIZED)
      return { time, value, interpolationType: interpolationType === LINEAR ? LINEAR : CONSTANT };
    const tangent = nearest.getZeroTangent() ?? undefined;
    return { time, value, interpolationType, tangentIn: tangent, tangentOut: tangent };
  }

  addKeyframe(undoredo: Recorder, key: Keyframe): Keyframe {
    const restoreTangents = this.rememberTangents(key.time);
    runEdit(
      undoredo,
      () => this.atomicAdd(key),
      () => {
        this.atomicDelete(key);
        restoreTangents();
      },
    );
    return key;
  }

  deleteKeyframe(undoredo: Recorder, key: Keyframe): void {
    const restoreTangents = this.rememberTangents(key.time);
    runEdit(
      undoredo,
      () => this.atomicDelete(key),
      () => {
        this.atomicAdd(key);
        restoreTangents();
      },
    );
  }

  /** Returns a step for undos: an edit of a key at this time makes new tangents for it and its neighbours. */
  rememberTangents(time: number): () => void {
    const end = this.countUpTo(time);
    let previous = end - 1;
    while (this.keys[previous]?.time === time) previous--;
    const near = this.keys.slice(Math.max(previous, 0), end + 1);
    const tangents = near.map((key) => [key, key.tangentIn, key.tangentOut] as const);
    return () => {
      for (const [key, tangentIn, tangentOut] of tangents) Object.assign(key, { tangentIn, tangentOut });
    };
  }

  /** The key is inserted after those with the same time. */
  atomicAdd(key: Keyframe): void {
    const index = this.countUpTo(key.time);
    this.bindKeyframe(key);
    this.keys.splice(index, 0, key);
    this.recalculateAutoEase(index);
    this.emit(KeyframeChangeType.ADD, key);
  }

  /** The key loses all its listeners. */
  atomicDelete(key: Keyframe): void {
    const index = this.keys.indexOf(key);
    if (index < 0) return;
    key.sigChange.disconnectAll();
    this.keys.splice(index, 1);
    this.recalculateAutoEase(index);
    this.emit(KeyframeChangeType.REMOVE, key);
  }

  bindKeyframe(key: Keyframe): void {
    key.sigChange.connect(this.onKeyChange, this);
  }

  recalculateAutoEase(index: number): void {
    recalculateAutoEase(this.keys, index);
  }

  sortKeyframes(): void {
    this.keys.sort((a, b) => a.time - b.time);
  }

  private get keys(): Keyframe[] {
    const { packed } = this;
    if (packed !== null) {
      this.packed = null;
      this.adopt(Array.from({ length: packed.length }, (_, index) => new Keyframe(packed.keyAt(index))));
    }
    return this.ownKeys;
  }

  /** How many keys are at this time or before it. */
  private countUpTo(time: number): number {
    const { keys } = this;
    let low = 0;
    let high = keys.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (keys[middle].time > time) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  private adopt(keys: Keyframe[]): void {
    this.ownKeys = keys;
    for (const key of keys) this.bindKeyframe(key);
  }

  /** The index of the key on the left of a time: -1 up to the first key, the last index from the last key on. */
  private findSegment(time: number): number {
    const last = this.length - 1;
    if (last <= 0 || time <= this.timeAt(0)) {
      this.lastIndex = 0;
      return -1;
    }
    let index = this.lastIndex;
    if (this.timeAt(last) <= time) index = last;
    else if (this.segmentHolds(index + 1, time)) index++;
    else if (this.segmentHolds(index - 1, time)) index--;
    else if (!this.segmentHolds(index, time)) {
      index = 0;
      while (index < last - 1 && time >= this.timeAt(index + 1)) index++;
    }
    this.lastIndex = index;
    return index;
  }

  private segmentHolds(index: number, time: number): boolean {
    return (
      index >= 0 && index < this.length - 1 && this.timeAt(index) <= time && time < this.timeAt(index + 1)
    );
  }

  private onKeyChange({ self: key, type }: KeyframeChange): void {
    const hasMoved = type === KeyframeChangeType.TIME || type === KeyframeChangeType.DEFAULT;
    const becameSmooth =
      type === KeyframeChangeType.INTERPOLATION_TYPE && key.interpolationType === HERMITE_NORMALIZED;
    if (hasMoved || becameSmooth || type === KeyframeChangeType.VALUE) {
      const from = this.keys.indexOf(key);
      if (hasMoved) this.sortKeyframes();
      const to = this.keys.indexOf(key);
      this.recalculateAutoEase(from);
      if (to !== from) this.recalculateAutoEase(to);
    }
    this.emit(type, key);
  }

  private emit(type: KeyframeChangeType, key: Keyframe): void {
    this.unchanged = null;
    this.sigChange.emit({ self: this, type, data: key });
  }
}
