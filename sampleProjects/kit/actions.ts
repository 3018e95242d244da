/*
 * Builds the engine's interaction actions from short calls. `action` is the base that the other
 * builders go through: they choose the type, wrap the object in a reference and add the data which
 * that type needs. `after` differs, as it takes a finished action and changes its delay.
 */
import { Euler } from "../../engine/core/math";
import { Expression } from "../../engine/expressions/expression";
import { ExpressionVector3 } from "../../engine/expressions/expressionVector3";
import { TypedExpression } from "../../engine/expressions/typedExpression";
import type { Variable } from "../../engine/expressions/variable";
import type { Animation } from "../../engine/interactions/animation/animation";
import type { ActionData } from "../../engine/interactions/model/additionalData";
import { InteractionAction } from "../../engine/interactions/model/interactionAction";
import type { InteractionActionType } from "../../engine/interactions/model/interactionTypes";
import type { ObjectReference } from "../../engine/interactions/model/objectReference";
import { TransformationState } from "../../engine/interactions/transitions/transformationState";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { Sound } from "../../engine/textures/sound";
import { UserInterface } from "../../engine/ui/model/userInterface";
import { DEGREES, type Point } from "./curves";
import { rgb } from "./objects";

export type Target = Plugin | UserInterface;

/**
 * A `Target` is one of two kinds, so whatever is not a user interface is referred to as a plugin.
 */
export const refer = (data: Target): ObjectReference => ({
  type: data instanceof UserInterface ? "UI" : "PLUGIN",
  data,
});

export function action(type: InteractionActionType, object: ObjectReference, data: ActionData = {}) {
  const result = new InteractionAction(type, object);
  // Merged rather than assigned, so the entries that a new action already has remain unless `data`
  // names them.
  result.additionalData = { ...result.additionalData, ...data };
  return result;
}

/**
 * Only sounds are tested for; anything else is played as an animation.
 */
export function play(item: Animation | Sound): InteractionAction {
  return item instanceof Sound
    ? action("SOUND_PLAY", { type: "SOUND", data: item })
    : action("ANIMATION_PLAY", { type: "ANIMATION", data: item });
}

/**
 * The input is the text of an expression, so a plain number is passed as text too, such as "2".
 */
export function set(variable: Variable, input: string): InteractionAction {
  return action(
    "SET_VARIABLE",
    { type: "VARIABLE", data: variable },
    { expression: new Expression({ input }) },
  );
}

export function outline(
  object: Plugin,
  type: "HIGHLIGHT_ACTIVATE" | "HIGHLIGHT_DEACTIVATE",
): InteractionAction {
  // The colour and opacity are sent with both types, also when the outline is switched off.
  return action(type, refer(object), { color: rgb("#ffffff"), opacity: 0.9 });
}

/** Eases an object to an offset, which may have formulas, from where the project has it; the angles are in degrees. */
export function move(
  object: Plugin,
  offset: readonly (number | string)[],
  [x, y, z]: Point = [0, 0, 0],
): InteractionAction {
  // The name is made from the object and its offset: "Lid" with [0, 0, 40] gives "Lid by 0, 0,
  // 40". Formulas appear in it as their text.
  const state = new TransformationState(`${object.getName()} by ${offset.join(", ")}`);
  state.setPosition(new ExpressionVector3(undefined, offset));
  // The engine's angles are in radians, so 90 becomes about 1.571.
  state.setOrientation(new Euler(x * DEGREES, y * DEGREES, z * DEGREES));
  return action("TRANSFORMATION_STATE", refer(object), {
    transformation: { type: "TRANSFORMATION_STATE", data: state },
    duration: new TypedExpression<number>({ type: "number", input: "0.6", fallbackValue: 0.6 }),
  });
}

export function after(seconds: number, delayed: InteractionAction): InteractionAction {
  // Changes the action it is given and returns that same one. The delay is replaced, not added to:
  // `after(1, after(2, x))` waits 1, not 3. An action used in two places gets the delay in both.
  delayed.delayExp.input = String(seconds);
  return delayed;
}
