/*
 * Works on keyframes grouped by object and then by property path. Keys are picked out of an
 * animation by id, copied if wanted, and turned into flat records that `pasteKeyframes` writes
 * into an animation one at a time. The records carry a key's time, value, interpolation and
 * tangents but not its id, so identity ends at the flattening step.
 */
import type { Recorder } from "../../core/undoRedo";
import { mapValues } from "../../core/values/mapValues";
import type { Plugin } from "../../scene/plugin/plugin";
import type { Animation } from "./animation";
import type { Keyframe, KeyframeValues } from "./keyframe";

/** The keys of an animation by object and property path. */
export type KeyframesMap = Map<Plugin, Map<string, Keyframe[]>>;

export interface KeyframeRecord extends KeyframeValues {
  readonly plugin: Plugin;
  readonly path: string;
}

/** Holds only the objects and paths in which a key matched. */
export function selectKeyframesByIds(
  animation: Animation,
  ids: ReadonlySet<string>,
  clone = false,
): KeyframesMap {
  const selected: KeyframesMap = new Map();
  for (const [plugin, paths] of animation.getKeyframes()) {
    for (const [path, keys] of paths) {
      const matches = keys.filter(({ uuid }) => ids.has(uuid));
      // The inner map is made at an object's first match and reused for its later paths.
      if (matches.length > 0) selected.set(plugin, (selected.get(plugin) ?? new Map()).set(path, matches));
    }
  }
  // Without `clone` the arrays are new, but they hold the very key objects that `getKeyframes`
  // handed out.
  return clone ? cloneKeyframesMap(selected) : selected;
}

export function cloneKeyframesMap(keyframes: KeyframesMap): KeyframesMap {
  return mapValues(keyframes, (paths) => mapValues(paths, (keys) => keys.map((key) => key.clone())));
}

export function flattenKeyframesMap(keyframes: KeyframesMap): KeyframeRecord[] {
  const records: KeyframeRecord[] = [];
  for (const [plugin, paths] of keyframes) {
    for (const [path, keys] of paths) {
      // Values and tangents go into the record by reference and are not copied.
      for (const { time, value, interpolationType, tangentIn, tangentOut } of keys) {
        records.push({ plugin, path, time, value, interpolationType, tangentIn, tangentOut });
      }
    }
  }
  return records;
}

/**
 * An object without keys adds nothing, and one that is passed twice does no harm, because the ids
 * end in a set.
 */
export function collectKeyframeIds(keyframes: KeyframesMap, plugins: Iterable<Plugin>): Set<string> {
  const keys = [...plugins].flatMap((plugin) => [...(keyframes.get(plugin)?.values() ?? [])].flat());
  return new Set(keys.map(({ uuid }) => uuid));
}

/**
 * Each key keeps its own time, with no shift, and an empty map writes nothing.
 */
export function pasteKeyframes(undoredo: Recorder, animation: Animation, keyframes: KeyframesMap): void {
  for (const record of flattenKeyframesMap(keyframes)) animation.setKeyframe(undoredo, record);
}

/** Adds the animated paths of each object to the target. */
export function mergeKeyframeKeys(
  target: Map<Plugin, Set<string>>,
  keyframes: ReadonlyMap<Plugin, ReadonlyMap<string, unknown>>,
): void {
  for (const [plugin, paths] of keyframes) {
    const merged = target.get(plugin) ?? new Set();
    for (const path of paths.keys()) merged.add(path);
    target.set(plugin, merged);
  }
}
