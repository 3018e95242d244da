/*
 * Checks the camera's settings groups through their public fields, signals and blends, and then
 * the record that bundles them. A recorder collects what a group emits, so a test can compare the
 * stored values and the number of emissions. Setting a field emits an edit where it counts as a
 * change, while `copy` and `reset` emit a single marked change for the whole group. The blends
 * depend on the groups' defaults, because a blended group starts from those and takes over just
 * the named values.
 */
import { expect, it } from "vitest";
import { SettingsType } from "../../core/enums";
import {
  CameraSettingsAspectRatio,
  CameraSettingsPreview,
  CameraSettingsTurntable,
  DollyLimits,
} from "./cameraNavigationSettings";
import { CameraSettings, CameraType } from "./cameraSettings";
import type { CameraSettingsChange, CameraSettingsGroup } from "./cameraSettingsGroup";
import {
  CameraSettingsCommon,
  CameraSettingsDepthOfField,
  CameraSettingsOrthographic,
  CameraSettingsPerspective,
  SafeFrameSettings,
} from "./cameraSettingsGroups";

/**
 * An edit is emitted as `undefined`, so `[EDIT]` is a list with one entry and differs from the
 * empty list of a quiet group.
 */
const EDIT = undefined;
const COPY = { copy: true };

/** What a group has emitted since the last call. */
function recordGroup(group: CameraSettingsGroup): () => CameraSettingsChange[] {
  // Taking the changes puts a new array in place, so a list that was handed out doesn't grow later
  // and the next call returns just what came after it.
  let changes: CameraSettingsChange[] = [];
  group.sigChange.connect((change) => changes.push(change));
  return () => {
    const taken = changes;
    changes = [];
    return taken;
  };
}

// The first object is assigned and the second is what the group then holds. A typed angle is
// clamped, "200" to 170 and "5" to 10, but the number 200 stays as it is and also becomes the
// text. "wide" leaves the angle at 35 and still counts as an edit, because the text has changed.
it.each<[string, CameraSettingsGroup, object, object]>([
  ["a tiny move of a plane", new CameraSettingsCommon(), { clipNear: 1.000001 }, { clipNear: 1.000001 }],
  [
    "a dolly limit above 1",
    new DollyLimits(),
    { inLimit: 0.5, outLimit: 1.5 },
    { inLimit: 0.5, outLimit: 1 },
  ],
  ["a dolly limit below 0", new DollyLimits(), { inLimit: -0.2 }, { inLimit: 0 }],
  ["a fast turntable", new CameraSettingsTurntable(), { durationSeconds: 0.5 }, { durationSeconds: 1 }],
  ["an easing above 1", new CameraSettingsTurntable(), { easingPercentage: 2 }, { easingPercentage: 1 }],
  ["a negative width", new CameraSettingsAspectRatio(), { customWidth: -4 }, { customWidth: 0 }],
  ["a typed angle above the limit", new CameraSettingsPerspective(), { fovInput: "200" }, { fov: 170 }],
  ["a typed angle below the limit", new CameraSettingsPerspective(), { fovInput: "5" }, { fov: 10 }],
  ["a text that is no angle", new CameraSettingsPerspective(), { fovInput: "wide" }, { fov: 35 }],
  ["an angle as a number", new CameraSettingsPerspective(), { fov: 200 }, { fov: 200, fovInput: "200" }],
  [
    "an angle with many digits",
    new CameraSettingsPerspective(),
    { fov: 35.12345678 },
    { fov: 35.12345678, fovInput: "35.123457" },
  ],
])("takes %s and emits one edit", (_, group, values, expected) => {
  // The recorder is connected before the assignment, and `Object.assign` runs the setters one
  // after another. A case with two values therefore passes only if one of them leaves its field as
  // it was.
  const takeChanges = recordGroup(group);
  Object.assign(group, values);
  expect(group).toMatchObject(expected);
  expect(takeChanges()).toEqual([EDIT]);
});

// These values are either the defaults or count as equal to them. The height 50.000001 is
// approximately 50, unlike the near plane above, for which 1.000001 is an edit. A field of view
// that isn't a number is dropped without a signal.
it.each<[CameraSettingsGroup, object]>([
  [new CameraSettingsOrthographic(), { heightHalf: 50.000001 }],
  [new CameraSettingsDepthOfField(), { size: 10, shape: 0, shapeRotation: 0.000001, enabled: false }],
  [new CameraSettingsTurntable(), { resumeDelaySeconds: -3, durationSeconds: 20 }],
  [new CameraSettingsAspectRatio(), { fov: Number.NaN, fitOriginal: true }],
])("keeps quiet when nothing changes", (group, values) => {
  const takeChanges = recordGroup(group);
  Object.assign(group, values);
  expect(takeChanges()).toEqual([]);
});

