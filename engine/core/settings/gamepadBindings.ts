/*
 * Keeps the default gamepad layout in tables and builds from them the maps that lead from an
 * action to an axis configuration or a button index. The constructor fills an instance through
 * `resetToDefault`, and `clearAll` unbinds the actions that the maps already hold. An axis
 * configuration whose number lies beyond the gamepad's axes reads the virtual axis of that number,
 * so both tables must agree on the numbers from 100 on.
 */
import {
  GamepadAxisConfig,
  GamepadButtonRequirement,
  GamepadRequiredButtonState,
  GamepadVirtualAxis,
} from "./gamepadAxis";

export const GamepadAxisAction = {
  OrbitAzimuth: 1,
  OrbitElevation: 2,
  PanHorizontal: 3,
  PanVertical: 4,
  Dolly: 5,
  LookAzimuth: 51,
  LookElevation: 52,
  Forward: 53,
  TranslateX: 101,
  TranslateY: 102,
  TranslateZ: 103,
  RotateX: 111,
  RotateY: 112,
  RotateZ: 113,
  ScaleX: 121,
  ScaleY: 122,
  ScaleZ: 123,
} as const;
export type GamepadAxisAction = (typeof GamepadAxisAction)[keyof typeof GamepadAxisAction];

export const GamepadButtonAction = {
  FitViewToSelection: 1,
  SnappedViewPrev: 2,
  SnappedViewNext: 3,
  GizmoSpace: 101,
  Undo: 201,
  Redo: 202,
} as const;
export type GamepadButtonAction = (typeof GamepadButtonAction)[keyof typeof GamepadButtonAction];

/** The frame in which the sticks move a gizmo. */
export const GamepadAxisMapping = { Absolute: 0, Screen: 1, World: 2 } as const;
export type GamepadAxisMapping = (typeof GamepadAxisMapping)[keyof typeof GamepadAxisMapping];

/**
 * No axis has this number, so a configuration that carries it finds no input and returns 0.
 */
const UNBOUND = -1;

/** The two triggers choose what the sticks do: the view, or translating, rotating and scaling the selection. */
const triggers = (left: "up" | "down", right: "up" | "down") => {
  const state = { up: GamepadRequiredButtonState.NotPressed, down: GamepadRequiredButtonState.Pressed };
  return [new GamepadButtonRequirement(6, state[left]), new GamepadButtonRequirement(7, state[right])];
};
/**
 * Each mode states a condition for both triggers, so on a gamepad that has them no two modes are
 * met at once. That lets `PanHorizontal`, `TranslateX`, `RotateX` and `ScaleX` share axis 2.
 */
const VIEW = triggers("up", "up");
const TRANSLATE = triggers("down", "up");
const ROTATE = triggers("up", "down");
const SCALE = triggers("down", "down");

/**
 * The deadzone has no column, since `resetAxis` leaves it at the default of `GamepadAxisConfig`.
 */
type AxisDefault = [
  action: GamepadAxisAction,
  axis: number,
  sensitivity: number,
  curve: number,
  invert: boolean,
  requiredButtons: readonly GamepadButtonRequirement[],
];

const A = GamepadAxisAction;

// Axes from 100 on are virtual.
const AXIS_DEFAULTS: readonly AxisDefault[] = [
  [A.OrbitAzimuth, 0, 1, 2, true, []],
  [A.OrbitElevation, 1, 1, 2, false, VIEW],
  [A.PanHorizontal, 2, 1, 2, true, VIEW],
  [A.PanVertical, 3, 1, 2, false, VIEW],
  [A.Dolly, 103, 1, 2, true, []],
  [A.LookAzimuth, 100, 0.3, 1, true, []],
  [A.LookElevation, 101, 0.3, 1, false, []],
  [A.Forward, 102, 400, 1, false, []],
  [A.TranslateX, 2, 400, 4, false, TRANSLATE],
  [A.TranslateY, 3, 400, 4, true, TRANSLATE],
  [A.TranslateZ, 1, 400, 4, true, TRANSLATE],
  [A.RotateX, 2, 1, 2, false, ROTATE],
  [A.RotateY, 3, 1, 2, true, ROTATE],
  [A.RotateZ, 1, 1, 2, true, ROTATE],
  [A.ScaleX, 2, 1, 2, false, SCALE],
  [A.ScaleY, 3, 1, 2, true, SCALE],
  [A.ScaleZ, 1, 1, 2, true, SCALE],
];

