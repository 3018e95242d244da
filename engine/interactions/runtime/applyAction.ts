/*
 * Carries out one interaction action by working out its target, narrowing that target by class and
 * then looking at the action type. Visibility, object switcher, material switcher and interaction
 * changes are written as state fields, while work for other parts of the engine goes out through
 * signals on the interaction library. Links and uploads run as promises that nobody awaits. The
 * run is passed down unchanged to the function for the target's class, so each of them can reach
 * the library, the action and the trigger object. Timing and expressions are read when the action
 * is applied, not when it was set up.
 */
import { InterpolationType } from "../../core/math/interpolation";
import { QeltEvent } from "../../core/model/qeltEvent";
import { STATE_INTERACTION_FIELDS, STATE_USER_INTERFACE_FIELDS } from "../../core/model/stateFields";
import { Variable } from "../../expressions/variable";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import { Sound } from "../../textures/sound";
import { UserInterface } from "../../ui/model/userInterface";
import { Animation } from "../animation/animation";
import type { DragTransforms } from "../drag/dragTransforms";
import type { InteractionLibrary } from "../interactionLibrary";
import type { ActionData, LinkData, UploadData } from "../model/additionalData";
import { Interaction } from "../model/interaction";
import type { InteractionAction } from "../model/interactionAction";
import {
  type InteractionActionType,
  InteractionHighlightActionType,
  isOneOf,
} from "../model/interactionTypes";
import { isObjectOrSelection, type ObjectOrSelection } from "../objectLists";
import { TransformationState } from "../transitions/transformationState";
import { tryReplacePointerTransformationAction } from "./actionReplacements";
import { actionTakeScreenshot, getVisibility } from "./interactionActionHelper";
import type { PlaybackAction, Timing } from "./requests";

/** One application of an action. */
export interface ActionRun {
  /**
   * Every signal emitted here belongs to this library, and its helper holds the undo and highlight
   * memory shared between runs.
   */
  readonly library: InteractionLibrary;
  readonly action: InteractionAction;
  /** The object that the trigger fired on; it stands in for the target `SELF`. */
  readonly triggerObject: Plugin | null | undefined;
  /**
   * Handed on when a transformation action is resolved; null when the trigger came without a drag.
   */
  readonly transforms: DragTransforms | null;
}

/**
 * Partial, so looking up an action type of another family gives undefined, and the callers then
 * emit nothing.
 */
type PlaybackTable = Partial<Record<InteractionActionType, PlaybackAction>>;

const ANIMATION_ACTIONS: PlaybackTable = {
  ANIMATION_PLAY: "PLAY",
  ANIMATION_STOP: "STOP",
  ANIMATION_PAUSE: "PAUSE",
};
const TEXTURE_ACTIONS: PlaybackTable = {
  TEXTURE_ANIMATION_PLAY: "PLAY",
  TEXTURE_ANIMATION_STOP: "STOP",
  TEXTURE_ANIMATION_PAUSE: "PAUSE",
};
const SOUND_ACTIONS: PlaybackTable = { SOUND_PLAY: "PLAY", SOUND_STOP: "STOP", SOUND_PAUSE: "PAUSE" };

