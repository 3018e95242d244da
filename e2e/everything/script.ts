/*
 * Wires a scene's objects to interactions: one lamp per trigger and condition type, and one button
 * per action type. The three add functions work through one Script, which passes interactions on
 * to the sample and gathers the lamps in the order they are made. addTriggers has to run first,
 * because it returns the interaction that the other two take as `called`. The buttons of
 * addActions then change the same objects that the interactions of addConditions watch each frame,
 * so a press shows up as a change of lamps.
 */
import { Expression } from "../../engine/expressions/expression";
import { TypedExpression } from "../../engine/expressions/typedExpression";
import type { ActionData, ConditionData } from "../../engine/interactions/model/additionalData";
import type { Interaction } from "../../engine/interactions/model/interaction";
import type { InteractionAction } from "../../engine/interactions/model/interactionAction";
import { InteractionCondition } from "../../engine/interactions/model/interactionCondition";
import { InteractionConditionGroup } from "../../engine/interactions/model/interactionConditionGroup";
import { InteractionTrigger } from "../../engine/interactions/model/interactionTrigger";
import type {
  InteractionActionType,
  InteractionConditionType,
  InteractionTriggerType,
} from "../../engine/interactions/model/interactionTypes";
import {
  type ObjectReference,
  createInteractionPropertyObject as ref,
} from "../../engine/interactions/model/objectReference";
import type { TransformationState } from "../../engine/interactions/transitions/transformationState";
import type { Camera } from "../../engine/scene/cameras/camera";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import type { UserInterface } from "../../engine/ui/model/userInterface";
import { ButtonData } from "../../engine/ui/model/widgets/buttonData";
import { action, after, refer, set } from "../../sampleProjects/kit/actions";
import { rgb } from "../../sampleProjects/kit/objects";
import type { Sample } from "../../sampleProjects/kit/sample";
import { sized, text, widget } from "../../sampleProjects/kit/widgets";
import { type Cast, FOREVER } from "./cast";
import { STAGE_SIZE } from "./grid";

const VOID = ref("VOID");

/**
 * The number goes in twice, as the text of the expression and as its fallback: lasting(0.05) gives
 * the input "0.05" and the fallback 0.05.
 */
const lasting = (seconds: number): ActionData => ({
  duration: new TypedExpression<number>({ type: "number", input: String(seconds), fallbackValue: seconds }),
});

/**
 * The state is one that belongs to the object itself; the seconds range from 0, for the dragged
 * target, to FOREVER, for a move that should still be under way when the lamps are read.
 */
const toState = (object: Plugin, state: TransformationState, seconds: number) =>
  action("TRANSFORMATION_STATE", refer(object), {
    transformation: ref("TRANSFORMATION_STATE", state),
    ...lasting(seconds),
  });

/**
 * Each call adds a group of its own that holds a single condition. Two calls on one interaction
 * therefore give two groups, which is how addConditions joins the check of the gallery with the
 * condition it is about.
 */
const only = (interaction: Interaction, ...condition: ConstructorParameters<typeof InteractionCondition>) =>
  interaction.addConditionGroup(new InteractionConditionGroup([new InteractionCondition(...condition)]));

/** Adds interactions, and collects their lamps: lines of text that show while something holds. */
export class Script {
  /**
   * In order of creation. createStage puts this list into the panel as one column, so a lamp must
   * be made before that to be seen.
   */
  readonly lamps: UserInterface[] = [];

  constructor(readonly sample: Sample) {}

  /**
   * The lamp starts hidden, and a new line is made on every call, even for a name already used.
   * The bullet and the space matter: SceneDriver.readLamps finds the lines by them and cuts off
   * two characters, so "• ON_LOAD" is read as "ON_LOAD".
   */
  lamp(name: string): ObjectReference {
    const line = text(`• ${name}`, 5, { fontColor: "#000000" });
    line.setVisible(false);
    this.lamps.push(line);
    return refer(line);
  }

  /**
   * The lamp can be reached again through the `object` of the action, which addConditions uses to
   * hide what this shows.
   */
  light(name: string): InteractionAction {
    return action("VISIBILITY_SHOW", this.lamp(name));
  }

