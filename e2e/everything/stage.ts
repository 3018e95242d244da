import { chunkArrayInGroups } from "../../engine/api/qeltFetch";
import { QeltEvent } from "../../engine/core/model/qeltEvent";
import { Expression } from "../../engine/expressions/expression";
import { TypedExpression } from "../../engine/expressions/typedExpression";
import type { ActionData, ConditionData } from "../../engine/interactions/model/additionalData";
import type { Interaction } from "../../engine/interactions/model/interaction";
import type { InteractionAction } from "../../engine/interactions/model/interactionAction";
import { InteractionCondition } from "../../engine/interactions/model/interactionCondition";
import { InteractionConditionGroup } from "../../engine/interactions/model/interactionConditionGroup";
import { InteractionGroup } from "../../engine/interactions/model/interactionGroup";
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
import { TransformationState } from "../../engine/interactions/transitions/transformationState";
import { PrimitiveCone } from "../../engine/objects/primitives/primitiveCone";
import type { Camera } from "../../engine/scene/cameras/camera";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { PluginSelection } from "../../engine/scene/selection/pluginSelection";
import type { UserInterface } from "../../engine/ui/model/userInterface";
import { ButtonData } from "../../engine/ui/model/widgets/buttonData";
import { ColorData } from "../../engine/ui/model/widgets/colorData";
import { ContainerData } from "../../engine/ui/model/widgets/containerData";
import { Customizer } from "../../engine/ui/model/widgets/customizer";
import { CustomizerSettings } from "../../engine/ui/model/widgets/customizerSettings";
import { DividerData } from "../../engine/ui/model/widgets/dividerData";
import { EmbedData } from "../../engine/ui/model/widgets/embedData";
import { ImageData } from "../../engine/ui/model/widgets/imageData";
import { action, after, refer, set } from "../../sampleProjects/kit/actions";
import { vector } from "../../sampleProjects/kit/curves";
import { matte, palette, satin } from "../../sampleProjects/kit/materials";
import { lettering, painted, rgb, variants } from "../../sampleProjects/kit/objects";
import type { Sample } from "../../sampleProjects/kit/sample";
import { tune } from "../../sampleProjects/kit/tune";
import {
  bound,
  choice,
  column,
  sized,
  slider,
  swatches,
  text,
  textField,
  widget,
} from "../../sampleProjects/kit/widgets";
import { ball, block, cube, poster, printed, readTexture, solid } from "./exhibits";
import { PANEL_WIDTH, STAGE_SIZE } from "./grid";

/** Longer than any test. */
const FOREVER = 10_000;
const VOID = ref("VOID");

const lasting = (seconds: number): ActionData => ({
  duration: new TypedExpression<number>({ type: "number", input: String(seconds), fallbackValue: seconds }),
});

function named<Kind extends Plugin>(name: string, object: Kind): Kind {
  object.setName(name);
  return object;
}

const cone = () =>
  solid(new PrimitiveCone(), { coneRadiusBottom: 30, coneRadiusSegments: 12, roundnessEnabled: false });

/**
 * Adds the interactions and their panel, and returns the objects that they change. The panel has a button for each type of
 * action, and a lamp for each type of trigger and condition: a line of text that shows while the condition holds.
 */
