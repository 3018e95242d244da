import { Quaternion, Vector3 } from "../../core/math";
import {
  calculateAutoEaseTangentsNumber,
  calculateAutoEaseTangentsQuaternion,
  calculateAutoEaseTangentsVector3,
} from "../../core/math/autoEase";
import { InterpolationType } from "../../core/math/interpolation";
import type { Keyframe, KeyframeValue } from "./keyframe";

/** Updates the tangents of the smooth keys around an index where a key was added, removed or changed. */
export function recalculateAutoEase(keys: readonly Keyframe[], index: number): void {
  for (let i = index - 1; i <= index + 1; i++) {
    const key: Keyframe | undefined = keys[i];
    if (key?.interpolationType !== InterpolationType.HERMITE_NORMALIZED) continue;
    if (i > 0 && i < keys.length - 1)
      setTangents(key, calculateTangentsForKeyframe(keys[i - 1], key, keys[i + 1]));
    // A neighbour that has become the first or last key keeps its tangents.
    else if (i === index) setTangents(key, getLevelTangent(key.value));
  }
}

function calculateTangentsForKeyframe(prev: Keyframe, key: Keyframe, next: Keyframe): KeyframeValue | null {
  const times = [prev.time, key.time, next.time] as const;
  const { value } = key;
  // The keys of a channel hold values of one kind.
  const values = <T>(middle: T) => [prev.value as T, middle, next.value as T] as const;
  if (typeof value === "number") return calculateAutoEaseTangentsNumber(times, values(value));
  if (value instanceof Vector3) return calculateAutoEaseTangentsVector3(times, values(value));
  return value instanceof Quaternion ? calculateAutoEaseTangentsQuaternion(times, values(value)) : null;
}

function getLevelTangent(value: KeyframeValue): KeyframeValue | null {
  if (typeof value === "number") return 0;
  if (value instanceof Vector3) return new Vector3();
  return value instanceof Quaternion ? new Quaternion(0, 0, 0, 0) : null;
}

function setTangents(key: Keyframe, tangent: KeyframeValue | null): void {
  if (tangent === null) return;
  key.tangentIn = tangent;
  key.tangentOut = tangent;
}
