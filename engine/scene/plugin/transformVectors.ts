import type { Euler, Vector3 } from "../../core/math";
import { toDeg, toRad } from "../../core/math/mathHelpers";
import type { ExpressionVectorOptions } from "../../expressions/expressionVector";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { Plugin } from "./plugin";
import { PluginChangeType } from "./pluginEnums";

/**
 * One of the three vectors of a transform. Objects make theirs with the first value that isn't the default: most stay
 * at their default, and a vector of formulas takes more than a kilobyte.
 */
export interface TransformVector {
  readonly field: "ownPosition" | "ownEuler" | "ownScale";
  readonly options: ExpressionVectorOptions;
  readonly defaults: ExpressionVector3;
  onChange(this: Plugin): void;
}

export type VectorSource = Readonly<Vector3> | Readonly<Euler> | ExpressionVector3;

export const POSITION = createVector(
  "ownPosition",
  { inputs: ["0", "0", "0"], fallbackValue: 0 },
  function (this: Plugin) {
    emitVectorChange(this, this.position);
  },
);

/** Typed in degrees, held in radians. */
export const EULER = createVector(
  "ownEuler",
  { inputs: ["0", "0", "0"], outConvertCb: toRad, cacheConvertCb: toDeg },
  function (this: Plugin) {
    this.quaternion.setFromEuler(this.euler.toEuler());
    emitVectorChange(this, this.euler);
  },
);

export const SCALE = createVector(
  "ownScale",
  { inputs: ["1", "1", "1"], fallbackValue: 1, replaceZeroWith: 0.001 },
  function (this: Plugin) {
    emitVectorChange(this, this.scale);
  },
);

function createVector(
  field: TransformVector["field"],
  options: ExpressionVectorOptions,
  onChange: TransformVector["onChange"],
): TransformVector {
  return { field, options, defaults: new ExpressionVector3(options), onChange };
}

function emitVectorChange(plugin: Plugin, { modifier }: ExpressionVector3): void {
  invalidateMatrices(plugin);
  plugin.emitChange(PluginChangeType.TRANSFORM, modifier ?? undefined);
}

/** Objects below find out when they are next read, so a move costs the same however many there are. */
export function invalidateMatrices({ matrices }: Plugin): void {
  if (matrices !== null) matrices.isLocalValid = false;
}

/** The object's vector for reading only: it may be the defaults of all objects. */
export function readVector(plugin: Plugin, { field, defaults }: TransformVector): ExpressionVector3 {
  return plugin[field] ?? defaults;
}

export function getVector(plugin: Plugin, { field, options, onChange }: TransformVector): ExpressionVector3 {
  let vector = plugin[field];
  if (vector === null) {
    vector = new ExpressionVector3(options);
    vector.interpreter = plugin.interpreter;
    vector.sigChange.connect(onChange, plugin);
    plugin[field] = vector;
  }
  return vector;
}

/** Every change that this emits is marked "freeze". */
export function writeVector(
  plugin: Plugin,
  kind: TransformVector,
  value: VectorSource,
  freeze = false,
): void {
  if (plugin[kind.field] === null && hasValue(kind.defaults, value)) return;
  const vector = getVector(plugin, kind);
  vector.modifier = freeze ? "freeze" : null;
  vector.copy(value);
  vector.modifier = null;
}

/** Whether copying the value into the vector would change nothing. */
export function hasValue(vector: ExpressionVector3, value: VectorSource): boolean {
  if ("isVector3" in value) return vector.equalsVec3(value);
  return "isEuler" in value ? vector.equalsEuler(value) : vector.equals(value);
}