// Three fields differ in the first copy, but they give one change. The second source has equal
// values and so gives none.
it("emits a copy once, and only where something differs", () => {
  const group = new SafeFrameSettings();
  const takeChanges = recordGroup(group);
  const other = Object.assign(group.clone(), { enabled: true, width: 50, height: 60 });
  group.copy(other);
  group.copy(other.clone());
  expect(takeChanges()).toEqual([COPY]);
  expect(group).toMatchObject({ enabled: true, width: 50, height: 60 });

  // Copying compares planes with a tolerance where setting them compares exactly. The difference
  // of 0.000001 is thus ignored here, and the plane stays at 1.
  const common = new CameraSettingsCommon();
  const takeCommon = recordGroup(common);
  common.copy(Object.assign(new CameraSettingsCommon(), { clipNear: 1.000001 }));
  expect([takeCommon(), common.clipNear]).toEqual([[], 1]);
});

// A clone has to keep the formula "30 * 2" and not just its result of 60, and a number beyond the
// typed limits must not be clamped on the way. Copying the defaults afterwards has to replace the
// number that was set as well as the text.
it("copies a field of view as it was set or typed", () => {
  const typed = Object.assign(new CameraSettingsPerspective(), { fovInput: "30 * 2" });
  const numeric = Object.assign(new CameraSettingsPerspective(), { fov: 200 });
  expect(typed.clone()).toMatchObject({ fov: 60, fovInput: "30 * 2" });
  expect(numeric.clone()).toMatchObject({ fov: 200, fovInput: "200" });
  numeric.copy(new CameraSettingsPerspective());
  expect(numeric).toMatchObject({ fov: 35, fovInput: "35" });
});

it("resets a group to its defaults", () => {
  const values = { enabled: true, resumeDelaySeconds: 3, durationSeconds: 5, resume: false };
  const turntable = Object.assign(new CameraSettingsTurntable(), values);
  const takeChanges = recordGroup(turntable);
  // `reset` returns the group itself, which allows the chained comparison. Four fields were
  // assigned, yet a single copy is emitted.
  expect(turntable.reset().equals(new CameraSettingsTurntable())).toBe(true);
  expect(takeChanges()).toEqual([COPY]);

  // The constructor's argument doesn't survive the reset: `enabled` ends as false, just as the
  // width returns to 1 and the angle to 35.
  const aspectRatio = Object.assign(new CameraSettingsAspectRatio(true), { customWidth: 16, fov: 60 });
  expect(aspectRatio.reset()).toMatchObject({ enabled: false, customWidth: 1, fov: 35 });
});

it("returns the custom aspect ratio only when it is valid", () => {
  const group = Object.assign(new CameraSettingsAspectRatio(), { customWidth: 16, customHeight: 9 });
  // `getCustomAspect` gives the ratio even while the custom frame is off, whereas
  // `getActiveCustomAspect` also needs `enabled`.
  expect([group.getCustomAspect(), group.getActiveCustomAspect()]).toEqual([16 / 9, null]);
  group.enabled = true;
  expect(group.getActiveCustomAspect()).toBe(16 / 9);
  // The quotients would be infinity, not a number and 0, and none of them can serve as an aspect
  // ratio.
  for (const [customWidth, customHeight] of [
    [16, 0],
    [0, 0],
    [0, 9],
  ]) {
    Object.assign(group, { customWidth, customHeight });
    expect(group.getActiveCustomAspect()).toBeNull();
  }
});

it("blends between groups", () => {
  const common = new CameraSettingsCommon();
  // Halfway from 1 to 10 is 5.5, and halfway from 20000 to 1000 is 10500. A quarter of the way
  // from 35 to 55 degrees is 40.
  common.mix(Object.assign(common.clone(), { clipNear: 10, clipFar: 1000 }), 0.5, "LINEAR");
  expect(common).toMatchObject({ clipNear: 5.5, clipFar: 10500 });

  const perspective = new CameraSettingsPerspective();
  perspective.mix(Object.assign(perspective.clone(), { fov: 55 }), 0.25, "LINEAR");
  expect(perspective.fov).toBe(40);

  const wide = Object.assign(new CameraSettingsAspectRatio(), { cameraAspect: 2, fitOriginal: false });
  // A flag can't be interpolated, so `fitOriginal` switches to the other side's value at 0.5. The
  // aspect ratio moves from 1.6 towards 2, which gives 1.76 at 0.4. The angle of 60 and the
  // enabled state aren't blended and end at their defaults.
  for (const [parameter, fitOriginal] of [
    [0.4, true],
    [0.5, false],
  ] as const) {
    const aspectRatio = Object.assign(new CameraSettingsAspectRatio(true), { fov: 60 });
    aspectRatio.mix(wide, parameter, "LINEAR");
    const cameraAspect = 1.6 + 0.4 * parameter;
    expect(aspectRatio).toMatchObject({ enabled: false, fov: 35, fitOriginal });
    expect(aspectRatio.cameraAspect).toBeCloseTo(cameraAspect);
  }
});