  /**
   * The sample is given no target; the first trigger of the new interaction is then overwritten
   * with one that has it. That way the target can be any reference, such as an event or an XR
   * session value, and not just a widget. It relies on the sample creating at least one trigger.
   */
  on(
    type: InteractionTriggerType,
    target: ObjectReference | null,
    ...actions: InteractionAction[]
  ): Interaction {
    const interaction = this.sample.on(type, null, ...actions);
    interaction.getTriggers()[0].copy(new InteractionTrigger(type, target));
    return interaction;
  }

  /**
   * All the actions hang on one click. SceneDriver.press looks the button up by its exact label,
   * so a label has to be unique on the page.
   */
  button(label: string, ...actions: InteractionAction[]): UserInterface {
    const look = { paddingX: 0, paddingY: 0, height: 24, borderRadius: 2, expressionInput: label };
    const element = sized(widget(new ButtonData(), look), 4);
    this.sample.on("ON_CLICK", element, ...actions);
    return element;
  }
}

/** Lights a lamp for each type of trigger. Returns the interaction that others call, enable and disable. */
export function addTriggers(script: Script, cast: Cast): ObjectReference {
  const { props, ping, grabbed } = cast;
  const target = refer(props.Target);
  script.on("ON_LOAD", null, script.light("ON_LOAD"));
  script.on("ON_CLICK", target, script.light("ON_CLICK"));
  script.on("ON_MOUSE_ENTER", target, script.light("ON_MOUSE_ENTER"));
  script.on("ON_MOUSE_EXIT", target, script.light("ON_MOUSE_EXIT"));
  script.on("WHILE_HOVERING", target, script.light("WHILE_HOVERING"));
  // Besides lighting its lamp, dragging puts the target into the grabbed state, with a duration of
  // 0 seconds.
  script.on("WHILE_DRAGGING", target, script.light("WHILE_DRAGGING"), toState(props.Target, grabbed, 0));
  script.on("ON_EVENT", ref("EVENT", ping), script.light("ON_EVENT"));
  script.on("ON_XR_SESSION_CHANGE", ref("XR_SESSION_DATA", "EXIT"), script.light("ON_XR_SESSION_CHANGE"));
  // No panel shows during a session, so this action can't have a button.
  script.on("ON_XR_SESSION_CHANGE", ref("XR_SESSION_DATA", "ENTER"), after(0.1, action("EXIT_XR", VOID)));
  // It takes a click anywhere, so it is enabled for the one on the target alone.
  const old = script.on("ON_CLICK", null, action("VISIBILITY_TOGGLE", script.lamp("Old_interaction")));
  // retireNodes finds the interaction by this exact name and replaces its data with one click
  // trigger and one visibility toggle. A trigger or action added here wouldn't be in that data.
  old.setName("Old interaction");
  // Disabled from the start, so that a click made before the pointer has reached the target
  // doesn't toggle the lamp.
  script.on("ON_LOAD", null, action("INTERACTION_DISABLE", ref("INTERACTION", old)));
  script.on("ON_MOUSE_ENTER", target, action("INTERACTION_ENABLE", ref("INTERACTION", old)));
  script.on("ON_MOUSE_EXIT", target, action("INTERACTION_DISABLE", ref("INTERACTION", old)));
  // The reference names no event. The lamp is meant to be lit by the INTERACTION_TRIGGER button,
  // which calls this interaction directly.
  const called = ref("INTERACTION", script.on("ON_EVENT", ref("EVENT"), script.light("Called")));

  const pinged = script.on("ON_EVENT", ref("EVENT", ping), script.light("EVENT_LISTENER"));
  // retireNodes looks for this name too, and writes old data into the first condition of the first
  // group. Without the group added next, it would throw.
  pinged.setName("Old condition");
  only(pinged, "EVENT_LISTENER", ref("EVENT", ping));
  return called;
}

interface Subjects extends Cast {
  readonly gallery: Plugin;
  readonly closeUp: Camera;
  readonly called: ObjectReference;
}