/** Writes a state field or emits a request, by the kind of the action's target. Anything else is dropped. */
export function applyAction(run: ActionRun): void {
  const { library, action, triggerObject } = run;
  const { type, object, additionalData: data } = action;
  // May be null or undefined, for example for `SELF` when the trigger had no object. Such a target
  // fails every class check below and ends in the last branch.
  const target = object.type === "SELF" ? triggerObject : object.data;

  // Has to come before the plugin branch, which knows no highlight types and would drop them. A
  // target of `ALL` has no single object, so undefined is passed on and the request covers the
  // whole scene.
  if (
    isOneOf(InteractionHighlightActionType, type) &&
    (isObjectOrSelection(target) || object.type === "ALL")
  ) {
    library.sigHighlightRequest.emit(
      library.actionHelper.actionToHighlight(isObjectOrSelection(target) ? target : undefined, type, data),
    );
  } else if (isObjectOrSelection(target)) {
    applyActionOnPlugin(run, target);
  } else if (target instanceof Animation) {
    const playback = ANIMATION_ACTIONS[type];
    if (playback) library.sigAnimationActionRequest.emit({ a: target, action: playback });
  } else if (target instanceof AnimatedTexture) {
    const playback = TEXTURE_ACTIONS[type];
    // For PAUSE and STOP this is false, and spreading false adds no properties, so `repeat` is
    // sent with PLAY alone.
    const options = playback === "PLAY" && { repeat: data.repeat };
    if (playback) library.sigTextureAnimationActionRequest.emit({ a: target, action: playback, ...options });
  } else if (target instanceof Sound) {
    const playback = SOUND_ACTIONS[type];
    // As with textures, volume and repeat go along with PLAY and are left out of PAUSE and STOP.
    const options = playback === "PLAY" && { volume: data.volume, repeat: data.repeat };
    if (playback) library.sigSoundActionRequest.emit({ s: target, action: playback, ...options });
  } else if (target instanceof UserInterface) {
    applyActionOnUI(run, target);
  } else if (target instanceof Interaction) {
    applyActionOnInteraction(run, target);
  } else if (target instanceof MaterialPBR) {
    // A material accepts no other action, so the rest of the types end here instead of reaching
    // the fallback branch.
    if (type !== "UPLOAD_IMAGE") return;
    startFlow(library.applyUploadImage(target, data as UploadData));
  } else if (target instanceof QeltEvent) {
    library.sigSendEventRequest.emit({ name: target.getName(), event: target });
  } else if (target instanceof Variable) {
    // The expression is sent as text and is assigned by whoever handles the request. `trigger` and
    // `self` give it the context in which its references are resolved.
    library.sigSetVariableRequest.emit({
      name: target.getName(),
      input: data.expression?.input ?? "",
      trigger: triggerObject,
      self: action,
    });
  } else {
    // Reached by actions that need no target, such as links and sessions, and also by any action
    // whose target is missing.
    applyActionByType(run);
  }
}

function applyActionOnPlugin(run: ActionRun, target: ObjectOrSelection): void {
  const { library, action } = run;
  const { type, additionalData: data } = action;
  // Camera and screenshot actions can only be pointed at cameras.
  if (type === "CAMERAS") library.sigCameraRequest.emit({ ...getTiming(data), plugin: target as Camera });
  else if (type === "TAKE_SCREENSHOT")
    library.sigTakeScreenshotRequest.emit(actionTakeScreenshot(data, target as Camera));
  else if (type === "TRANSFORMATION_STATE") requestTransformation(run, target);
  else if (type === "LOOK_AT") requestLookAt(run, target);
  else {
    // The helper returns a complete map before the first write, so each new value is derived from
    // the state before this action. Computing and writing in one loop could let a changed object
    // influence the next one.
    for (const [object, { key, value }] of library.actionHelper.getStatesOfPlugins(type, target, data))
      object.setStateField(key, value);
  }
}

function requestTransformation(
  { library, action, triggerObject, transforms }: ActionRun,
  target: ObjectOrSelection,
): void {
  const timing = getTiming(action.additionalData);
  // One action can become several steps here. If nothing is replaced, the step is the action
  // itself, which is how the check further down tells the two apart.
  for (const step of tryReplacePointerTransformationAction(action, triggerObject, transforms)) {
    const named = step.additionalData.transformation?.data;
    // A reference that isn't a transformation state gives a null state, and the request is still
    // sent.
    const state = named instanceof TransformationState ? named.setContext({ self: step }) : null;
    // A replaced step on a selection is meant for the single member it names, so the request must
    // carry that member. Sending the selection would apply one member's state to every other
    // member.
    const isForMember = step !== action && target instanceof PluginSelection;
    library.sigTransformStateRequest.emit({
      ...timing,
      state,
      object: isForMember ? (step.object.data as Plugin) : target,
      triggerObject,
    });
  }
}