// A side that is off counts as size 0, whatever size it stores: 10 against a disabled 40 gives 5,
// not 25. With both sides off the size is 0 and the blur stays off. With both on, 10 and 30 give
// 20.
it.each([
  [{ enabled: true, size: 10, shape: 6, shapeRotation: 0.3 }, { size: 40 }, { enabled: true, size: 5 }],
  [{ size: 10 }, { size: 40 }, { enabled: false, size: 0 }],
  [
    { enabled: true, size: 10, depthOffset: 20 },
    { enabled: true, size: 30, depthOffset: 40 },
    { enabled: true, size: 20, depthOffset: 30 },
  ],
])("blends the blur, which is none where it is off", (from, to, expected) => {
  const group = Object.assign(new CameraSettingsDepthOfField(), from);
  group.mix(Object.assign(new CameraSettingsDepthOfField(), to), 0.5, "LINEAR");
  // The spread comes after `depthOffset`, so a case can override that default, but before the
  // shape, which has to be 0 even where a side started with 6.
  expect(group).toMatchObject({ depthOffset: 0, ...expected, shape: 0, shapeRotation: 0 });
});

/**
 * `filter` keeps this order, so the expected names below have to be listed in the same order.
 */
const PREDICATES = [
  "isLockedPanning",
  "isEnabledDollying",
  "isLockedDollying",
  "isEnabledOrbiting",
  "isLockedOrbiting",
  "isEnabledElevationLimit",
  "isEnabledAzimuthLimit",
  "isLockedElevation",
  "isLockedAzimuth",
] as const;

// Turning off the controls as a whole overrides their parts, and turning off a part overrides its
// limits. Limits of 0 to both sides lock a movement. In the last case 180 degrees on the left and
// right leave the azimuth free, while the elevation is still locked.
it.each<[string, { enabled?: boolean; orbit?: object; dolly?: object; pan?: object }, string[]]>([
  [
    "no limit applies while the controls are off",
    {
      enabled: false,
      orbit: { upLimit: 0, downLimit: 0, leftLimit: 0, rightLimit: 0 },
      pan: { enabled: true },
    },
    [],
  ],
  [
    "the defaults limit orbiting and dollying",
    {},
    ["isEnabledDollying", "isEnabledOrbiting", "isEnabledElevationLimit", "isEnabledAzimuthLimit"],
  ],
  [
    "limits of 0 lock, except where they are off",
    {
      orbit: { enabled: false, upLimit: 0, downLimit: 0, leftLimit: 0, rightLimit: 0 },
      dolly: { inLimit: 0, outLimit: 0 },
      pan: { enabled: true },
    },
    ["isLockedPanning", "isEnabledDollying", "isLockedDollying"],
  ],
  [
    "180 degrees to both sides are no limit",
    { orbit: { leftLimit: 180, rightLimit: 180, upLimit: 0, downLimit: 0 }, dolly: { enabled: false } },
    ["isEnabledOrbiting", "isEnabledElevationLimit", "isLockedElevation"],
  ],
])("%s", (_, { enabled = true, orbit, dolly, pan }, expected) => {
  const preview = Object.assign(new CameraSettingsPreview(), { enabled });
  // The limits are changed in place within the controls. A case may leave out a part, since
  // `Object.assign` skips an undefined source.
  Object.assign(preview.orbitLimits, orbit);
  Object.assign(preview.dollyLimits, dolly);
  Object.assign(preview.panLimits, pan);
  expect(PREDICATES.filter((name) => preview[name]())).toEqual(expected);
});

it("copies limits within the preview controls", () => {
  const preview = new CameraSettingsPreview();
  const groups = [preview, preview.orbitLimits, preview.dollyLimits, preview.panLimits];
  const recorders = groups.map(recordGroup);
  const other = new CameraSettingsPreview();
  other.panLimits.enabled = true;
  preview.copy(other);
  // The controls emit one copy for a change inside their limits. The pan limits take the new value
  // without a change of their own, unlike the orbit limits in the second copy.
  expect(recorders.map((take) => take())).toEqual([[COPY], [], [], []]);
  other.orbitLimits.upLimit = 5;
  preview.copy(other);
  expect(recorders.map((take) => take())).toEqual([[COPY], [COPY], [], []]);
  expect(preview.equals(other)).toBe(true);
});

it("carries settings in a record with an id of its own", () => {
  const settings = new CameraSettings("id");
  expect(settings).toMatchObject({ id: "id", cameraType: CameraType.UNKNOWN });
  settings.cameraType = CameraType.PERSPECTIVE;
  settings.perspective.fovInput = "60";
  settings.aspectRatio.customWidth = 3;
  const clone = settings.clone();
  // The clone is made without an id and gets another one, which `equals` doesn't compare.
  expect([clone.equals(settings), clone.id === "id"]).toEqual([true, false]);
  // The expression of the perspective comes first, then that of the aspect ratio, whose angle is
  // still 35.
  expect(clone.getExpressions().map(({ input }) => input)).toEqual(["60", "35"]);
  clone.previewTurntable.resume = false;
  expect(clone.equals(settings)).toBe(false);

  // This type disposes the formulas, after which no expression has a tree. The values have to
  // outlive that: copying from the clone still gives 60 degrees, and the target keeps its id.
  clone.setType(SettingsType.SET__DATA_TRANSFER);
  expect(clone.getExpressions().every((expression) => expression.getExpressionTree() === null)).toBe(true);
  settings.copy(clone);
  expect([settings.id, settings.perspective.fov, settings.previewTurntable.resume]).toEqual([
    "id",
    60,
    false,
  ]);
});