export async function createStage(
  sample: Sample,
  gallery: Plugin,
  closeUp: Camera,
): Promise<Record<string, Plugin>> {
  const { library } = sample;
  const [gif, lottie, video, image] = await Promise.all(
    ["moving.gif", "moving.json", "silent.mp4", "quadrants.png"].map(readTexture),
  );
  const [height, word, tint] = [
    sample.variable("height", 60),
    sample.variable("word", '"A"'),
    sample.variable("tint", "#8040c0"),
  ];
  const [red, green, blue] = palette(satin, { Red: "#e02020", Green: "#20b040", Navy: "#2030c0" });
  const blank = matte("Blank", "#c0c0c0");
  const shapes = [named("Cube", cube()), named("Ball", ball()), named("Spike", cone())];
  const props = {
    Switcher: variants("Switcher", ...shapes),
    Chameleon: painted(cube(), "Chameleon", [red, green, blue]),
    Blinker: cube(),
    Runner: cube(),
    Hopper: cube(),
    Watcher: cone(),
    Target: cube(),
    Bar: block([60, 60, 100], satin("Tinted", "tint")),
    // biome-ignore lint/suspicious/noTemplateCurlyInString: a formula of the project
    Word: lettering("${word}", blue, { amount: 10, curveSegments: 3 }),
    Easel: poster(blank),
    GIF: poster(printed(gif)),
    Lottie: poster(printed(lottie)),
    Video: poster(printed(video)),
  };
  props.Bar.scale.getAllComponents()[2].input = "height / 60";

  const pair = new PluginSelection("Pair", null, [props.Blinker, props.Chameleon]);
  const [ping, folder] = [new QeltEvent("ping"), new InteractionGroup("Lamps")];
  const [song, click] = [tune("Song", 0.1, [0, 4]), tune("Click", 0, [12])];
  const [raised, far, grabbed] = ["Raised", "Far", "Grabbed"].map((name) => new TransformationState(name));
  raised.setPosition(vector([0, 0, 50]));
  far.setPosition(vector([0, 0, 1]));
  grabbed.setTarget("Pointer");
  library.pluginSelections.add(pair);
  library.qeltEventLibrary.add(ping);
  library.interactions.addGroup(folder);
  for (const sound of [song, click]) library.soundLibrary.add(sound);
  const run = sample.animation("Run", [
    props.Runner,
    "position_z",
    [
      [0, 0],
      [0.02, 40],
      [FOREVER, 40],
    ],
  ]);
  const turn = sample.animation("Turn", [
    props.Runner,
    "euler_y",
    [
      [0, 0],
      [0.05, 45],
    ],
  ]);

  const lamps: UserInterface[] = [];
  function lamp(name: string): ObjectReference {
    const line = text(`• ${name}`, 5, { fontColor: "#000000" });
    line.setVisible(false);
    lamps.push(line);
    return refer(line);
  }
  const light = (name: string) => action("VISIBILITY_SHOW", lamp(name));
  function on(
    type: InteractionTriggerType,
    target: ObjectReference | null,
    ...actions: InteractionAction[]
  ): Interaction {
    const interaction = sample.on(type, null, ...actions);
    interaction.getTriggers()[0].copy(new InteractionTrigger(type, target));
    return interaction;
  }
  const only = (interaction: Interaction, ...condition: ConstructorParameters<typeof InteractionCondition>) =>
    interaction.addConditionGroup(new InteractionConditionGroup([new InteractionCondition(...condition)]));

  // Triggers

  const target = refer(props.Target);
  const toState = (object: Plugin, state: TransformationState, seconds: number) =>
    action("TRANSFORMATION_STATE", refer(object), {
      transformation: ref("TRANSFORMATION_STATE", state),
      ...lasting(seconds),
    });
  on("ON_LOAD", null, light("ON_LOAD"));
  on("ON_CLICK", target, light("ON_CLICK"));
  on("ON_MOUSE_ENTER", target, light("ON_MOUSE_ENTER"));
  on("ON_MOUSE_EXIT", target, light("ON_MOUSE_EXIT"));
  on("WHILE_HOVERING", target, light("WHILE_HOVERING"));
  on("WHILE_DRAGGING", target, light("WHILE_DRAGGING"), toState(props.Target, grabbed, 0));
  on("ON_EVENT", ref("EVENT", ping), light("ON_EVENT"));
  on("ON_XR_SESSION_CHANGE", ref("XR_SESSION_DATA", "EXIT"), light("ON_XR_SESSION_CHANGE"));
  // No panel shows during a session, so this action can't have a button.
  on("ON_XR_SESSION_CHANGE", ref("XR_SESSION_DATA", "ENTER"), after(0.1, action("EXIT_XR", VOID)));
  // It takes a click anywhere, so it is enabled for the one on the target alone.
  const old = on("ON_CLICK", null, action("VISIBILITY_TOGGLE", lamp("Old_interaction")));
  old.setName("Old interaction");
  on("ON_LOAD", null, action("INTERACTION_DISABLE", ref("INTERACTION", old)));
  on("ON_MOUSE_ENTER", target, action("INTERACTION_ENABLE", ref("INTERACTION", old)));
  on("ON_MOUSE_EXIT", target, action("INTERACTION_DISABLE", ref("INTERACTION", old)));
  const called = ref("INTERACTION", on("ON_EVENT", ref("EVENT"), light("Called")));

  const pinged = on("ON_EVENT", ref("EVENT", ping), light("EVENT_LISTENER"));
  pinged.setName("Old condition");
  only(pinged, "EVENT_LISTENER", ref("EVENT", ping));

  // Conditions

  const [switcher, chameleon, blinker, hopper, watcher] = [
    props.Switcher,
    props.Chameleon,
    props.Blinker,
    props.Hopper,
    props.Watcher,
  ].map(refer);
  const [long, short] = [run, turn].map((animation) => ref("ANIMATION", animation));
  const [loop, film, once] = [gif, video, lottie].map((texture) => ref("TEXTURE_ANIMATION", texture));
  const [music, noise] = [song, click].map((sound) => ref("SOUND", sound));
  const isRaised = { transformation: ref("TRANSFORMATION_STATE", raised) };
  const [isBall, isGreen] = [{ child: refer(shapes[1]) }, { material: ref("MATERIAL", green) }];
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
  const reset = on("ON_UPDATE", null, light("ON_UPDATE"));
  only(reset, "VISIBILITY_HIDDEN", refer(gallery));
  for (const [type, condition] of Object.entries(conditions)) {
    const show = light(type);
    const watch = on("ON_UPDATE", null, show);
    reset.addAction(action("VISIBILITY_HIDE", show.object));
    only(watch, "VISIBILITY_HIDDEN", refer(gallery));
    only(watch, type as InteractionConditionType, ...condition);
    watch.setGroup(folder);
  }

  // Actions

  const highlight = { color: rgb("#00c0ff"), opacity: 1, weight: 0.5 };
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
  function button(label: string, ...actions: InteractionAction[]): UserInterface {
    const look = { paddingX: 0, paddingY: 0, height: 24, borderRadius: 2, expressionInput: label };
    const element = sized(widget(new ButtonData(), look), 4);
    sample.on("ON_CLICK", element, ...actions);
    return element;
  }
  const buttons = [
    ...Object.entries(targets).map(([type, list]) =>
      button(type, ...list.map((entry) => action(type as InteractionActionType, ...entry))),
    ),
    button(
      "Move slowly",
      toState(props.Hopper, far, FOREVER),
      action("LOOK_AT", watcher, { lookAtTarget: "Pointer", ...lasting(FOREVER) }),
    ),
  ];

  const widgets = [
    choice("Shape", props.Switcher),
    swatches("Paint", props.Chameleon),
    slider("Height {height}", height, { min: 20, max: 100 }),
    textField("Word", word),
    widget(new DividerData(), { paddingX: 0, paddingY: 4 }),
    widget(new ImageData(), { texture: image, paddingX: 0, paddingY: 0, heightType: "FIXED", height: 20 }),
    widget(new EmbedData(), {
      type: "code",
      code: "<div>Embedded</div>",
      paddingX: 0,
      paddingY: 0,
      height: 20,
    }),
    bound(widget(new ColorData(), { paddingX: 0, paddingY: 0 }), tint),
  ];
  const columns = [...chunkArrayInGroups(buttons, 10), lamps, ...chunkArrayInGroups(widgets, 4)].map(
    (elements) => widget(column(1, ...elements), { widthType: "FIXED", width: 100 }),
  );
  const row = widget(
    new ContainerData(),
    { paddingX: 0, paddingY: 0, gap: 4, alignElements: "LEFT_TOP" },
    ...columns,
  );
  library.uiLibrary.add(
    widget(
      new Customizer(new CustomizerSettings("DOCKED")),
      { position: "RIGHT", width: PANEL_WIDTH, paddingX: 4, paddingY: 4, alignElements: "LEFT_TOP" },
      row,
    ),
  );
  return props;
}