/** Adds a lamp for each type of condition. */
export function addConditions(script: Script, cast: Subjects): void {
  const { shapes, green, pair, folder, raised, far, gallery, closeUp, called } = cast;
  const { switcher, chameleon, blinker, hopper, watcher, long, short, loop, film, once, music, noise } =
    cast.refs;
  const isRaised = { transformation: ref("TRANSFORMATION_STATE", raised) };
  const [isBall, isGreen] = [{ child: refer(shapes[1]) }, { material: ref("MATERIAL", green) }];
  // Each entry holds what InteractionCondition takes after the type: a reference and, for some,
  // data. The record must name every type but EVENT_LISTENER, whose lamp addTriggers makes, so a
  // new type without an entry doesn't compile. The breakpoints compare with the sides of the
  // stage, 320 by 320. The expression "height > 60" holds once the SET_VARIABLE button has set the
  // height to 2 * 40 = 80.
  const conditions: Record<
    Exclude<InteractionConditionType, "EVENT_LISTENER">,
    [ObjectReference, ConditionData?]
  > = {
    VISIBILITY_HIDDEN: [blinker],
    VISIBILITY_SHOWN: [ref("PLUGIN_SELECTION", pair)],
    ANIMATION_PLAYING: [long],
    ANIMATION_PAUSED: [long],
    ANIMATION_STOPPED: [long],
    ANIMATION_FINISHED: [short],
    TEXTURE_ANIMATION_PLAYING: [loop],
    TEXTURE_ANIMATION_PAUSED: [loop],
    TEXTURE_ANIMATION_STOPPED: [film],
    TEXTURE_ANIMATION_FINISHED: [once],
    SOUND_PLAYING: [music],
    SOUND_PAUSED: [music],
    SOUND_STOPPED: [music],
    SOUND_FINISHED: [noise],
    TRANSFORMATION_STATE_ACTIVE: [hopper, isRaised],
    TRANSFORMATION_STATE_INACTIVE: [hopper, isRaised],
    TRANSFORMATION_STATE_FINISHED: [hopper, isRaised],
    TRANSFORMATION_STATE_PLAYING: [hopper, { transformation: ref("TRANSFORMATION_STATE", far) }],
    LOOKAT_ACTIVE: [watcher],
    LOOKAT_INACTIVE: [watcher],
    LOOKAT_FINISHED: [watcher],
    LOOKAT_PLAYING: [watcher, { lookat: ref("LOOK_AT", "Pointer") }],
    OBJECT_SWITCHER_ACTIVE: [switcher, isBall],
    OBJECT_SWITCHER_INACTIVE: [switcher, isBall],
    MATERIAL_SWITCHER_ACTIVE: [chameleon, isGreen],
    MATERIAL_SWITCHER_INACTIVE: [chameleon, isGreen],
    CAMERA_ACTIVE: [ref("CAMERA", closeUp)],
    CAMERA_INACTIVE: [ref("CAMERA", closeUp)],
    HIGHLIGHT_ACTIVE: [chameleon],
    HIGHLIGHT_INACTIVE: [chameleon],
    INTERACTION_ENABLED: [called],
    INTERACTION_DISABLED: [called],
    BREAKPOINT_WIDTH: [VOID, { operator: "EQUAL", size: STAGE_SIZE.width }],
    BREAKPOINT_HEIGHT: [VOID, { operator: "LESS_THAN_OR_EQUAL", size: STAGE_SIZE.height }],
    EXPRESSION: [ref("EXPRESSION", new Expression({ input: "height > 60" }))],
    XR_AVAILABLE: [VOID],
    XR_UNAVAILABLE: [VOID],
    AR_AVAILABLE: [VOID],
    AR_UNAVAILABLE: [VOID],
  };
  // Every frame switches all lamps off, and then those on whose condition holds. That starts when the gallery is hidden.
  const reset = script.on("ON_UPDATE", null, script.light("ON_UPDATE"));
  only(reset, "VISIBILITY_HIDDEN", refer(gallery));
  for (const [type, condition] of Object.entries(conditions)) {
    const show = script.light(type);
    const watch = script.on("ON_UPDATE", null, show);
    // Only the lamps made in this loop are hidden again. Those of addTriggers, and that of
    // ON_UPDATE, aren't touched by the reset and stay lit.
    reset.addAction(action("VISIBILITY_HIDE", show.object));
    // The same guard as on the reset: without it, a lamp could come on while nothing switches it
    // off again.
    only(watch, "VISIBILITY_HIDDEN", refer(gallery));
    only(watch, type as InteractionConditionType, ...condition);
    watch.setGroup(folder);
  }
}

