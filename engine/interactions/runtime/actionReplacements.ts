/*
 * Decides what an action turns into when the trigger of its interaction is a hover or a drag. One
 * function keeps, drops or reverses an action by phase, and the other spreads a state aimed at the
 * pointer over the dragged objects and writes the dragged pose into copies of that state. Neither
 * changes the action it is given, since the interaction needs it again for the next hover or drag.
 */
import { Euler } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import { sanitizeNumericExpressionInput } from "../../core/values/numericInput";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import type { DragTransform, DragTransforms } from "../drag/dragTransforms";
import { InteractionAction } from "../model/interactionAction";
import {
  type InteractionActionType,
  type InteractionTriggerType,
  WhileTriggerPhase,
} from "../model/interactionTypes";
import { TransformationState } from "../transitions/transformationState";

/** The actions that run in every phase of a hover or drag. */
const CONTINUOUS: ReadonlySet<InteractionActionType> = new Set([
  "TRANSFORMATION_STATE",
  "LOOK_AT",
  "SET_VARIABLE",
]);

/** What takes an action back at the end of a hover or drag. */
const REVERSES: Partial<Record<InteractionActionType, InteractionActionType>> = {
  VISIBILITY_SHOW: "VISIBILITY_HIDE",
  VISIBILITY_HIDE: "VISIBILITY_SHOW",
  VISIBILITY_TOGGLE: "VISIBILITY_TOGGLE",
  ANIMATION_PLAY: "ANIMATION_PAUSE",
  ANIMATION_STOP: "ANIMATION_PLAY",
  ANIMATION_PAUSE: "ANIMATION_PLAY",
  TEXTURE_ANIMATION_PLAY: "TEXTURE_ANIMATION_PAUSE",
  TEXTURE_ANIMATION_STOP: "TEXTURE_ANIMATION_PLAY",
  TEXTURE_ANIMATION_PAUSE: "TEXTURE_ANIMATION_PLAY",
  SOUND_PLAY: "SOUND_PAUSE",
  SOUND_STOP: "SOUND_PLAY",
  SOUND_PAUSE: "SOUND_PLAY",
  HIGHLIGHT_ACTIVATE: "HIGHLIGHT_DEACTIVATE",
  HIGHLIGHT_DEACTIVATE: "HIGHLIGHT_ACTIVATE",
  HIGHLIGHT_TOGGLE: "HIGHLIGHT_TOGGLE",
  MATERIAL_SWITCHER_NEXT: "MATERIAL_SWITCHER_PREVIOUS",
  MATERIAL_SWITCHER_PREVIOUS: "MATERIAL_SWITCHER_NEXT",
  MATERIAL_SWITCHER_SPECIFIED: "MATERIAL_SWITCHER_PREVIOUSLY_USED",
  OBJECT_SWITCHER_NEXT: "OBJECT_SWITCHER_PREVIOUS",
  OBJECT_SWITCHER_PREVIOUS: "OBJECT_SWITCHER_NEXT",
  OBJECT_SWITCHER_SPECIFIED: "OBJECT_SWITCHER_PREVIOUSLY_USED",
};

/** What an action does in a phase of a hover or drag: itself at the start, nothing meanwhile, its reverse at the end. */
export function tryReplaceWhileTriggerActions(
  triggerType: InteractionTriggerType | null,
  action: InteractionAction,
  phase: WhileTriggerPhase | null,
): InteractionAction | null {
  // A null trigger type, as set when another interaction is the cause, falls through here and
  // leaves the action as it is in every phase.
  const isWhileTrigger = triggerType === "WHILE_HOVERING" || triggerType === "WHILE_DRAGGING";
  if (!isWhileTrigger || CONTINUOUS.has(action.type)) return action;
  if (phase === WhileTriggerPhase.While) return null;
  if (phase !== WhileTriggerPhase.End) return action;
  const reverse = REVERSES[action.type];
  // An action without a reverse, such as ENTER_AR, runs at the start and has nothing to undo.
  if (reverse === undefined) return null;
  // Changing the type of the original would turn a VISIBILITY_SHOW into a VISIBILITY_HIDE for
  // later hovers too.
  const copy = action.clone();
  copy.changeType(reverse);
  return copy;
}

/** Turns an action whose state targets "Pointer" into one action per object, each with a state of the dragged pose. */
export function tryReplacePointerTransformationAction(
  action: InteractionAction,
  triggerObject: Plugin | null | undefined,
  transforms: DragTransforms | null,
): InteractionAction[] {
  const data = action.additionalData;
  const state = data.transformation?.data;
  if (!triggerObject || !(state instanceof TransformationState) || state.getTarget() !== "Pointer")
    return [action];

  // A selection gives one action for each of its objects; any other target gives a single action
  // for the trigger object.
  const target = action.object.data;
  return (target instanceof PluginSelection ? target.getObjects() : [triggerObject]).map((object) => {
    const transform = transforms?.get(object);
    const dragged = transform ? createDraggedState(state, transform, data.pointerPivotKeepOffset) : state;
    const transformation = { ...data.transformation, data: dragged };
    const built = new InteractionAction(
      "TRANSFORMATION_STATE",
      { type: "PLUGIN", data: object },
      { ...data, transformation },
      action.delayExp.input,
    );
    // Only a state that was copied for this object gets the new action as its context. Without a
    // transform, `dragged` is still the project's own state, which other actions may share.
    if (transform) dragged.setContext({ self: built });
    return built;
  });
}

/** Without `keepOffset` the state's own pose is applied on top of the pointer's. */
function createDraggedState(
  state: TransformationState,
  transform: DragTransform,
  keepOffset: boolean | undefined,
): TransformationState {
  const { x, y, z } = new Euler().setFromQuaternion(transform.orientation);
  let position: number[] = transform.positionKeepOffset.toArray();
  let angles = [x, y, z];
  let scale: number[] = transform.scale.toArray();
  // The components come as position 0 to 2, rotation 3 to 5 and scale 6 to 8. Position and angles
  // add up while scales multiply: a pointer at x 5 and a state at x 2 give 7.
  if (!keepOffset) {
    const own = state.getExpressions().map((component) => component.interpret() as number);
    position = transform.position.toArray().map((value, i) => value + own[i]);
    angles = angles.map((value, i) => value + own[3 + i]);
    scale = scale.map((value, i) => value * own[6 + i]);
  }
  const dragged = state.clone();
  // The order must match that of `getExpressions`, as values are assigned by index. Euler angles
  // are in radians until here, and the inputs take degrees.
  const values = [...position, ...angles.map(toDeg), ...scale];
  for (const [i, component] of dragged.getExpressions().entries())
    component.input = sanitizeNumericExpressionInput(values[i]);
  return dragged;
}