/**
 * Actions without a button are listed too, so that the map has an entry for them.
 */
const BUTTON_DEFAULTS: readonly (readonly [GamepadButtonAction, number])[] = [
  [GamepadButtonAction.GizmoSpace, 0],
  [GamepadButtonAction.FitViewToSelection, 3],
  [GamepadButtonAction.SnappedViewPrev, 4],
  [GamepadButtonAction.SnappedViewNext, 5],
  [GamepadButtonAction.Undo, UNBOUND],
  [GamepadButtonAction.Redo, UNBOUND],
];

/**
 * The rows are spread into the constructor, so their columns must follow the order of its
 * parameters.
 */
const VIRTUAL_AXIS_DEFAULTS: readonly ConstructorParameters<typeof GamepadVirtualAxis>[] = [
  [100, 14, 15, 0.25],
  [101, 12, 13, 0.25],
  [102, 2, 1, 0.5],
  [103, 8, 9, 0.5],
  [104, UNBOUND, UNBOUND, 0.5],
  [105, UNBOUND, UNBOUND, 0.5],
];

/** Which axis or button of a gamepad does what in a scene. */
export class GamepadBindings {
  /**
   * The configurations are read-only; a binding changes by replacing its entry.
   */
  readonly axis = new Map<GamepadAxisAction, GamepadAxisConfig>();
  readonly button = new Map<GamepadButtonAction, number>();
  virtualAxis: GamepadVirtualAxis[] = [];
  translateAxisMappingGlobal: GamepadAxisMapping = GamepadAxisMapping.World;
  translateAxisMappingLocal: GamepadAxisMapping = GamepadAxisMapping.Absolute;
  rotationAxisMappingGlobal: GamepadAxisMapping = GamepadAxisMapping.World;
  rotationAxisMappingLocal: GamepadAxisMapping = GamepadAxisMapping.Absolute;

  constructor() {
    this.resetToDefault();
  }

  resetToDefault(): void {
    this.axis.clear();
    for (const [action] of AXIS_DEFAULTS) this.resetAxis(action);
    this.button.clear();
    for (const [action, index] of BUTTON_DEFAULTS) this.button.set(action, index);
    this.resetVirtualAxes();
    this.translateAxisMappingGlobal = GamepadAxisMapping.World;
    this.translateAxisMappingLocal = GamepadAxisMapping.Absolute;
    this.rotationAxisMappingGlobal = GamepadAxisMapping.World;
    this.rotationAxisMappingLocal = GamepadAxisMapping.Absolute;
  }

  resetVirtualAxes(): void {
    // Every reset creates new objects because a virtual axis holds a changing deflection, which
    // must start at 0 and not be shared between instances. An array fetched earlier is no longer
    // the current one.
    this.virtualAxis = VIRTUAL_AXIS_DEFAULTS.map((values) => new GamepadVirtualAxis(...values));
  }

  /** Gives an action its default binding or, with `clear`, the same response without an axis. */
  resetAxis(action: GamepadAxisAction, clear = false): void {
    const defaults = AXIS_DEFAULTS.find(([candidate]) => candidate === action);
    // An action that the table doesn't list keeps whatever binding it has.
    if (defaults === undefined) return;
    const [, axis, sensitivity, curve, invert, requiredButtons] = defaults;
    // Passing undefined selects the default deadzone. Clearing also drops the required buttons,
    // since that argument is left out.
    const config = clear
      ? new GamepadAxisConfig(UNBOUND, sensitivity, curve, undefined, invert)
      : new GamepadAxisConfig(axis, sensitivity, curve, undefined, invert, requiredButtons);
    this.axis.set(action, config);
  }

  clearAll(): void {
    // Setting a key that a map already has adds no entry, so changing the map during this loop is
    // fine.
    for (const action of this.axis.keys()) this.resetAxis(action, true);
    for (const action of this.button.keys()) this.button.set(action, UNBOUND);
    // The virtual axes return to their default buttons instead of losing them, but no action reads
    // them while its axis is -1.
    this.resetVirtualAxes();
  }
}
