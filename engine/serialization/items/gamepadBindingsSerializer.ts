/*
 * Copies gamepad bindings to a plain record and applies such a record to existing bindings. Axis
 * and button maps become lists of action entries, and the nested configs are rebuilt as class
 * instances on reading. Reading changes the bindings passed in and returns nothing, so whatever
 * the record leaves out depends on what they held before.
 */
import {
  GamepadAxisConfig,
  GamepadButtonRequirement,
  type GamepadRequiredButtonState,
  GamepadVirtualAxis,
} from "../../core/settings/gamepadAxis";
import type {
  GamepadAxisAction,
  GamepadBindings,
  GamepadButtonAction,
} from "../../core/settings/gamepadBindings";
import { type Field, plain, readFields, writeFields } from "../records/fieldTable";

interface AxisConfigRecord {
  readonly axis: number;
  readonly sensitivity: number;
  readonly curve?: number;
  readonly deadzone?: number;
  readonly invert?: boolean;
  readonly requiredButtons?: readonly {
    readonly index: number;
    readonly state: GamepadRequiredButtonState;
  }[];
}

export interface GamepadBindingsRecord {
  /** The axis mappings are there from version 1. */
  readonly version?: number;
  readonly axis?: readonly { readonly action: GamepadAxisAction; readonly config: AxisConfigRecord }[];
  readonly button?: readonly { readonly action: GamepadButtonAction; readonly index: number }[];
  /**
   * The current value of a virtual axis is left out, so only its setup is stored.
   */
  readonly virtualAxis?: readonly Omit<GamepadVirtualAxis, "value">[];
}

/**
 * Shared by writing and reading, so a mapping added here is handled in both directions.
 */
const MAPPING_FIELDS: readonly Field<GamepadBindings>[] = [
  plain("translateAxisMappingGlobal"),
  plain("translateAxisMappingLocal"),
  plain("rotationAxisMappingGlobal"),
  plain("rotationAxisMappingLocal"),
];

/** The bindings are no node: they are stored among the settings of the project. */
export class GamepadBindingsSerializer {
  serialize(bindings: GamepadBindings): GamepadBindingsRecord {
    return {
      version: 1,
      axis: [...bindings.axis].map(([action, config]) => ({ action, config: serializeAxisConfig(config) })),
      button: [...bindings.button].map(([action, index]) => ({ action, index })),
      virtualAxis: bindings.virtualAxis.map(({ axis, buttonNegative, buttonPositive, timeToFull }) => ({
        axis,
        buttonNegative,
        buttonPositive,
        timeToFull,
      })),
      ...writeFields(MAPPING_FIELDS, bindings),
    };
  }

  /** Actions that the project doesn't list keep their bindings; its virtual axes replace all others. */
  deserialize(project: { readonly settings?: unknown }, bindings: GamepadBindings): void {
    const record = (project.settings as { gamepadBindings?: GamepadBindingsRecord } | undefined)
      ?.gamepadBindings;
    // Without a record the bindings stay entirely as they are, virtual axes included.
    if (!record) return;
    // Entries are set one by one over the existing map. If an action is listed twice, the later
    // entry wins.
    for (const { action, config } of record.axis ?? [])
      bindings.axis.set(action, deserializeAxisConfig(config));
    for (const { action, index } of record.button ?? []) bindings.button.set(action, index);
    // Unlike the maps above, this list is assigned as a whole: a record without virtual axes
    // leaves none.
    bindings.virtualAxis = (record.virtualAxis ?? []).map(
      ({ axis, buttonNegative, buttonPositive, timeToFull }) =>
        new GamepadVirtualAxis(axis, buttonNegative, buttonPositive, timeToFull),
    );
    // A record with no version, or version 0, holds no mappings to read, so the bindings keep
    // their current ones.
    if (record.version) readFields(MAPPING_FIELDS, record, bindings);
  }
}

function serializeAxisConfig(config: GamepadAxisConfig): AxisConfigRecord {
  const { axis, sensitivity, curve, deadzone, invert } = config;
  // Copied to plain objects, so that the record shares no button requirement with the live config.
  const requiredButtons = config.requiredButtons.map(({ index, state }) => ({ index, state }));
  return { axis, sensitivity, curve, deadzone, invert, requiredButtons };
}

function deserializeAxisConfig(record: AxisConfigRecord): GamepadAxisConfig {
  const { axis, sensitivity, curve, deadzone, invert } = record;
  // A record without required buttons passes undefined on, as do the other optional fields, which
  // leaves the choice of a default to the GamepadAxisConfig constructor.
  const requiredButtons = record.requiredButtons?.map(
    ({ index, state }) => new GamepadButtonRequirement(index, state),
  );
  return new GamepadAxisConfig(axis, sensitivity, curve, deadzone, invert, requiredButtons);
}
