import type { Quaternion } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import type { LibraryObject } from "../../core/model/libraryObject";
import { STATE_COMMON_PLUGIN_FIELDS as FIELDS, isTransformationState } from "../../core/model/stateFields";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { TransformationState } from "../../interactions/transitions/transformationState";
import type { BaseTransformation } from "../../interactions/transitions/transformationStateLibrary";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Plugin } from "../../scene/plugin/plugin";
import { EULER, POSITION, SCALE, type TransformVector } from "../../scene/plugin/transformVectors";
import type { SceneLibrary } from "../sceneLibrary";

// The base state is the scene as it was authored, before interactions, animations and choices changed it.

/** The values of the state fields of objects, elements, interactions, materials and variables. */
export type StateMap = Map<LibraryObject, Map<string, unknown>>;
export type StateFilter = ReadonlyMap<LibraryObject, ReadonlySet<string>>;

export interface PendingTransformation {
  readonly object: Plugin;
  readonly transformation: TransformationState;
}

/** Long enough for the pose to be set by the frame loop, after the base state has been captured. */
const PENDING_TRANSITION_SECONDS = 0.05;

/** A full capture records the formulas of transforms, a transform-only capture their numbers. */
export function generateStateMap(library: SceneLibrary, transformOnly: boolean): StateMap {
  const holders = [
    ...library.getAllRecursive(),
    ...library.uiLibrary.getAllRecursive(),
    ...library.interactions.getAll(),
    ...library.materials.getAll().filter((material) => material instanceof MaterialPBR),
    ...library.variableLibrary.getAll(),
  ];
  const states: StateMap = new Map();
  for (const holder of holders) {
    const fields = new Map<string, unknown>();
    for (const [field] of holder.getCurrentStatePairs(transformOnly))
      fields.set(field, holder.getStateField(field, transformOnly));
    if (fields.size > 0) states.set(holder, fields);
  }
  return states;
}

export function resetToState(
  library: SceneLibrary,
  states: StateMap,
  filter: StateFilter | null | undefined,
  transformOnly: boolean,
): void {
  for (const holder of (filter ?? states).keys()) {
    for (const [field, value] of states.get(holder) ?? []) {
      if ((transformOnly && !isTransformationState(field)) || filter?.get(holder)?.has(field) === false)
        continue;
      holder.setStateField(
        field,
        holder instanceof MaterialPBR ? library.textures.getById(value as string) : value,
      );
    }
  }
}

/** A holder that came after the capture counts with its current value. */
export function getBaseValue({ pBaseStateMap }: SceneLibrary, holder: LibraryObject, field: string): unknown {
  const fields = pBaseStateMap.get(holder);
  return fields ? (fields.get(field) ?? null) : holder.getStateField(field, true);
}

/** Takes the current pose for whatever the base state lacks. */
export function getBasePose({ pBaseStateMap }: SceneLibrary, object: Plugin): BaseTransformation {
  const fields = pBaseStateMap.get(object);
  const read = ({ options }: TransformVector, keys: readonly string[]) => {
    const vector = new ExpressionVector3(options).setContext({ self: object });
    vector.interpreter = object.interpreter;
    keys.forEach((key, i) => {
      const value = fields?.get(key) ?? object.getStateField(key, true);
      if (typeof value === "number") vector.cacheComp(i, value);
      else vector.setComponent(i, value as string);
    });
    return vector;
  };
  const quaternion = fields?.get(FIELDS.QUATERNION) as Quaternion | undefined;
  return {
    position: read(POSITION, [FIELDS.POSITION_X, FIELDS.POSITION_Y, FIELDS.POSITION_Z]),
    rotation: quaternion
      ? new ExpressionVector3(EULER.options).cacheQuaternion(quaternion)
      : read(EULER, [FIELDS.EULER_X, FIELDS.EULER_Y, FIELDS.EULER_Z]),
    scale: read(SCALE, [FIELDS.SCALE_X, FIELDS.SCALE_Y, FIELDS.SCALE_Z]),
  };
}

/** Stops animations and transitions, and returns every holder but the kept ones to the base state. */
export function rewind(library: SceneLibrary, kept: readonly LibraryObject[] = []): void {
  library.animations.stopAnimations();
  library.transformationStates.stopAllTransformations();
  library.lookAtController.stopAllTransformations();
  const states = new Map(library.getBaseState());
  for (const holder of kept) states.delete(holder);
  resetToState(library, states, null, false);
}

export function applyAndDiscard(library: SceneLibrary): void {
  library.soundLibrary.stopSounds();
  library.interactions.interruptInteractions();
  rewind(library);
  library.pBaseStateMap.clear();
}

export function loadPendingTransformations(library: SceneLibrary): void {
  for (const { object, transformation } of library.zintaraPendingTransformationsToLoad.splice(0)) {
    library.transformationStates.transform(
      object,
      transformation,
      PENDING_TRANSITION_SECONDS,
      InterpolationType.CONSTANT,
    );
  }
}