/** Returns a button for each type of action. */
export function addActions(script: Script, cast: Subjects): UserInterface[] {
  const { props, shapes, blue, blank, height, pair, ping, raised, far, gallery, closeUp, called } = cast;
  const { switcher, chameleon, blinker, hopper, watcher, long, short, loop, film, once, music, noise } =
    cast.refs;
  const isRaised = { transformation: ref("TRANSFORMATION_STATE", raised) };
  const highlight = { color: rgb("#00c0ff"), opacity: 1, weight: 0.5 };
  // Each entry in a list becomes one action of the same button, so TEXTURE_ANIMATION_PLAY starts
  // three animations with one click. EXIT_XR is left out because addTriggers runs it. As with the
  // conditions, a type without an entry doesn't compile.
  const targets: Record<Exclude<InteractionActionType, "EXIT_XR">, [ObjectReference, ActionData?][]> = {
    VISIBILITY_HIDE: [[refer(gallery)], [blinker]],
    VISIBILITY_SHOW: [[ref("PLUGIN_SELECTION", pair)]],
    VISIBILITY_TOGGLE: [[blinker]],
    ANIMATION_PLAY: [[long], [short]],
    ANIMATION_PAUSE: [[long]],
    ANIMATION_STOP: [[long]],
    TEXTURE_ANIMATION_PLAY: [[loop], [film], [once, { repeat: false }]],
    TEXTURE_ANIMATION_PAUSE: [[loop], [film]],
    TEXTURE_ANIMATION_STOP: [[loop], [film], [once]],
    SOUND_PLAY: [[music, { repeat: true }], [noise]],
    SOUND_PAUSE: [[music]],
    SOUND_STOP: [[music]],
    TRANSFORMATION_STATE: [[hopper, { ...isRaised, ...lasting(0.05) }]],
    LOOK_AT: [[watcher, lasting(0.05)]],
    CAMERAS: [[ref("CAMERA", closeUp), lasting(0.05)]],
    OBJECT_SWITCHER_NEXT: [[switcher]],
    OBJECT_SWITCHER_PREVIOUS: [[switcher]],
    OBJECT_SWITCHER_SPECIFIED: [[switcher, { child: refer(shapes[2]) }]],
    OBJECT_SWITCHER_PREVIOUSLY_USED: [[switcher]],
    MATERIAL_SWITCHER_NEXT: [[chameleon]],
    MATERIAL_SWITCHER_PREVIOUS: [[chameleon]],
    MATERIAL_SWITCHER_SPECIFIED: [[chameleon, { material: ref("MATERIAL", blue) }]],
    MATERIAL_SWITCHER_PREVIOUSLY_USED: [[chameleon]],
    HIGHLIGHT_ACTIVATE: [[chameleon, highlight]],
    HIGHLIGHT_DEACTIVATE: [[chameleon]],
    HIGHLIGHT_TOGGLE: [
      [chameleon, highlight],
      [hopper, { ...highlight, type: "FILL" }],
    ],
    INTERACTION_DISABLE: [[called]],
    INTERACTION_ENABLE: [[called]],
    INTERACTION_TOGGLE: [[called]],
    INTERACTION_TRIGGER: [[called]],
    SEND_EVENT: [[ref("EVENT", ping)]],
    SET_VARIABLE: [[ref("VARIABLE", height), set(height, "2 * 40").additionalData]],
    OPEN_LINK: [[VOID, { link: "https://shop.test/open" }]],
    COPY_LINK: [[VOID, { link: "https://shop.test/copy" }]],
    TAKE_SCREENSHOT: [[VOID, { customResolution: true, resolutionHeight: 48 }]],
    UPLOAD_IMAGE: [[ref("MATERIAL", blank)]],
    ENTER_XR: [[VOID]],
    ENTER_AR: [[VOID]],
  };
  // The last button starts moves that take FOREVER, towards the same state and look-at target that
  // TRANSFORMATION_STATE_PLAYING and LOOKAT_PLAYING ask about. The moves of 0.05 seconds would be
  // over too soon to catch those two lamps.
  return [
    ...Object.entries(targets).map(([type, list]) =>
      script.button(type, ...list.map((entry) => action(type as InteractionActionType, ...entry))),
    ),
    script.button(
      "Move slowly",
      toState(props.Hopper, far, FOREVER),
      action("LOOK_AT", watcher, { lookAtTarget: "Pointer", ...lasting(FOREVER) }),
    ),
  ];
}