function requestLookAt({ library, action, triggerObject }: ActionRun, object: ObjectOrSelection): void {
  const data = action.additionalData;
  const {
    lookAtTarget,
    lookAtTrackAxis: trackAxis = "Z",
    lookAtUpAxis: upAxis = "Y",
    billboard = false,
  } = data;
  // "Trigger" is a keyword that means the object the trigger fired on; any other value is the
  // target itself.
  const target = lookAtTarget === "Trigger" ? triggerObject : lookAtTarget;
  if (target)
    library.sigLookAtRequest.emit({ ...getTiming(data), object, target, trackAxis, upAxis, billboard });
  else console.debug("LookAt target is undefined, skipping lookAt action");
}

function applyActionOnUI({ library, action, triggerObject }: ActionRun, object: UserInterface): void {
  // A toggle is resolved against the current visibility here, so the request and the state field
  // get the same value.
  const value = getVisibility(action.type, object.isVisible());
  // Null marks an action that isn't about visibility. False is a real value, meaning hide, so this
  // must not become a falsy check.
  if (value === null) return;
  const { relativeTo: anchor, autoHide } = action.additionalData;
  // `SELF` has to be resolved now, because the request doesn't carry the trigger object. Without
  // one the anchor keeps its type and has null data.
  const relativeTo =
    anchor?.type === "SELF" ? ({ type: "PLUGIN", data: triggerObject ?? null } as const) : anchor;
  const key = STATE_USER_INTERFACE_FIELDS.VISIBILITY;
  // Emitted before the field is written, so a listener that runs during the emit still reads the
  // old visibility from the object and has to use `value`.
  library.sigUiActionRequest.emit({ object, key, value, relativeTo, autoHide });
  object.setStateField(key, value);
}

function applyActionOnInteraction({ library, action: { type } }: ActionRun, target: Interaction): void {
  // The field is stored negatively: enabling writes false and disabling writes true. A toggle
  // writes the opposite of the current disabled state.
  const { DISABLE } = STATE_INTERACTION_FIELDS;
  if (type === "INTERACTION_TRIGGER") library.sigActionTriggerInteractionRequest.emit(target);
  else if (type === "INTERACTION_TOGGLE") target.setStateField(DISABLE, !target.isDisabled());
  else if (type === "INTERACTION_ENABLE") target.setStateField(DISABLE, false);
  else if (type === "INTERACTION_DISABLE") target.setStateField(DISABLE, true);
}

function applyActionByType({ library, action: { type, additionalData: data } }: ActionRun): void {
  // The two link actions return promises and so go through `startFlow`; the others emit a signal
  // and are done. For sessions, ENTER_XR sends true and EXIT_XR sends false.
  if (type === "OPEN_LINK") startFlow(library.linkActions.actionToOpenLink(data as LinkData));
  else if (type === "COPY_LINK") startFlow(library.linkActions.actionToCopyLink(data as LinkData));
  else if (type === "TAKE_SCREENSHOT") library.sigTakeScreenshotRequest.emit(actionTakeScreenshot(data));
  else if (type === "ENTER_XR" || type === "EXIT_XR") library.sigXRSessionRequest.emit(type === "ENTER_XR");
  else if (type === "ENTER_AR") library.sigARSessionRequest.emit();
}

/** The duration is evaluated now, so it follows the variables it uses. */
function getTiming({ duration, interpolationType }: ActionData): Timing {
  // Without a duration the change takes 0, and without an interpolation type it uses the
  // normalized Hermite curve.
  return {
    duration: duration?.interpret() ?? 0,
    interpolationType: interpolationType ?? InterpolationType.HERMITE_NORMALIZED,
  };
}

/** The frame doesn't wait for links and uploads, and their failures show no message. */
function startFlow(flow: Promise<void>): void {
  // The handler is needed because nobody awaits the promise, and a failure would otherwise surface
  // as an unhandled rejection.
  flow.catch((error) => console.warn("[interactions]", error));
}
