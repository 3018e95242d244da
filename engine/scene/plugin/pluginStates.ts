/*
 * Manages an object's list of states, translates between state field keys and the object's
 * properties, and computes the values that expressions can ask for. Position, scale and angle keys
 * lead through one table to a vector and a component; the remaining keys are handled one by one.
 * Reading offers both the value and the input of a component, and writing goes through the
 * object's own setters, so their rules and events apply. The states live on the object itself, and
 * each change to the list or the active state is emitted as a `STATE` change.
 */
import { Box3, type Quaternion } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import {
  STATE_COMMON_PLUGIN_FIELDS as FIELDS,
  transformTypeToComponentIdx,
} from "../../core/model/stateFields";
import type { ExpressionValue } from "../../expressions/expressionValue";
import type { Plugin } from "./plugin";
import { PluginChangeType } from "./pluginEnums";
import { RotationType } from "./pluginTransform";
import { State, type StateValue } from "./state";
import { EULER, POSITION, readVector, SCALE, type TransformVector } from "./transformVectors";

export type StatePair = readonly [key: string, value: StateValue];

// States

/** Adds an empty state. The first one comes with a snapshot of the object, which becomes its base and active state. */
export function addState(plugin: Plugin, isAnimationMode: boolean): State {
  const { states } = plugin;
  // The length is taken before anything is added: an empty list gives "State 1", and with the base
  // and one state in it the next is "State 2".
  const state = new State().setName(`State ${Math.max(states.length, 1)}`);
  const added = [state];
  if (states.length === 0) {
    const base = plugin.setBaseState(isAnimationMode);
    // Set directly, since the base joins the list only in the loop below.
    plugin.activeState = base;
    added.unshift(base);
  }
  // The base comes first. Each state is signed and listed before its event goes out, so a listener
  // finds it owned and in the list.
  for (const newState of added) {
    newState.sign(plugin.getDatabaseId());
    states.push(newState);
    plugin.emitChange(PluginChangeType.STATE, newState);
  }
  return state;
}

export function removeState(plugin: Plugin, state: State): void {
  // States are matched by identity, so a clone or one of the same name stays. The list is
  // replaced, not changed in place, and an array fetched earlier keeps its content.
  plugin.states = plugin.states.filter((other) => other !== state);
  plugin.emitChange(PluginChangeType.STATE);
}

export function setActiveState(plugin: Plugin, databaseId: string): void {
  const state = plugin.getStateById(databaseId);
  // Setting the active state again emits nothing.
  if (state === plugin.activeState) return;
  plugin.activeState = state;
  plugin.emitChange(PluginChangeType.STATE);
}

// State fields

const VECTORS: ReadonlyMap<string, TransformVector> = new Map([
  ...[FIELDS.POSITION_X, FIELDS.POSITION_Y, FIELDS.POSITION_Z].map((key) => [key, POSITION] as const),
  ...[FIELDS.SCALE_X, FIELDS.SCALE_Y, FIELDS.SCALE_Z].map((key) => [key, SCALE] as const),
  ...[FIELDS.EULER_X, FIELDS.EULER_Y, FIELDS.EULER_Z].map((key) => [key, EULER] as const),
]);

export function getCurrentStatePairs(plugin: Plugin, isAnimationMode: boolean): StatePair[] {
  // The order is that of the table: positions at 0 to 2, scales at 3 to 5, angles at 6 to 8. The
  // splice below depends on it.
  const keys: string[] = [...VECTORS.keys()];
  if (plugin.rotationType === RotationType.QUATERNION) keys.splice(6, 3, FIELDS.QUATERNION);
  if (!isAnimationMode) keys.push(FIELDS.VISIBILITY, FIELDS.ACTIVE_MATERIAL_ID);
  // Values are taken, so a formula such as "2 * 3" enters the state as 6.
  return keys.map((key) => [key, getStateField(plugin, key, true)]);
}

export function getStateField(plugin: Plugin, key: string, getValue: boolean): StateValue {
  const vector = VECTORS.get(key);
  if (vector !== undefined) {
    // The cast holds because the table has only keys that name a component.
    const component = readVector(plugin, vector).containers[transformTypeToComponentIdx(key) as number];
    return getValue ? component.value : component.input;
  }
  switch (key) {
    case FIELDS.VISIBILITY:
      return plugin.isVisible();
    case FIELDS.ACTIVE_MATERIAL_ID:
      // An object without an active material gives an empty id, which keeps null for unknown keys.
      return plugin.getActiveMaterial()?.getDatabaseId() ?? "";
    case FIELDS.QUATERNION:
      return plugin.getQuaternion();
    default:
      return null;
  }
}

/** The caller passes a value of the field's type. */
export function setStateField(plugin: Plugin, key: string, value: StateValue): void {
  // A component takes a string as an input in the user's units and a number in the engine's: "180"
  // and PI give the same angle. A key that matches no branch has no effect.
  const vector = VECTORS.get(key);
  if (vector === POSITION) plugin.setPositionComponent(value as string | number, key);
  else if (vector === SCALE) plugin.setScaleComponent(value as string | number, key);
  else if (vector === EULER) plugin.setEulerComponent(value as string | number, key);
  else if (key === FIELDS.QUATERNION) plugin.setQuaternion(value as Quaternion);
  else if (key === FIELDS.VISIBILITY) plugin.setVisible(value as boolean);
  else if (key === FIELDS.ACTIVE_MATERIAL_ID) activateMaterial(plugin, value);
}

function activateMaterial(plugin: Plugin, id: StateValue): void {
  if (!plugin.canHaveMaterial()) return;
  // Temporary materials can be activated as well, and entries of the lists may be empty. If no id
  // matches, the active material stays.
  const material = [...plugin.getMaterialList(), ...plugin.getTemporaryMaterialList()].find(
    (candidate) => candidate?.getDatabaseId() === id,
  );
  if (material) plugin.setActiveMaterial(null, material, "apply");
}

// Values for expressions

/** In the order in which editors propose them. */
const DERIVATIONS: Readonly<Record<string, (plugin: Plugin) => ExpressionValue>> = {
  name: (plugin) => plugin.getName(),
  position: (plugin) => plugin.getPosition().toArray(),
  rotation: (plugin) => {
    const { x, y, z } = plugin.getEuler();
    // Expressions get degrees, although the object keeps radians: PI / 2 becomes 90.
    return [toDeg(x), toDeg(y), toDeg(z)];
  },
  scale: (plugin) => plugin.getScale().toArray(),
  size: (plugin) => plugin.getLocalSize().toArray(),
  bounding_box: (plugin) => {
    const { min, max } = plugin.getBBox(new Box3());
    return [min.toArray(), max.toArray()];
  },
  // Counts from 0; an object without a parent gives -1, as `indexOf` does for a missing one.
  index: (plugin) => plugin.parent?.children.indexOf(plugin) ?? -1,
};

export const DERIVATION_KEYS: readonly string[] = Object.keys(DERIVATIONS);

export function deriveValueForExpression(plugin: Plugin, key: string): ExpressionValue {
  // Only the table's own keys pass, so an inherited name such as "toString" is refused before the
  // lookup.
  if (!DERIVATION_KEYS.includes(key)) throw new Error("Unknown property on '3D Object'");
  return DERIVATIONS[key](plugin);
}
