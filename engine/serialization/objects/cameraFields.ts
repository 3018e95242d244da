/*
 * Describes, as one table of fields, how a camera is turned into its stored record and back. Most
 * entries work in both directions; those with undefined in place of a writer only read what older
 * nodes hold. Plain groups work on the settings object that the camera already has, while replaced
 * groups build a new one and pass it to the camera's setter. Two entries read the `settingsCommon`
 * key, one for the clipping values and one for aspect values that were once stored there.
 */
import type { Camera } from "../../scene/cameras/camera";
import {
  CameraSettingsAspectRatio,
  CameraSettingsPreview,
  CameraSettingsTurntable,
} from "../../scene/cameras/cameraNavigationSettings";
import type { CameraType } from "../../scene/cameras/cameraSettings";
import { CameraSettingsDepthOfField, SafeFrameSettings } from "../../scene/cameras/cameraSettingsGroups";
import {
  constant,
  converted,
  type Field,
  group,
  plain,
  readFields,
  type StoredRecord,
  storedField,
  writeFields,
} from "../records/fieldTable";
import { deserializeTarget } from "../records/targetRecord";

/** A group that is read into new settings, so that keys which it lacks take their defaults. */
function replacedGroup<Group>(
  key: string,
  Class: new () => Group,
  get: (camera: Camera) => Group,
  set: (camera: Camera, group: Group) => void,
  fields: readonly Field<NoInfer<Group>>[],
): Field<Camera> {
  // The setter runs after the new group has been filled, so the camera receives complete settings
  // rather than a group that is still being read. `NoInfer` makes TypeScript take the group's type
  // from `Class` and the accessors, so a field that doesn't fit is reported at its own place in
  // the list.
  return storedField<Camera, StoredRecord>(
    key,
    (camera) => writeFields(fields, get(camera)),
    (stored, camera) => set(camera, readFields(fields, stored, new Class())),
  );
}

/**
 * Shares its stored key with the group that holds `clipNear` and `clipFar`; only the keys that the
 * old layout had in addition are listed here.
 */
interface OldCommonRecord {
  readonly version?: number;
  readonly aspect?: number;
  readonly fitOriginalAspect?: boolean;
}

/** Below version 2, the common group held what the aspect-ratio group holds now. */
const OLD_ASPECT = storedField<Camera, OldCommonRecord>("settingsCommon", undefined, (stored, camera) => {
  const { version, aspect, fitOriginalAspect } = stored;
  // Lets 0 and 1 through and stops at 2, the version written now. A record without a numeric
  // version is skipped as well, since its layout can't be told.
  if (typeof version !== "number" || version > 1) return;
  const settings = camera.getAspectRatioSettings();
  // A record without an aspect leaves the camera's present value alone.
  settings.cameraAspect = aspect ?? settings.cameraAspect;
  // The stored flag counts only in version 1. A record of version 0 with `fitOriginalAspect: true`
  // still gives undefined, which differs from false: the aspect-ratio group below has a fallback
  // of true for a missing value.
  settings.fitOriginal = version === 1 ? fitOriginalAspect : undefined;
  // The settings were changed in place, but still go through the setter, as the replaced groups
  // do.
  camera.setAspectRatioSettings(settings);
});

/** The one record in a camera's `settings`. */
export const CAMERA_FIELDS: readonly Field<Camera>[] = [
  constant("version", 2),
  storedField<Camera, CameraType>(
    "cameraType",
    (camera) => camera.getCameraType(),
    (type, camera) => camera.setCameraType(type),
  ),
  group("settingsCommon", (camera: Camera) => camera.settingsCommon, [
    constant("version", 2),
    plain("clipNear"),
    plain("clipFar"),
  ]),
  OLD_ASPECT,
  // Older nodes have a number.
  group("settingsPerspective", (camera: Camera) => camera.settingsPerspective, [
    converted("fovInput", String, String, "fov"),
  ]),
  group("settingsOrthographic", (camera: Camera) => camera.settingsOrthographic, [plain("heightHalf")]),
  replacedGroup(
    "settingsDepthOfField",
    CameraSettingsDepthOfField,
    (camera) => camera.settingsDepthOfField,
    (camera, settings) => camera.setDepthOfFieldSettings(settings),
    [plain("enabled"), plain("size"), plain("shape"), plain("shapeRotation"), plain("depthOffset")],
  ),
  replacedGroup(
    "settingsSafeFrame",
    SafeFrameSettings,
    (camera) => camera.settingsSafeFrame,
    (camera, settings) => camera.setSafeFrameSettings(settings),
    [plain("enabled"), plain("width"), plain("height")],
  ),
  // Only older nodes have it.
  storedField<Camera, { locked?: boolean }>(
    "settingsOrbitControls",
    undefined,
    ({ locked = false }, camera) => camera.setLocked(locked),
  ),
  replacedGroup(
    "settingsPreviewControls",
    CameraSettingsPreview,
    (camera) => camera.settingsPreviewControls,
    (camera, settings) => camera.setPreviewControlsSettings(settings),
    [
      plain("enabled"),
      group("rotateLimits", ({ orbitLimits }: CameraSettingsPreview) => orbitLimits, [
        plain("enabled"),
        plain("upLimit", "up"),
        plain("downLimit", "down"),
        plain("leftLimit", "left"),
        plain("rightLimit", "right"),
      ]),
      group("dollyLimits", ({ dollyLimits }: CameraSettingsPreview) => dollyLimits, [
        plain("enabled"),
        plain("inLimit", "in"),
        plain("outLimit", "out"),
      ]),
      group("panLimits", ({ panLimits }: CameraSettingsPreview) => panLimits, [plain("enabled")]),
    ],
  ),
  replacedGroup(
    "settingsPreviewTurntable",
    CameraSettingsTurntable,
    (camera) => camera.settingsPreviewTurntable,
    (camera, settings) => camera.setPreviewTurntableSettings(settings),
    [
      plain("enabled"),
      plain("durationSeconds"),
      plain("easingPercentage"),
      plain("resume", "resumeEnabled"),
      plain("resumeDelaySeconds"),
    ],
  ),
  replacedGroup(
    "settingsAspectRatio",
    CameraSettingsAspectRatio,
    (camera) => camera.settingsAspectRatio,
    (camera, settings) => camera.setAspectRatioSettings(settings),
    [
      plain("enabled"),
      plain("customWidth", "width"),
      plain("customHeight", "height"),
      plain("fov"),
      plain("cameraAspect"),
      converted(
        "fitOriginal",
        (fit) => fit ?? true,
        (fit?: boolean) => fit,
        "fitOriginalAspect",
      ),
    ],
  ),
  // The oldest layout has `targetable` instead.
  {
    key: "targetDistance",
    write: (camera) => camera.getTargetDistance(),
    // Gets the whole record, not just the value under `targetDistance`, unlike the readers passed
    // to `storedField`. That lets `deserializeTarget` look for the older key in the same record.
    read: (record, camera) => deserializeTarget(camera, record),
  },
];
