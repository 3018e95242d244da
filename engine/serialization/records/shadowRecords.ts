/*
 * Stores whether a shadow is cast and, for directional shadows, also the extent, building on the
 * plain shadow's functions in both directions. The version is written but not consulted on
 * loading.
 */
import { Vector3 } from "../../core/math";
import type { DirectionalShadow, Shadow } from "../../materials/environment/shadow";
import { readSwitch } from "./fieldTable";
import { deserializeVector3, type StoredVector3, serializeVector3 } from "./valueEncodings";

export interface ShadowRecord {
  readonly __version: 2;
  readonly casting?: boolean;
}

export interface DirectionalShadowRecord extends ShadowRecord {
  readonly extent?: StoredVector3;
}

export function serializeShadow({ casting }: Shadow): ShadowRecord {
  return { __version: 2, casting };
}

export function deserializeShadow(shadow: Shadow, { casting }: ShadowRecord): void {
  // A missing value turns casting off, even if the shadow had it on.
  shadow.casting = readSwitch(casting, false);
}

export function serializeShadowDirectional(shadow: DirectionalShadow): DirectionalShadowRecord {
  return { ...serializeShadow(shadow), extent: serializeVector3(shadow.extent) };
}

export function deserializeShadowDirectional(shadow: DirectionalShadow, data: DirectionalShadowRecord): void {
  deserializeShadow(shadow, data);
  // Without a stored extent the shadow keeps its own; otherwise it gets a new vector.
  if (data.extent) shadow.extent = deserializeVector3(new Vector3(), data.extent);
}
