/*
 * Describes the gizmo controls of the debug menu as data. The menu reads label, initial value and
 * action to build a control and to emit its changes; the code that connects the menu uses the same
 * entry to apply the value and to log it. Adding an entry to the list therefore gives a working
 * control without further wiring.
 */
import type { GizmoController } from "../../../gizmos/gizmoController";

interface Entry<Value> {
  /** A switch's name, or a number field's placeholder. */
  readonly label: string;
  /**
   * Merely what the control shows at first. The menu does not apply it to the gizmo, so it has to
   * match the gizmo's own starting state.
   */
  readonly initial: Value;
  /** Under this name the menu emits the new value. */
  readonly action: string;
  /**
   * Written as a method on purpose: TypeScript compares method parameters loosely, which lets
   * entries for booleans and for numbers share one list. As a function property it would fail
   * under strict function types.
   */
  apply(gizmo: GizmoController, value: Value): void;
  describe(value: Value): string;
}

export type GizmoEntry = Entry<boolean | number>;

/**
 * The logged name differs from the label just where one is passed: "Scale Plane" is logged as
 * "Scale Plane handles disabled".
 */
function toggle(
  label: string,
  initial: boolean,
  action: string,
  apply: Entry<boolean>["apply"],
  loggedName = label,
): Entry<boolean> {
  return {
    label,
    initial,
    action,
    apply,
    describe: (isOn) => `${loggedName} ${isOn ? "enabled" : "disabled"}`,
  };
}

const gridResolution: Entry<number> = {
  label: "Grid Resolution",
  initial: 10,
  action: "gridResolutionChange",
  apply: (gizmo, value) => gizmo.setGridResolution(value),
  describe: (value) => `Grid Resolution: ${value}`,
};

const angle: Entry<number> = {
  label: "Angle (deg)",
  initial: 15,
  action: "angleParamChange",
  // The value is in degrees, as the label and the log line say.
  apply: (gizmo, value) => gizmo.setAngleSnapParam(value),
  describe: (value) => `Angle Param: ${value}°`,
};

/**
 * Makes nine switches, ordered by group and then by axis. "Rotate" with "Y" gives the action
 * "handleRotateYToggle" and, when switched off, the change { rotate: { y: false } }, which names
 * no other handle.
 */
const axisHandles = ["Translate", "Rotate", "Scale"].flatMap((group) =>
  ["X", "Y", "Z"].map((axis) =>
    toggle(`${group} ${axis}`, true, `handle${group}${axis}Toggle`, (gizmo, isOn) =>
      gizmo.setHandleVisibility({ [group.toLowerCase()]: { [axis.toLowerCase()]: isOn } }),
    ),
  ),
);

/**
 * One switch covers all planes of a group: "Scale" sends { scalePlane: false }, a single boolean
 * in place of one per axis.
 */
const planeHandles = ["Translate", "Scale"].map((group) =>
  toggle(
    `${group} Plane`,
    true,
    `handle${group}PlaneToggle`,
    (gizmo, isOn) => gizmo.setHandleVisibility({ [`${group.toLowerCase()}Plane`]: isOn }),
    `${group} Plane handles`,
  ),
);

/** The debug menu's controls of the transform gizmo, in their order. */
export const GIZMO_ENTRIES: readonly GizmoEntry[] = [
  toggle("Gizmo", false, "gizmoToggle", (gizmo, isOn) => gizmo.setEnabled(isOn)),
  toggle("Advanced Gizmo", false, "advancedGizmoToggle", (gizmo, isOn) => gizmo.setAdvancedMode(isOn)),
  toggle("Local Space", true, "localSpaceToggle", (gizmo, isOn) => gizmo.setLocalSpace(isOn)),
  toggle("Snap", true, "snapToggle", (gizmo, isOn) => gizmo.setSnapEnabled(isOn)),
  toggle("Grid Snap", true, "gridSnapToggle", (gizmo, isOn) => gizmo.setGridSnapEnabled(isOn)),
  gridResolution,
  toggle("Angle Snap", false, "angleSnapToggle", (gizmo, isOn) => gizmo.setAngleSnapEnabled(isOn)),
  angle,
  toggle("Snap to Face", true, "snapToFaceToggle", (gizmo, isOn) => gizmo.setSnapToFace(isOn)),
  ...axisHandles,
  ...planeHandles,
  toggle(
    "Center Handle",
    true,
    "handleCenterToggle",
    (gizmo, center) => gizmo.setHandleVisibility({ center }),
    "Center handle",
  ),
];
