import type { Vector3Like } from "../../core/math";
import type { InterpolationType } from "../../core/math/interpolation";
import type { AnimationPlaybackType } from "../../interactions/animation/playback";
import type { HighlightSettings } from "../../interactions/model/additionalData";
import type { LookAtTrackAxis, LookAtUpAxis } from "../../interactions/model/interactionTypes";

// The JSON form of a configured scene. Hosts store it, and AR files are named by its hash, so the keys and the order in
// which they are written must never change. A record finds its item by instance id or, without one, by name.

type InstanceId = string | null;

export interface VariantRecord {
  readonly variant: string;
  readonly variant_instanceId?: InstanceId;
  readonly active_object?: string;
  readonly active_object_instanceId?: InstanceId;
}

export interface MaterialRecord {
  readonly object: string;
  readonly object_instanceId?: InstanceId;
  readonly active_material?: string;
  readonly active_material_instanceId?: InstanceId;
}

export interface VisibilityRecord {
  readonly name: string;
  readonly visible: boolean;
  readonly object_instanceId?: InstanceId;
  /** For user-interface elements: the name of the object that the element is placed at, or "". */
  readonly relativeTo?: string;
  readonly relative_to_instanceId?: InstanceId;
}

/** Holds names, not images: loading it keeps images that are still shown, but can't bring any back. */
export interface UploadedImageRecord {
  readonly material: string;
  readonly color_texture?: string;
  readonly opacity_texture?: string;
  readonly emission_texture?: string;
}

export interface TransformationRecord {
  readonly object: string;
  readonly object_instanceId?: InstanceId;
  readonly transformation: string;
  readonly transformation_instanceId?: InstanceId;
}

export interface LookAtRecord {
  readonly object_instanceId?: InstanceId;
  /** An instance id, or "View", "Pointer" or "None". */
  readonly target_instanceId?: InstanceId;
  readonly trackAxis: LookAtTrackAxis;
  readonly upAxis: LookAtUpAxis;
  readonly billboard: boolean;
  readonly duration: number;
  readonly interpolationType: InterpolationType;
}

export type ConfiguratorRecord = VariantRecord | MaterialRecord;
export type ProjectState =
  ConfiguratorRecord | VisibilityRecord | UploadedImageRecord | TransformationRecord | LookAtRecord;

export interface NamedRecord {
  readonly name?: string;
  readonly instanceId?: InstanceId;
}

export interface AnimationRecord extends NamedRecord {
  /** In seconds. */
  readonly time: number;
  readonly playback_type: AnimationPlaybackType;
}

export interface HighlightRecord {
  readonly name: string;
  readonly highlightSettings: Omit<HighlightSettings, "color"> & { readonly color: Vector3Like };
  readonly object_instanceId?: InstanceId;
}

/** The state of the scene's players. Empty lists are left out. */
export interface PlayerState {
  readonly playingAnimations?: readonly AnimationRecord[];
  readonly pausedAnimations?: readonly AnimationRecord[];
  readonly playingTextures?: readonly NamedRecord[];
  /** The time is in milliseconds. */
  readonly pausedTextures?: readonly (NamedRecord & { readonly time: number })[];
  readonly highlightedObjects?: readonly HighlightRecord[];
  /** Lists the enabled interactions too. */
  readonly disabledInteractions?: readonly (NamedRecord & { readonly disabled: boolean })[];
  readonly playingSounds?: readonly InstanceId[];
  readonly pausedSounds?: readonly InstanceId[];
  readonly variables?: readonly { readonly name: string; readonly currentValue: string }[];
}

export interface SceneConfiguration extends PlayerState {
  readonly projectStates: readonly ProjectState[];
  /** An instance id or a name. */
  readonly activeCamera?: string;
}

/** Equal for records with the same values, whatever the order of their keys and whichever are left out. */
function getRecordKey(record: ProjectState): string {
  const entries = Object.entries(record).filter(([, value]) => value !== undefined && value !== null);
  return JSON.stringify(entries.sort(([a], [b]) => (a < b ? -1 : 1)));
}

export function withoutRepeats(records: readonly ProjectState[]): ProjectState[] {
  const seen = new Set<string>();
  return records.filter((record) => seen.size < seen.add(getRecordKey(record)).size);
}

export function withoutRecords(
  records: readonly ProjectState[],
  unwanted: readonly ProjectState[],
): ProjectState[] {
  const keys = new Set(unwanted.map(getRecordKey));
  return records.filter((record) => !keys.has(getRecordKey(record)));
}

export function warnOfUnloaded(records: readonly unknown[]): void {
  if (records.length === 0) return;
  console.warn(
    "Some states were not loaded because they are not compatible with the current project setup: ",
    records,
  );
}
